import { beforeEach, expect, it } from 'vitest'
import type { Fields } from '../../../database'
import { foundFactory, ok, settleMonth } from '../../../tryService'

/** What is owed is told to both sides alike. */
const { boss, at, hire } = foundFactory(beforeEach, '2027-03-01 07:00')

const ADVANCES = '/factory/borrowing-requests'

it('what wages leave of an advance is told with the month that takes it, or with the word that none will', async () => {
  const packer = await hire({ daily_salary: 100 })
  const work = async (day: string) => {
    at(`${day} 18:00`)
    await ok(packer.ask('POST', '/factory/records', { product_id, quantity: 1 }))
  }
  const { id: product_id } = await ok(boss('POST', '/factory/products', { name: '垫片', unit: '个' }))
  const lend = async (amount: number, deduct_month: string) => {
    const { id } = await ok(packer.ask('POST', ADVANCES, { amount, deduct_month }))
    return { id, answer: await boss('POST', `${ADVANCES}/${id}/approve`, { status: 'approved' }) }
  }
  await work('2027-03-02')
  const { id } = await lend(250, '2027-03')
  /** To the boss and to himself. */
  const told = async (asker = [boss, packer.ask]) => {
    const lists = await Promise.all(asker.map((ask) => ok(ask('GET', ADVANCES))))
    const rows = lists.map(({ list }) => list.find((row: Fields) => row.id === id))
    return rows.map(({ left_amount, deduct_month }) => [left_amount, deduct_month])
  }
  expect(await told()).toEqual(Array(2).fill([250, '2027-03']))
  at('2027-04-01 09:00')
  expect(await told()).toEqual(Array(2).fill([150, '2027-04']))
  await settleMonth(boss, '2027-03')
  expect(await told()).toEqual(Array(2).fill([150, '2027-04']))
  await work('2027-04-02')
  const asked = await ok(packer.ask('POST', ADVANCES, { amount: 50, deduct_month: '2027-05' }))
  await ok(boss('POST', '/exits', { user_id: packer.id, type: 'exit' }))
  expect(await told([boss])).toEqual([[50, null]])
  await settleMonth(boss, '2027-04')
  expect(await told([boss])).toEqual([[50, null]])
  const answer = await boss('POST', `${ADVANCES}/${asked.id}/approve`, { status: 'approved' })
  expect([answer.status, answer.message]).toEqual([400, expect.stringContaining('已离职')])
})
