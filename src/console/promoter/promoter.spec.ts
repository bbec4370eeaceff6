/*
 * Tests the rules for a withdrawal amount, then mounts the withdrawal page and the promoter centre
 * against a mocked `promoterApi`. `show` mounts a page and waits until the mocked replies are
 * rendered, and `afterEach` takes the page down and restores the spies. Each page test must
 * therefore set up its spies before it calls `show`.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { type App, type Component, createApp, nextTick, type Slots } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { promoterApi } from '@/core/api/promoter'
import { ApiError } from '@/core/http/errors'
import PromoterCenter from './center/PromoterCenter.vue'
import { wrongAmount } from './withdraw/amount'
import PromoterWithdraw from './withdraw/PromoterWithdraw.vue'

// Replaces the wrapper with one that renders just its default slot, so the pages' own content is
// still mounted.
vi.mock('@/ui/lists/PullRefresh.vue', () => ({
  default: (_: unknown, { slots }: { slots: Slots }) => slots.default?.(),
}))

/**
 * Shared with `afterEach`; stays undefined while only the amount tests have run, as they mount
 * nothing.
 */
let app: App | undefined
const settled = async () => {
  // The timer fires after the pending promise callbacks, so mocked replies have arrived before
  // `nextTick` waits for the rendering.
  await new Promise((resolve) => setTimeout(resolve))
  await nextTick()
}

/** Mounts a page by itself, because the routes of the programme are switched off. */
async function show(Page: Component) {
  const page = document.body.appendChild(document.createElement('div'))
  app = createApp(Page)
  app.use(createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component: {} }] }))
  app.mount(page)
  await settled()
  return page
}
afterEach(() => {
  app?.unmount()
  document.body.replaceChildren()
  vi.restoreAllMocks()
})

it.each([
  ['', '请输入提现金额'],
  ['50.123', '请输入最多两位小数的有效金额'],
  ['050', '请输入最多两位小数的有效金额'],
  ['.5', '请输入最多两位小数的有效金额'],
  ['5e1', '请输入最多两位小数的有效金额'],
  ['49.99', '最低提现金额50元'],
  ['0', '最低提现金额50元'],
  ['80.01', '超出可提现余额'],
  ['50', false],
  ['80', false],
])('validates the amount "%s" for a balance of 80: %s', (typed, fault) => {
  expect(wrongAmount(typed, 80)).toBe(fault)
})

it('repeats a withdrawal with the same idempotency key until the service responds', async () => {
  vi.spyOn(promoterApi, 'getPromoterInfo').mockResolvedValue({ balance: 80 })
  vi.spyOn(promoterApi, 'getWithdrawals').mockResolvedValue([])
  const sent: [string, string | undefined][] = []
  const lost = new ApiError('网络错误', { isTransportError: true })
  // One entry is used up per request: three lose their connection and the fourth succeeds.
  const answers = [lost, lost, lost, undefined]
  vi.spyOn(promoterApi, 'submitWithdraw').mockImplementation(async (request, options) => {
    sent.push([request.amount, options?.idempotencyKey])
    const failure = answers.shift()
    if (failure) throw failure
  })
  const page = await show(PromoterWithdraw)
  const fields = [...page.querySelectorAll<HTMLInputElement>('form input')]
  const type = (place: number, text: string) => {
    fields[place]!.value = text
    // Setting `value` from code fires no event, so the page would not notice the text without this
    // one.
    fields[place]!.dispatchEvent(new Event('input'))
  }
  const press = async () => {
    page.querySelector('form')!.dispatchEvent(new Event('submit', { cancelable: true }))
    await settled()
  }
  type(0, '50.5')
  // The other two fields are still empty, so nothing may be sent.
  await press()
  expect(sent).toEqual([])
  type(1, 'xiaoman')
  type(2, '林小满')
  await press()
  await press()
  // Changing the account makes this a different withdrawal, which needs a new key.
  type(1, 'xiaoman2')
  await press()
  // The first withdrawal may be booked, so the page asks before it sends another one.
  const buttons = [...document.querySelectorAll('button')]
  buttons.find(({ textContent }) => textContent === '没记上，提交')!.click()
  await settled()
  await press()
  const [first, second, third, fourth] = sent.map(([, key]) => key)
  expect(sent.map(([amount]) => amount)).toEqual(Array(4).fill('50.5'))
  // The second request retries the first with its key, the third has the new account and a new
  // key, and the fourth retries the third.
  expect([second === first, third === first, fourth === third]).toEqual([true, false, true])
  expect(fields.map(({ value }) => value)).toEqual(['', '', ''])
})

it('counts no cancelled commissions as pending or settled', async () => {
  vi.spyOn(promoterApi, 'getPromoterInfo').mockResolvedValue({})
  // The counts must appear even if this request fails.
  vi.spyOn(promoterApi, 'getActivityReview').mockRejectedValue(new Error('offline'))
  vi.spyOn(promoterApi, 'getPromoterTeam').mockResolvedValue([])
  const list = ['settled', 'pending', 'cancelled', 'cancelled'].map((status, id) => ({
    id,
    status,
    amount: 5,
  }))
  vi.spyOn(promoterApi, 'getPromoterCommissions').mockResolvedValue({ list, total: 4 })
  const page = await show(PromoterCenter)
  // Of the four commissions, the two cancelled ones count towards neither number.
  expect(page.textContent).toContain('有效推广0待结算记录1已结算记录1')
  page.querySelectorAll<HTMLElement>('[role=tab]')[1]!.click()
  await settled()
  expect(page.textContent!.match(/已取消/g)).toHaveLength(2)
})
