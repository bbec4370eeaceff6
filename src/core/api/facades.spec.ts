/*
 * Tests the API objects through the requests they send. `httpClient.request` is replaced by one
 * mock that looks up its answer by method and address, and the tests then compare the recorded
 * calls, the returned values or the queued writes. The cases cover bookkeeping categories, wage
 * tier prices, the bodies of deletions, replies in varying shapes, and passwords that must not
 * stay on the device. Local storage, answers and recorded calls are reset around each test.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { httpClient } from '../http/client'
import { todayIsoDate } from '../format/dates'
import type { BookkeepingCategory } from '../model/bookkeeping'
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
import { factoryApi } from './factory'
import { salaryRateApi } from './factory/pay'
import { staffApi } from './factory/people'

/**
 * Keys have the form "post /salary-rate/tier-prices". An `Error` as the value makes the request
 * fail; without an entry the request succeeds with `undefined`.
 */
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
    const response = answers.get(`${method} ${url}`)
    if (response instanceof Error) throw response
    return response
  },
)
/**
 * Lists the calls as [method, url, data] in the order they were sent, with "get" filled in when
 * the call names no method.
 */
const sent = () => request.mock.calls.map(([{ method = 'get', url, data }]) => [method, url, data])

// The recently used categories and the user's id live in local storage, so what one test leaves
// there could change the result of the next.
beforeEach(() => {
  localStorage.clear()
  vi.spyOn(httpClient, 'request').mockImplementation(request as typeof httpClient.request)
})
afterEach(() => {
  vi.restoreAllMocks()
  // Clears the recorded calls but keeps the implementation, which the following tests still need.
  request.mockClear()
  answers.clear()
})

describe('bookkeeping', () => {
  it('marks a month as paid with the same idempotency key each time', async () => {
    // The user's id comes from this stored record and becomes the middle part of the key.
    localStorage.userInfo = '{"id":7}'
    await bookkeepingApi.markWagePaid({ month: '2026-03' })
    await bookkeepingApi.markWagePaid({ month: '2026-03' })
    const keys = request.mock.calls.map(([config]) => config.idempotencyKey)
    // Action, user and month make up the key. Nothing in it changes between two calls, so paying
    // the same month twice can be recognised as one write.
    expect(keys).toEqual(Array(2).fill('bookkeeping.mark_wage_paid:7:2026-03'))
  })

  it('adds emojis and colours to categories, and remembers the last four used', () => {
    const [traffic, wage, bonus] = normalizeCategories([
      { id: 3, name: '交通', type: 'expense' },
      { id: 4, name: '工资', type: 'income' },
      { id: 5, name: '奖金', type: 'income', color: '#000' },
      { id: 6, name: '' },
    ]) as [BookkeepingCategory, BookkeepingCategory, BookkeepingCategory]
    // The traffic category came without a colour or an emoji, so both are filled in, and the emoji
    // also serves as the icon.
    expect(traffic).toMatchObject({ emoji: '🚗', icon: '🚗', color: '#4ECDC4' })
    // The wage category is left out although its type is income. The bonus keeps the colour it
    // came with.
    expect(incomeCategories([wage, bonus])).toEqual([{ ...bonus, color: '#000' }])
    // Using 3 again moves it to the front instead of adding it twice: after the third step the
    // list is 3, 5, and at the end 11, 9, 7, 3, 5. The limit of four then cuts off 5.
    for (const id of [3, 5, 3, 7, 9, 11]) rememberCategoryUse('expense', id)
    expect(localStorage.bk_recent_expense).toBe('[11,9,7,3]')
    expect(lastUsedCategory('expense')).toBe(11)
    expect(lastUsedCategory('income')).toBeNull()
    // The stored ids 11, 9 and 7 match no given category and are skipped, which leaves 3.
    expect(recentCategories([traffic, bonus], 'expense')).toEqual([traffic])
  })

  it.each([
    ['2020-03-07', '3月7日'],
    [todayIsoDate(), '今天'],
    ['', '今天'],
    ['昨天', '昨天'],
  ])('labels the date "%s" as %s', (date, label) => {
    // A date loses its leading zeros and its year, an empty text counts as today, and a text that
    // isn't a date is returned unchanged.
    expect(friendlyDateLabel(date)).toBe(label)
  })
})

