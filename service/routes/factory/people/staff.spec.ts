/*
 * Tests the staff list, leaving and rehiring, salary tiers and promotion through the boss's
 * requests. One service is shared by all tests and not reset between them, so the tests except the
 * last add a person with a name of his own and look for that name. The last uses a member who is
 * there from the start.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { addDays, today } from '../../../clock'
import { type TestRequest, createTestService } from '../../../testService'

const service = createTestService()
let boss: TestRequest
beforeAll(async () => (boss = await service.as('13800000002')))
afterAll(service.close)

interface Person {
  id: number
  name: string
}
/**
 * Returns only the list of a response, so use it for endpoints that answer with one.
 */
const rows = async (path: string) => (await boss('GET', path)).data.list
/**
 * Matches the exact name after the query was applied. An empty result means that the query leaves
 * the person out, which several tests rely on.
 */
const named = async (query: string, name: string) =>
  ((await rows(`/factory/staff?${query}`)) as Person[]).filter((person) => person.name === name)
const add = async (name: string) => (await boss('POST', '/factory/staff', { name })).data.id as number

it('lists a team’s former members, and restores team and pay when they are rehired', async () => {
  const id = await add('来回')
  const [team] = await rows('/factory/groups')
  await boss('POST', `/factory/staff/${id}/transfer`, { toGroupId: team.id })
  await boss('PUT', `/factory/staff/${id}`, { daily_salary: 230 })
  const [tier] = await rows('/salary-rate/tiers')
  await boss('POST', '/salary-rate/bindings', { user_id: id, tier_id: tier.id })
  await boss('PUT', `/factory/staff/${id}`, { status: 'resigned' })
  // With a team and no status, the list includes former members; the next query has neither and
  // shows only active ones.
  expect(await named(`group_id=${team.id}`, '来回')).toMatchObject([
    { status: 'resigned', group_id: team.id },
  ])
  expect(await named('', '来回')).toEqual([])
  // A list of people without a team has only active members, so he is missing from it.
  expect(await named('status=ungrouped&ungrouped=true', '来回')).toEqual([])

  // The snapshot is the state that the client saw before the rehiring, so it says resigned
  // although the request makes him active.
  const back = { status: 'active', expected_snapshot: { status: 'resigned' } }
  expect((await boss('PUT', `/factory/staff/${id}`, back)).status).toBe(200)
  expect(await named('', '来回')).toMatchObject([
    { status: 'active', daily_salary: 230, group_id: team.id, tier_id: tier.id },
  ])
  expect(await rows(`/salary-rate/bindings?user_id=${id}`)).toMatchObject([
    { tier_id: tier.id, expired_at: null },
  ])
})

it('refuses a last day before the day of joining', async () => {
  const id = await add('错年')
  const leave = (date: string) => boss('POST', '/exits', { user_id: id, type: 'exit', date })
  // He joined today, so a last day 365 days ago is too early. The refusal must leave him on the
  // list, and today is accepted.
  expect((await leave(addDays(today(), -365))).message).toBe('离职日期不能早于入职日期')
  expect(await named('', '错年')).toHaveLength(1)
  expect((await leave(today())).message).toBe('ok')
})

it('assigns one tier at a time, and changes nothing when it is chosen again', async () => {
  const id = await add('定级')
  const [first, second] = await rows('/salary-rate/tiers')
  const bind = (tier: Person, effective_date = today()) =>
    boss('POST', '/salary-rate/bindings', { user_id: id, tier_id: tier.id, effective_date })
  const bindings = () => rows(`/salary-rate/bindings?user_id=${id}`)
  await bind(first)
  const [before] = await bindings()
  // The same tier with a later date must neither add a binding nor move the date of the first.
  await bind(first, addDays(today(), 2))
  expect(await bindings()).toEqual([before])
  const next = addDays(today(), 3)
  await bind(second, next)
  // The old tier ends the day before the new one starts: if today is the 10th, the new one starts
  // on the 13th and the old one expires on the 12th.
  expect(await bindings()).toMatchObject([
    { tier_id: second.id, effective_date: next, expired_at: null },
    { tier_id: first.id, expired_at: addDays(next, -1) },
  ])
})

it('refuses an edit that is based on an outdated wage', async () => {
  const id = await add('改薪')
  await boss('PUT', `/factory/staff/${id}`, { daily_salary: 200 })
  // The snapshot claims that there was no daily wage, but 200 is stored, so the edit is refused
  // with 409 and 200 stays.
  const change = { daily_salary: 250, expected_snapshot: { daily_salary: null } }
  expect((await boss('PUT', `/factory/staff/${id}`, change)).status).toBe(409)
  expect(await named('', '改薪')).toMatchObject([{ daily_salary: 200 }])
})

it('promotes a member by phone number only if the name matches', async () => {
  const staff = await rows('/factory/staff?pageSize=100')
  const { name, phone } = staff.find(({ phone }: { phone: string }) => phone === '13800000003')
  const appoint = async (fields: object) =>
    (await boss('POST', '/factory/staff', { name, phone, role: 'manager', ...fields })).message
  // The array's requests run one after the other. The first fails on the name; the second has the
  // right name, but worker is no promotion.
  expect([await appoint({ name: '别人' }), await appoint({ role: 'worker' })]).toEqual([
    `这个手机号是厂里「${name}」的，请核对姓名`,
    `${name}已经在厂里了`,
  ])
  expect(await appoint({})).toBe('ok')
  expect(await named('', name)).toMatchObject([{ factory_role: 'manager' }])
})
