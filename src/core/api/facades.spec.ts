import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { httpClient } from '../http/client'
import { todayIsoDate } from '../format/dates'
import type { BookkeepingCategory } from '../records/bookkeeping'
import { bookkeepingApi } from './bookkeeping'
import {
  friendlyDateLabel,
  incomeCategories,
  lastUsedCategory,
  normalizeCategories,
  recentCategories,
  rememberCategoryUse,
} from './bookkeepingCategories'
import { listOutboxItems } from '../outbox/outbox'
import { salaryRateApi } from './salaryRate'

const answers = new Map<string, unknown>()
const request = vi.fn(
  async ({
    method = 'get',
    url,
  }: {
    method?: string
    url: string
    data?: unknown
    idempotencyKey?: string
  }) => {
    const answer = answers.get(`${method} ${url}`)
    if (answer instanceof Error) throw answer
    return answer
  },
)
const sent = () => request.mock.calls.map(([{ method = 'get', url, data }]) => [method, url, data])

beforeEach(() => {
  localStorage.clear()
  vi.spyOn(httpClient, 'request').mockImplementation(request as typeof httpClient.request)
})
afterEach(() => {
  vi.restoreAllMocks()
  request.mockClear()
  answers.clear()
})

describe('bookkeeping', () => {
  it('marks a month as paid under one key, however often it is pressed', async () => {
    localStorage.userInfo = '{"id":7}'
    await bookkeepingApi.markWagePaid({ month: '2026-03' })
    await bookkeepingApi.markWagePaid({ month: '2026-03' })
    const keys = request.mock.calls.map(([config]) => config.idempotencyKey)
    expect(keys).toEqual(Array(2).fill('bookkeeping.mark_wage_paid:7:2026-03'))
  })

  it('gives categories their signs and remembers the last four used', () => {
    const [traffic, wage, bonus] = normalizeCategories([
      { id: 3, name: '交通', type: 'expense' },
      { id: 4, name: '工资', type: 'income' },
      { id: 5, name: '奖金', type: 'income', color: '#000' },
      { id: 6, name: '' },
    ]) as [BookkeepingCategory, BookkeepingCategory, BookkeepingCategory]
    expect(traffic).toMatchObject({ emoji: '🚗', icon: '🚗', color: '#4ECDC4' })
    expect(incomeCategories([wage, bonus])).toEqual([{ ...bonus, color: '#000' }])
    for (const id of [3, 5, 3, 7, 9, 11]) rememberCategoryUse('expense', id)
    expect(localStorage.bk_recent_expense).toBe('[11,9,7,3]')
    expect(lastUsedCategory('expense')).toBe(11)
    expect(lastUsedCategory('income')).toBeNull()
    expect(recentCategories([traffic, bonus], 'expense')).toEqual([traffic])
  })

  it.each([
    ['2020-03-07', '3月7日'],
    [todayIsoDate(), '今天'],
    ['', '今天'],
    ['昨天', '昨天'],
  ])('calls the day %s', (date, label) => {
    expect(friendlyDateLabel(date)).toBe(label)
  })
})

describe('prices of a tier', () => {
  const price = (product_id: number, tier_id: number, process_step_id?: number) => ({
    product_id,
    tier_id,
    process_step_id,
    unit_price: tier_id / 10,
  })

  it('are saved product by product and step by step', async () => {
    await salaryRateApi.batchPrices({ prices: [price(5, 1), price(5, 1, 2), price(5, 2)] })
    const row = (tier_id: number) => ({ tier_id, unit_price: tier_id / 10, rate_unit_id: null })
    expect(sent().map(([, , data]) => data)).toEqual([
      { product_id: 5, process_step_id: null, prices: [row(1), row(2)] },
      { product_id: 5, process_step_id: 2, prices: [row(1)] },
    ])
    await salaryRateApi.batchPrices({ prices: [], note: 'x' })
    expect(sent()[2]).toEqual(['post', '/salary-rate/tier-prices', { prices: [], note: 'x' }])
  })

  it('replace an older try of the same tier only', async () => {
    answers.set('post /salary-rate/tier-prices', new Error('offline'))
    await salaryRateApi.batchPrices({ prices: [price(5, 1)] }).catch(() => undefined)
    await salaryRateApi.batchPrices({ prices: [price(5, 2)] }).catch(() => undefined)
    answers.clear()
    await salaryRateApi.batchPrices({ prices: [price(5, 1)] })
    const kept = (await listOutboxItems()).map(({ payload }) => payload.data)
    expect(kept).toMatchObject([{ prices: [{ tier_id: 2 }] }])
  })

  it('stop at the first that fails', async () => {
    answers.set('post /salary-rate/tier-prices', new Error('offline'))
    await expect(salaryRateApi.batchPrices({ prices: [price(5, 1), price(6, 1)] })).rejects.toThrow('offline')
    expect(request).toHaveBeenCalledTimes(1)
  })
})
