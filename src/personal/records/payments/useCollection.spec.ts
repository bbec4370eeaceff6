/*
 * Runs the payment form inside a mounted app, with the service replaced by spies and time by fake
 * timers. Each test starts with place 7 chosen and the form open, then changes the amount or place
 * and checks the requests and the state that follow. Advancing the time by 0 lets resolved
 * requests reach the form; advancing it by 350 ms or more also ends the typing pause.
 */
import { createApp, h } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { independentApi } from '@/core/api/independent'
import { ApiError } from '@/core/http/errors'
import type { PaymentPreview, PaymentSelection } from '@/core/model/independent'
import { useCollection } from './useCollection'

// Every confirmation is accepted, so a submit goes on from the allocation preview to
// createPayment.
vi.mock('@/ui/forms/ask', () => ({ confirmed: async () => true }))

const places = [
  { id: 7, kind: 'project', name: '北桥工地', status: 'active' },
  { id: 8, kind: 'project', name: '南桥工地', status: 'active' },
  { id: 9, kind: 'project', name: '西桥工地', status: 'ended' },
] as const
const unpaid = [
  { id: 21, place_id: 7, unpaid_cents: 60_000 },
  { id: 22, place_id: 8, unpaid_cents: 60_000 },
]
/**
 * Place 9 has ended and owes nothing in January, so it is a payer only through this December debt.
 */
const before = [
  { id: 19, place_id: 7, unpaid_cents: 80_000 },
  { id: 20, place_id: 9, unpaid_cents: 70_500 },
]
const show = vi.fn()

const spread = ({ amount_cents }: PaymentSelection): PaymentPreview => ({
  allocations: [{ record_id: 21, work_date: '2027-01-05', allocate_cents: amount_cents, unpaid_after: 0 }],
})
const preview = vi.spyOn(independentApi, 'previewPayment')
const create = vi.spyOn(independentApi, 'createPayment')

let collection: ReturnType<typeof useCollection>
let leave: () => void

beforeEach(async () => {
  vi.useFakeTimers()
  localStorage.clear()
  vi.spyOn(independentApi, 'getWorkPlaces').mockResolvedValue([...places])
  // Loading other months passes no place and gets all records; loading the chosen payer's records
  // passes one and gets only its own.
  vi.spyOn(independentApi, 'getUnpaidRecords').mockImplementation(async ({ month, place_id }) => {
    const records = { '2027-01': unpaid, '2026-12': before }[month] ?? []
    return { records: records.filter((record) => !place_id || record.place_id === place_id) }
  })
  preview.mockReset().mockImplementation(async (query) => spread(query))
  create.mockReset()
  const app = createApp({
    setup() {
      collection = useCollection({
        month: () => '2027-01',
        show,
        otherMonths: () => ['2027-02', '2026-12'],
        unpaid: () => unpaid,
        reload: () => undefined,
      })
      return () => h('div')
    },
  })
  app.mount(document.createElement('div'))
  leave = () => app.unmount()
  // The places must arrive first, since the payer is looked up among them. Unpaid records load
  // only while the form is open, hence the second wait below.
  await vi.advanceTimersByTimeAsync(0)
  collection.choosePlace(7)
  collection.form.open({})
  await vi.advanceTimersByTimeAsync(0)
})
// The app is unmounted while the timers are still fake.
afterEach(() => {
  leave()
  vi.useRealTimers()
})

/**
 * Without a pause, the change reaches the watchers but no preview is requested yet.
 */
async function type(amount: string, pause = 0) {
  collection.entry.amount = amount
  await vi.advanceTimersByTimeAsync(pause)
}