describe('saving prices of a wage tier', () => {
  // Builds one price, with the tier number divided by ten as the amount, so tier 2 costs 0.2.
  // Without a process step the field is undefined, which the request has to turn into null.
  const price = (product_id: number, tier_id: number, process_step_id?: number) => ({
    product_id,
    tier_id,
    process_step_id,
    unit_price: tier_id / 10,
  })

  it('sends one write for each product and process step', async () => {
    // Three prices become two writes: tiers 1 and 2 of product 5 without a step travel together,
    // and the price for step 2 goes alone.
    await salaryRateApi.batchPrices({ prices: [price(5, 1), price(5, 1, 2), price(5, 2)] })
    const row = (tier_id: number) => ({ tier_id, unit_price: tier_id / 10, rate_unit_id: null })
    expect(sent().map(([, , data]) => data)).toEqual([
      { product_id: 5, process_step_id: null, prices: [row(1), row(2)] },
      { product_id: 5, process_step_id: 2, prices: [row(1)] },
    ])
    // An empty list still sends a request, here the third one.
    await salaryRateApi.batchPrices({ prices: [] })
    expect(sent()[2]).toEqual(['post', '/salary-rate/tier-prices', { prices: [] }])
  })

  it('replaces only queued prices of the same tier', async () => {
    // Both saves fail and are queued, first tier 1 and then tier 2. They concern the same product,
    // so the second must not push out the first.
    answers.set('post /salary-rate/tier-prices', new Error('offline'))
    await salaryRateApi.batchPrices({ prices: [price(5, 1)] }).catch(() => undefined)
    await salaryRateApi.batchPrices({ prices: [price(5, 2)] }).catch(() => undefined)
    answers.clear()
    // This save succeeds and makes the queued price of tier 1 outdated. Sending that one later
    // would overwrite the newer price, so only tier 2 may remain.
    await salaryRateApi.batchPrices({ prices: [price(5, 1)] })
    const queuedBodies = (await listOutboxItems()).map(({ payload }) => payload.data)
    expect(queuedBodies).toMatchObject([{ prices: [{ tier_id: 2 }] }])
  })

  it('queues all writes when the first finds no connection', async () => {
    answers.set('post /salary-rate/tier-prices', new Error('offline'))
    // Two products need two writes. The first failure stops further attempts, yet the second write
    // has to reach the queue too, and the caller still receives the error.
    await expect(salaryRateApi.batchPrices({ prices: [price(5, 1), price(6, 1)] })).rejects.toThrow('offline')
    expect(request).toHaveBeenCalledTimes(1)
    expect(await listOutboxItems()).toHaveLength(2)
  })
})

describe('factory requests', () => {
  const row = { id: 7, name: '合页', status: 'active' }
  const rowSnapshot = { expected_snapshot: row }

  // Each row holds a title, the call to make and the exact body expected. Reasons are trimmed, and
  // a missing row adds no snapshot at all. A product row may be given plain or already wrapped,
  // with the same result.
  it.each<[string, () => Promise<unknown>, unknown]>([
    ['a reason', () => factoryApi.deleteRecord(1, ' 记错了 '), { reason: '记错了' }],
    ['a reason and the row', () => factoryApi.deleteRecord(1, '', row), { reason: '', ...rowSnapshot }],
    [
      'both in one record',
      () => factoryApi.deleteRecord(1, { delete_reason: '重复 ', expectedSnapshot: row }),
      { reason: '重复', ...rowSnapshot },
    ],
    ['no product row', () => factoryApi.deleteProduct(7), {}],
    ['the product row itself', () => factoryApi.deleteProduct(7, row), rowSnapshot],
    [
      'the product row given as the expected snapshot',
      () => factoryApi.deleteProduct(7, rowSnapshot),
      rowSnapshot,
    ],
    ['no purchase row', () => factoryApi.deletePurchase(7, null), {}],
    ['the sale row', () => factoryApi.deleteSale(7, row), rowSnapshot],
    ['a quality without a row', () => factoryApi.updateQuality(7, 'good'), { quality: 'good' }],
  ])('sends %s', async (_, write, body) => {
    await write()
    expect(sent()[0]![2]).toEqual(body)
  })

  it('returns the workers also when the rights for past days fail to load', async () => {
    const workers = { list: [{ id: 1 }, { id: '2' }] }
    // Answers by the end of the address: the workers for one request, and `past` for the other,
    // thrown if it is an error.
    const response = (past: unknown) =>
      vi.spyOn(httpClient, 'get').mockImplementation((async (url: string) => {
        const found = url.endsWith('/workers') ? workers : past
        if (found instanceof Error) throw found
        return found
      }) as typeof httpClient.get)
    // The id arrives as the text '1' while the worker has the number 1, so the comparison must not
    // depend on the type.
    response({ user_ids: ['1'] })
    expect((await factoryApi.workers()).list.map((worker) => worker.can_retro_record)).toEqual([1, 0])
    // Without the rights each worker gets 0, and the list itself still arrives.
    response(new Error('403'))
    expect((await factoryApi.workers()).list.map((worker) => worker.can_retro_record)).toEqual([0, 0])
  })

  it('returns empty texts when the response contains no invitation code', async () => {
    expect(await factoryApi.genInviteCode()).toEqual({ code: '', expires_at: '' })
    // The code may also come inside a list and with `expiresAt` in camelCase; the result has the
    // same two fields either way.
    answers.set('post /factory/invite-codes/generate', { codes: [{ code: 'K7M2PX', expiresAt: 'T' }] })
    expect(await factoryApi.genInviteCode()).toEqual({ code: 'K7M2PX', expires_at: 'T' })
  })

  it.each([factoryApi, staffApi])('never stores a new password on the device', async (api) => {
    // The mocked `request` doesn't fail here, so the rejection of the password change has to come
    // from `fetch`.
    vi.stubGlobal('fetch', () => Promise.reject(new Error('offline')))
    await expect(api.updateStaff(7, { password: 'Geheim2027' })).rejects.toThrow()
    await expect(api.updateStaff(7, { name: '阿强' })).resolves.toBeUndefined()
    vi.unstubAllGlobals()
    // Only one of the two updates reached the mock, since the password change takes another way.
    expect(request).toHaveBeenCalledTimes(1)
    expect(JSON.stringify({ ...localStorage })).not.toContain('Geheim')
  })
})
