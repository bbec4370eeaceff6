import { computed, reactive, shallowRef, watch } from 'vue'
import { independentApi } from '@/core/api/independent'
import { fenText } from '@/core/format/money'
import { errorText } from '@/core/http/errors'
import { readList } from '@/core/http/readList'
import type {
  IndependentPayment,
  IndependentWorkRecord,
  NewPayment,
  PaymentSelection,
  PaymentShare,
} from '@/core/model/independent'
import { isPieceSettlement } from '@/personal/records/recordFields'
import { timeKey } from '@/platform/device/keys'
import { confirmed } from '@/ui/forms/ask'
import type { ValidationErrors } from '@/ui/forms/faults'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { useLatest, useRows } from '@/ui/lists/useLatest'
import { useWaitingWrites } from '@/ui/lists/useWaitingWrites'
import { toast } from '@/ui/overlays/toast'
import { readFen } from '@/core/format/typedNumber'
import {
  suggestedDebt,
  blankCollection,
  type Collection,
  subtractWaitingPayments,
  owedFen,
  type Payer,
  payersOf,
  spreadOver,
  excessText,
  wrongInCollection,
} from './collection'
import type { CollectionLink } from './collectionLink'

const TYPING_PAUSE_MS = 350
const MAX_OTHER_MONTHS = 6

interface ShownMonth {
  month: () => string
  show: (month: string) => void
  /** Other months that may have unpaid wages, latest first. */
  otherMonths: () => string[]
  /** The month's unpaid records, once loaded. */
  unpaid: () => IndependentWorkRecord[] | undefined
  /** The month's payments. */
  payments?: () => IndependentPayment[] | undefined
  reload: () => unknown
}

/**
 * Form for a payment received from one place. It is allocated to all unpaid records of the place, only to
 * daily and hourly work (`isForTime`), or to a single record; the user confirms the allocation.
 */
