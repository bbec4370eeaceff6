/*
 * Tests secondments through requests to a test factory, with a clock that the tests set
 * themselves. Before each test, a hook creates a product, three workers and two teams, and stores
 * them in the variables that the tests share. The tests then lend people, move the clock past the
 * first or last day, and compare team membership, work records and wage costs with the expected
 * ones.
 */
import { beforeEach, expect, it } from 'vitest'
import type { Fields } from '../../../database'
import { useTestFactory, dataOf } from '../../../testService'

/**
 * Two teams of a new factory in March 2027, each with a leader. A member of the first is seconded to the
 * second.
 */
const { boss, at, hire } = useTestFactory(beforeEach, '2027-03-01 07:00')
/**
 * stamper and packer lead the two teams; lent is an ordinary member of the first.
 */
type Name = 'stamper' | 'packer' | 'lent'
/**
 * Filled again before each test, so read it only inside tests and hooks.
 */
const people = {} as Record<Name, Awaited<ReturnType<typeof hire>>>
const teams = { stamping: 0, packing: 0 }
let product_id: number

beforeEach(async () => {
  // The price of 0.5 is the basis of the wages expected below.
  const product = { name: '垫片', unit: '个', unit_price: 0.5 }
  product_id = (await dataOf(boss('POST', '/factory/products', product))).id
  for (const name of ['stamper', 'packer', 'lent'] as const) people[name] = await hire({ name })
  // Creates the team first, because adding members needs its id. The leader is added as a member
  // by a request of his own, like the others.
  const team = async (name: string, leader: Name, ...members: Name[]) => {
    const { id } = await dataOf(boss('POST', '/factory/groups', { name, leader_id: people[leader].id }))
    for (const member of [leader, ...members])
      await dataOf(boss('POST', `/factory/groups/${id}/members`, { user_id: people[member].id }))
    return Number(id)
  }
  teams.stamping = await team('冲压组', 'stamper', 'lent')
  teams.packing = await team('包装组', 'packer')
})

it('moves a seconded worker to the other team for his days, and charges his wages to it', async () => {
  const lend = { user_id: people.lent.id, target_group_id: teams.packing, cost_bearer: 'target' }
  // The clock stands at 1 March, so the secondment is still in the future when it is created.
  await dataOf(boss('POST', '/secondments', { ...lend, start_date: '2027-03-02', end_date: '2027-03-04' }))
  const roster = async (name: Name, team: number) =>
    (await dataOf(people[name].request('GET', `/factory/group-roster/${team}`))).roster.map(
      ({ id }: Fields) => id,
    )
  // Each leader asks for the roster of his own team, so this also shows that a leader sees the
  // person who was lent to him.
  const standing = async () => [
    await roster('stamper', teams.stamping),
    await roster('packer', teams.packing),
  ]
  // The order of ids counts, since toEqual compares arrays item by item.
  const [home, away] = [
    [[people.stamper.id, people.lent.id], [people.packer.id]],
    [[people.stamper.id], [people.packer.id, people.lent.id]],
  ]
  expect(await standing()).toEqual(home)

  for (const day of ['02', '03']) {
    at(`2027-03-${day} 17:00`)
    expect(await standing()).toEqual(away)
    const report = { group_id: teams.packing, product_id, total_quantity: 1000 }
    await dataOf(people.packer.request('POST', '/factory/records/group-report', report))
  }
  at('2027-03-05 17:00')
  // The 5th is the first day after end_date, which itself still belongs to the secondment.
  expect(await standing()).toEqual(home)
  // Reported after his return: work of the 4th belongs to the other team, today's to his own.
  for (const [work_date, quantity] of [
    ['2027-03-04', 200],
    ['2027-03-05', 100],
  ])
    await dataOf(people.lent.request('POST', '/factory/records', { product_id, quantity, work_date }))
  const { list } = await dataOf(boss('GET', `/factory/records?user_id=${people.lent.id}&month=2027-03`))
  // Newest first: the 5th for his own team, then the 4th, 3rd and 2nd for the other. The team
  // follows the day of the work and not the day of the report.
  expect(list.map(({ group_id }: Fields) => group_id)).toEqual([
    teams.stamping,
    teams.packing,
    teams.packing,
    teams.packing,
  ])

  const costs = async () =>
    (await dataOf(boss('GET', '/reports-v2/production/salary?month=2027-03'))).by_group as Fields[]
  // The first sum is 2 days × 2 people × 1000 × 0.5 = 2000, plus 200 × 0.5 = 100 for the 4th, so
  // both members are credited with the full 1000. The second is 100 × 0.5 = 50 for the 5th.
  const byTeam = [
    { group_name: '包装组', total_salary: 2100 },
    { group_name: '冲压组', total_salary: 50 },
  ]
  expect(await costs()).toEqual(byTeam)
  // The costs stay with these teams if he leaves before pay day.
  await dataOf(boss('POST', '/exits', { user_id: people.lent.id }))
  expect(await costs()).toEqual(byTeam)
})

