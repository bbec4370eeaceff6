/*
 * Checks the reputation endpoints as the boss and as a worker, in a service of its own that is
 * closed at the end. Scores the current month twice and compares the running totals, then tries
 * the endpoints without the boss's rights.
 */
import { expect, it } from 'vitest'
import { createTestService } from '../../../testService'

it('replaces the scores of a month that is scored again, and shows others’ scores only to the boss', async () => {
  const service = createTestService()
  const [boss, worker] = [await service.as('13800000002'), await service.as('13800000003')]
  const { list, total } = (await boss('GET', '/factory/reputation/list?page=1&pageSize=5')).data
  expect(list).toHaveLength(5)
  expect(total).toBeGreaterThan(19)
  const scores = list.map((row: { reputation_score: number }) => row.reputation_score)
  // Sorts a copy, since sorting `scores` in place would compare the list with itself.
  expect(scores).toEqual([...scores].sort((one, other) => other - one))

  const judge = async () => {
    await boss('POST', '/factory/reputation/calculate', {})
    return (await boss('GET', `/factory/reputation/logs?targetUserId=${list[0].id as number}`)).data.list
  }
  const once = await judge()
  const twice = await judge()
  // Points added a second time would move these totals, unless they came to 0.
  expect(twice.map((row: { total_score: number }) => row.total_score)).toEqual(
    once.map((row: { total_score: number }) => row.total_score),
  )
  expect((await worker('GET', '/factory/reputation/logs')).status).toBe(200)
  for (const question of ['list', `logs?targetUserId=${list[0].id as number}`])
    expect((await worker('GET', `/factory/reputation/${question}`)).status).toBe(403)
  expect((await worker('POST', '/factory/reputation/calculate', {})).status).toBe(403)
  service.close()
})