export function useCollection(shown: ShownMonth) {
  // Includes archived places, because finished sites often still owe wages.
  const places = useRows(() => independentApi.getWorkPlaces(), ['place'])
  const queuedPayments = useWaitingWrites<NewPayment>('independent.payment')
  /** Waiting payments, without those that were saved although the response was lost. */
  const waiting = computed(() => {
    const booked = shown.payments?.() ?? []
    return queuedPayments.value.filter(
      ({ key }) => !booked.some(({ idempotency_key }) => idempotency_key === key),
    )
  })
  const waitingShares = computed(() => waiting.value.flatMap(({ allocations }) => allocations ?? []))
  const payers = computed((): Payer[] | undefined => {
    const unpaid = shown.unpaid()
    const others = otherUnpaid.data?.map(({ month, unpaid }) => ({
      month,
      unpaid: subtractWaitingPayments(waitingShares.value, unpaid),
    }))
    return (
      places.data &&
      unpaid &&
      payersOf(places.data, subtractWaitingPayments(waitingShares.value, unpaid), others)
    )
  })

  const entry = reactive(blankCollection())
  const payer = computed(() => payers.value?.find(({ id }) => id === entry.placeId))
  const buildQuery = (): PaymentSelection => {
    const amount_cents = readFen(entry.amount) ?? 0
    const { placeId: place_id, recordId: record_id } = entry
    const allocations = record_id
      ? [{ record_id, amount_cents }]
      : (entry.isForTime || waitingShares.value.length > 0) && spreadOver(unpaidRecords(), amount_cents)
    return { amount_cents, month: shown.month(), place_id, ...(allocations && { allocations }) }
  }
  const collection = (): Omit<NewPayment, 'idempotency_key'> => ({
    ...buildQuery(),
    payment_date: entry.date,
    payment_time: `${entry.time}:00`,
    method: entry.method,
    note: entry.note.trim(),
  })

  /** The allocation that the user confirmed. */
  let confirmedShares: PaymentShare[] = []

  async function confirmAllocation(): Promise<boolean> {
    const query = buildQuery()
    const from = payer.value?.name
    try {
      const { allocations } = await independentApi.previewPayment(query)
      confirmedShares = allocations.map(({ record_id, allocate_cents }) => ({
        record_id,
        amount_cents: allocate_cents,
      }))
    } catch (failure) {
      toast.fail(errorText(failure, '分配预览失败，请重试'))
      return false
    }
    if (!confirmedShares.length) {
      toast.fail('所选工地没有可抵扣的未结记录')
      return false
    }
    return confirmed({
      title: '确认收款',
      message: `收款 ${fenText(query.amount_cents)}（${from}），核销 ${confirmedShares.length} 条记录。确认后不可直接修改（可作废重录）。`,
      confirm: '确认收款',
      cancel: '再想想',
    })
  }

  const form = useFormSheet({
    name: 'collection',
    // Place, method and time are kept for the next payment.
    fields({ placeId, amount = '', recordId, isForTime = false }: Partial<CollectionLink>) {
      const [debtor, other] = payers.value?.filter((payer) => payer.owedFen > 0) ?? []
      if (placeId === undefined && debtor && !other) entry.placeId = debtor.id
      return Object.assign(entry, { amount, recordId, isForTime })
    },
    wrong: (): ValidationErrors<Collection> => wrongInCollection(entry, payer.value, owed.value),
    confirm: confirmAllocation,
    body: collection,
    send: (sent, options) =>
      independentApi.createPayment(
        { ...sent, allocations: confirmedShares, idempotency_key: options.idempotencyKey! },
        { ...options, summary: `${payer.value?.name} · ${fenText(sent.amount_cents)}` },
      ),
    closed() {
      entry.note = ''
      // If only the response was lost, the payment is already saved.
      void shown.reload()
    },
    done: '收款登记成功',
    failed: '收款登记失败',
    makeKey: () => timeKey('pm-'),
  })

  /** Unpaid records of other months: payments often arrive in the month after the work. */
  const otherUnpaid = useLatest(
    () => (form.isOpen ? shown.otherMonths().slice(0, MAX_OTHER_MONTHS) : undefined),
    (months) =>
      Promise.all(
        months.map(async (month) => {
          const unpaid = readList<IndependentWorkRecord>(await independentApi.getUnpaidRecords({ month }))
          return { month, unpaid }
        }),
      ),
    ['record', 'payment'],
  )
  /** The selected payer's unpaid records of the shown month. */
  const payerUnpaid = useLatest(
    () => (form.isOpen && payer.value ? { month: shown.month(), place_id: payer.value.id } : undefined),
    async (place) => readList<IndependentWorkRecord>(await independentApi.getUnpaidRecords(place)),
    ['record', 'payment'],
  )
  const unpaidRecords = () =>
    subtractWaitingPayments(waitingShares.value, payerUnpaid.data ?? []).filter(
      (record) => !entry.isForTime || !isPieceSettlement(record),
    )
  const owed = computed(() => payerUnpaid.data && owedFen(unpaidRecords()))

  const isTooMuch = computed(() => owed.value !== undefined && (readFen(entry.amount) ?? 0) > owed.value)
  /** Undefined while the user is typing, so that no old allocation is shown for a new amount. */
  const previewQuery = shallowRef<PaymentSelection>()
  const preview = useLatest(previewQuery, (query) => independentApi.previewPayment(query))
  watch([() => JSON.stringify(buildQuery()), () => payerUnpaid.data], (_now, _before, onChange) => {
    previewQuery.value = undefined
    if (!owed.value || isTooMuch.value || !readFen(entry.amount)) return
    const timer = setTimeout(() => (previewQuery.value = buildQuery()), TYPING_PAUSE_MS)
    onChange(() => clearTimeout(timer))
  })

  return reactive({
    entry,
    form,
    waiting,
    places,
    payers,
    payer,
    month: computed(shown.month),
    payerUnpaid,
    owed,
    preview,
    /** Whether an allocation is shown or being loaded. */
    showsAllocation: computed(() => owed.value !== undefined && readFen(entry.amount) !== undefined),
    wrong: computed(() => {
      if (isTooMuch.value) return excessText(owed.value!)
      return preview.error ? errorText(preview.error, '预览失败') : ''
    }),

    /** Another month that owes more, if the selected one owes nothing or less than typed. */
    suggestion: computed(
      () =>
        payer.value &&
        owed.value !== undefined &&
        suggestedDebt(payer.value, owed.value, readFen(entry.amount)),
    ),
    /** Switches to another month. Place and amount are kept, the single record is not. */
    collectFor(month: string) {
      Object.assign(entry, { recordId: undefined, isForTime: false })
      shown.show(month)
    },

    choosePlace(id: number) {
      // A single record belongs to the place chosen before.
      if (id !== entry.placeId) Object.assign(entry, { recordId: undefined, isForTime: false })
      entry.placeId = id
    },
  })
}
export type CollectionForm = ReturnType<typeof useCollection>