it('returns a worker whose secondment ends early, unless he was moved permanently', async () => {
  const lend = { user_id: people.lent.id, target_group_id: teams.packing, cost_bearer: 'shared' }
  const days = { start_date: '2027-03-01', end_date: '2027-03-10' }
  const teamOf = async () =>
    (await dataOf(boss('GET', '/factory/staff'))).list.find(({ id }: Fields) => id === people.lent.id)
      .group_name
  // Starts on the current day, so he changes team at once.
  const { id } = await dataOf(boss('POST', '/secondments', { ...lend, ...days }))
  expect(await teamOf()).toBe('包装组')
  // A secondment doesn't apply on the day it is ended, so he is back the same day, though it would
  // have run until the 10th.
  await dataOf(boss('PUT', `/secondments/${id}/end`))
  expect(await teamOf()).toBe('冲压组')
  at('2027-03-02 08:00')
  await dataOf(boss('POST', '/secondments', { ...lend, ...days }))
  // Takes him out of the other team during the secondment, without giving him a new one.
  await dataOf(boss('POST', `/factory/staff/${people.lent.id}/transfer`, { toGroupId: null }))
  // One day after the end. He is no longer in the team he was lent to, so he isn't sent back to
  // his old one.
  at('2027-03-11 08:00')
  expect(await teamOf()).toBeNull()
  // The last secondment has expired, so he can be seconded again.
  await dataOf(boss('POST', '/secondments', { ...lend, start_date: '2027-03-11', end_date: '2027-03-12' }))
  expect(await teamOf()).toBe('包装组')
})

// March has 31 days, so 3100 is 100 a day. He is paid from the 22nd to the 31st, 10 days: the 23rd
// to 26th make 400 for the other team, and the remaining 6 days make 600 for his own.
it('splits a salary that began within the month by the days that it covers', async () => {
  at('2027-03-22 08:00')
  const { id } = await hire({ monthly_salary: 3100 })
  await dataOf(boss('POST', `/factory/groups/${teams.stamping}/members`, { user_id: id }))
  const days = { start_date: '2027-03-23', end_date: '2027-03-26' }
  await dataOf(
    boss('POST', '/secondments', {
      user_id: id,
      target_group_id: teams.packing,
      cost_bearer: 'target',
      ...days,
    }),
  )
  // Moves the clock past the end of March, so that all his days of the month count.
  at('2027-04-01 08:00')
  const { by_group } = await dataOf(boss('GET', '/reports-v2/production/salary?month=2027-03'))
  expect(by_group).toEqual([
    { group_name: '冲压组', total_salary: 600 },
    { group_name: '包装组', total_salary: 400 },
  ])
})

it('returns seconded workers when the other team is deleted, and cancels later secondments', async () => {
  const lend = { target_group_id: teams.packing, cost_bearer: 'target' }
  // One secondment has begun when the team is deleted, the other would begin the next day.
  const loans = { lent: ['2027-03-01', '2027-03-04'], stamper: ['2027-03-02', '2027-03-04'] } as const
  for (const [name, [start_date, end_date]] of Object.entries(loans))
    await dataOf(
      boss('POST', '/secondments', { ...lend, user_id: people[name as Name].id, start_date, end_date }),
    )
  await dataOf(boss('DELETE', `/factory/groups/${teams.packing}`))
  const home = [people.stamper.id, people.lent.id]
  // The day of the deletion, the day on which the second secondment would have begun, and the day
  // after both would have ended.
  for (const day of ['01 18:00', '02 08:00', '05 08:00']) {
    at(`2027-03-${day}`)
    const { members } = await dataOf(boss('GET', `/factory/groups/${teams.stamping}/members`))
    expect(members.map(({ id }: Fields) => id)).toEqual(home)
  }
})