it('loads the allocation after a pause in typing, and never shows it for another amount', async () => {
  // Each 100 ms gap is shorter than the typing pause, so each new amount cancels the timer of the
  // one before. Only 600 yuan is requested.
  for (const amount of ['6', '60', '600']) await type(amount, 100)
  expect(preview).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(350)
  expect(preview.mock.calls.map(([query]) => query.amount_cents)).toEqual([60_000])
  expect(collection.preview.data?.allocations[0]?.allocate_cents).toBe(60_000)

  let response: (late: PaymentPreview) => void = () => undefined
  // This response is held back until the amount has changed from 500 to 6, so it arrives too late
  // and must be dropped.
  preview.mockImplementationOnce(() => new Promise((resolve) => (response = resolve)))
  await type('500', 350)
  await type('6')
  expect(collection.preview.data).toBeUndefined()
  response(spread({ amount_cents: 50_000, month: '' }))
  await vi.advanceTimersByTimeAsync(0)
  expect(collection.preview.data).toBeUndefined()

  preview.mockClear()
  // 60_001 fen exceeds the 60_000 owed, so the watcher returns before it starts a timer.
  await type('600.01', 350)
  expect(preview).not.toHaveBeenCalled()
  expect(collection.wrong).toBe('超出所选工地未结合计 ¥600.00元，请核对金额或改选工地')
})

it('queues a payment when the response is lost, and sends the next one as a new payment', async () => {
  const sent = () => create.mock.lastCall![0]
  const outboxItem = { idempotencyKey: 'k', status: 'failed' }
  // Status 0 with an outbox item stands for a lost response: the payment is kept for another
  // attempt and the form closes. A 400 below is a refusal.
  create.mockRejectedValueOnce(new ApiError('', { httpStatus: 0, outboxItem }))
  await type('450')
  expect(await collection.form.submit()).toBe('kept')
  expect(collection.form.isOpen).toBe(false)
  const first = sent()
  expect(first).toMatchObject({
    amount_cents: 45_000,
    allocations: [{ record_id: 21, amount_cents: 45_000 }],
  })

  collection.form.open({ amount: '450' })
  create.mockRejectedValueOnce(new ApiError('', { httpStatus: 400 }))
  expect(await collection.form.submit()).toBe('refused')
  // The first payment may still be sent under its own key, so the next one needs a different key.
  expect(sent().idempotency_key).not.toBe(first.idempotency_key)
  // Other records may have been settled meanwhile, so each submit needs a new confirmation.
  preview.mockClear()
  await collection.form.submit()
  expect(preview).toHaveBeenCalled()
})

it('drops the single record when another place is chosen', async () => {
  collection.form.open({ recordId: 21, amount: '100' })
  await vi.advanceTimersByTimeAsync(400)
  // A single record takes the whole amount, 100 yuan or 10_000 fen, without being spread over the
  // place's records.
  expect(preview.mock.lastCall![0].allocations).toEqual([{ record_id: 21, amount_cents: 10_000 }])
  collection.choosePlace(8)
  await vi.advanceTimersByTimeAsync(400)
  // With no single record, time filter or waiting payment, the query carries no allocations.
  expect(preview.mock.lastCall![0]).toEqual({ amount_cents: 10_000, month: '2027-01', place_id: 8 })
})

// At place 7, 600 yuan equals January's debt, so nothing is suggested; 705 exceeds it, and
// December's 80_000 fen covers it. Place 9 owes exactly 70_500 fen in December, which is enough.
it('suggests the month that owes the typed amount, and keeps place and amount', async () => {
  const suggestion = () => collection.suggestion || undefined
  await type('600')
  expect(suggestion()).toBeUndefined()
  await type('705')
  expect(suggestion()).toEqual({ month: '2026-12', owedFen: 80_000 })
  collection.choosePlace(9)
  await vi.advanceTimersByTimeAsync(0)
  expect(suggestion()).toEqual({ month: '2026-12', owedFen: 70_500 })
  collection.collectFor('2026-12')
  expect(show).toHaveBeenCalledWith('2026-12')
  expect(collection.entry).toMatchObject({ placeId: 9, amount: '705' })
})
