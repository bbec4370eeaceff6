/*
 * Runs `useFactoryYear` in an effect scope against a spied report request, and follows sections
 * through failure, retry and a change of year. Replies are used in the order they are queued, so
 * each must be queued before the step that sends its request.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, type EffectScope } from 'vue'
import { factoryYearApi } from '@/core/api/factory/reports'
import { useFactoryYear } from './useFactoryYear'

vi.mock('vue-router', () => ({
  useRoute: () => ({ path: '', query: {} }),
  useRouter: () => ({ replace: vi.fn() }),
}))

/**
 * A timer runs after pending promise callbacks, so replies that are already resolved have been
 * handled by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))
const getReport = vi.spyOn(factoryYearApi, 'getAnnualReport')
/**
 * Lacks `trade`, which therefore counts as missing unless a test adds it; the empty staff list
 * counts as delivered.
 */
const whole = {
  business: { profit: 5 },
  salary: { total: 5 },
  attendance: { work_days: 1 },
  inventory: { inbound: 1 },
  staff: [],
}
let scope: EffectScope
beforeEach(() => {
  scope = effectScope()
  getReport.mockReset()
})
afterEach(() => scope.stop())

async function openYear() {
  const page = scope.run(useFactoryYear)!
  await settled()
  // Looks the section up again on each call, so that assertions see the current state.
  const part = (key: string) => page.parts.value.find((each) => each.key === key)!
  return { ...page, part }
}

it('names a missing section, and retries it alone with one request at a time', async () => {
  // Inventory is listed as degraded but has data, so it isn't reported missing.
  getReport.mockResolvedValueOnce({
    domains: { ...whole, salary: { error: '工资没有算出来' }, inventory: whole.inventory },
    meta: { degraded: ['inventory', 'weather', 'salary'] },
  })
  const { part, missing } = await openYear()
  expect([part('salary').error, part('trade').error]).toEqual(['工资没有算出来', '未返回该分区数据，请重试'])
  expect(missing.value).toEqual(['weather', 'salary', 'trade'])

  getReport.mockRejectedValueOnce(new Error('网络错误'))
  part('trade').retry()
  part('trade').retry()
  await settled()
  // The first call loaded the whole year; the two retries in a row added only one.
  expect(getReport.mock.calls.slice(1)).toEqual([[new Date().getFullYear(), 'trade']])
  expect(part('trade').error).toBe('网络错误')

  getReport.mockResolvedValueOnce({ domains: { trade: { overdue: 3 } } })
  part('trade').retry()
  await settled()
  expect(part('trade')).toMatchObject({ error: undefined, view: { isEmpty: false } })
  expect(missing.value).toEqual(['weather', 'salary'])
})

it('names all sections when a year fails, and ignores a late response after the year changes', async () => {
  getReport.mockRejectedValueOnce(new Error('网络错误'))
  const { part, missing, year } = await openYear()
  expect(missing.value).toEqual(['business', 'salary', 'attendance', 'inventory', 'trade', 'staff'])
  // The promise hands over its `resolve` here, so the test can answer the retry after the new year
  // has loaded.
  let respond: (reply: { domains: Record<string, unknown> }) => void = () => {}
  getReport.mockReturnValueOnce(new Promise((resolve) => (respond = resolve)))
  part('trade').retry()
  getReport.mockResolvedValueOnce({ domains: { ...whole, trade: { overdue: 0 } } })
  year.value--
  await settled()
  respond({ domains: { trade: { overdue: 3 } } })
  await settled()
  // The late reply's overdue 3 would make the section non-empty; the new year's 0 has to remain.
  expect(part('trade').view.isEmpty).toBe(true)
  expect(missing.value).toEqual([])
})
