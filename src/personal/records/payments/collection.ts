import { listMonthText, nowLocalInputValue, todayIsoDate } from '@/core/format/dates'
import { fenText } from '@/core/format/money'
import type { IndependentWorkRecord, PaymentMethod, PaymentShare, WorkPlace } from '@/core/model/independent'
import type { ValidationErrors } from '@/ui/forms/faults'
import { readFen } from '@/core/format/typedNumber'

export const METHODS: { value: PaymentMethod; label: string }[] = [
  { value: 'cash', label: '现金' },
  { value: 'wechat', label: '微信' },
  { value: 'bank', label: '银行' },
  { value: 'other', label: '其他' },
]

/** Fields of the form for a received payment. */
export const blankCollection = () => ({
  placeId: undefined as number | undefined,
  /** The only record that is paid, if the payment isn't for several. */
  recordId: undefined as number | undefined,
  /** Whether only daily and hourly work is paid, as in the ledger by site. */
  isForTime: false,
  amount: '',
  method: 'cash' as PaymentMethod,
  date: todayIsoDate(),
  time: nowLocalInputValue().slice(11),
  note: '',
})
export type Collection = ReturnType<typeof blankCollection>

export const owedFen = (records: IndependentWorkRecord[]) =>
  records.reduce((total, { unpaid_cents }) => total + Math.max(0, Number(unpaid_cents) || 0), 0)

/** The records that are still unpaid after subtracting payments that wait to be uploaded. */
export function subtractWaitingPayments(waiting: PaymentShare[], records: IndependentWorkRecord[]) {
  const waitingFen = (id: unknown) =>
    waiting.reduce((sum, share) => sum + (share.record_id === Number(id) ? share.amount_cents : 0), 0)
  return records
    .map((record) => ({ ...record, unpaid_cents: owedFen([record]) - waitingFen(record.id) }))
    .filter(({ unpaid_cents }) => unpaid_cents > 0)
}

/** Allocates an amount to the records in their order, up to what is unpaid of each. */
export function spreadOver(records: IndependentWorkRecord[], fen: number): PaymentShare[] {
  let left = fen
  return records.flatMap((record) => {
    const amount_cents = Math.min(left, owedFen([record]))
    left -= amount_cents
    return amount_cents > 0 ? [{ record_id: Number(record.id), amount_cents }] : []
  })
}

export interface UnpaidMonth {
  month: string
  unpaid: IndependentWorkRecord[]
}

/** A site or factory that owes wages. All one-day jobs without a place count as one payer. */
export interface Payer {
  id: number
  name: string
  kind: string
  /** Unpaid wages in the selected month. */
  owedFen: number
  /** Unpaid wages in other months, latest first. */
  otherDebts: { month: string; owedFen: number }[]
}
const ONE_DAY_JOBS = { id: 0, name: '未填归属（临时工）', kind: 'temporary', status: 'ended' }
const KINDS: Record<string, string> = { factory: '工厂', temporary: '临时' }
export const kindLabel = ({ kind }: Payer) => KINDS[kind] ?? '工地'

/** What a payer owes for the selected month or else the latest other month; 已结清 if nothing. */
export function owedText({ owedFen, otherDebts: [other] }: Payer) {
  if (owedFen > 0) return `未结 ${fenText(owedFen)}`
  return other ? `${listMonthText(other.month)}未结 ${fenText(other.owedFen)}` : '已结清'
}

/**
 * Payers by their debt in the selected month, largest first. Archived places are only listed while they owe
 * something.
 */
export function payersOf(
  places: WorkPlace[],
  unpaid: IndependentWorkRecord[],
  otherMonths: UnpaidMonth[] = [],
): Payer[] {
  return [...places, ONE_DAY_JOBS]
    .map(({ id, name, kind, status }) => {
      const owedIn = (records: IndependentWorkRecord[]) =>
        owedFen(records.filter((record) => (record.place_id ?? 0) === id))
      const otherDebts = otherMonths
        .map(({ month, unpaid }) => ({ month, owedFen: owedIn(unpaid) }))
        .filter(({ owedFen }) => owedFen > 0)
      return { id, name, kind, owedFen: owedIn(unpaid), otherDebts, isOver: status === 'ended' }
    })
    .filter(({ owedFen, otherDebts, isOver }) => owedFen > 0 || otherDebts.length || !isOver)
    .sort((a, b) => b.owedFen - a.owedFen)
}

/**
 * Suggests another month if the selected one owes nothing or less than the typed amount: the latest that owes
 * the whole amount, or else the latest that owes more than the selected one.
 */
export function suggestedDebt({ otherDebts }: Payer, owed: number, typed = 0) {
  if (owed && typed <= owed) return undefined
  const larger = otherDebts.filter(({ owedFen }) => owedFen > owed)
  return larger.find(({ owedFen }) => owedFen >= typed) ?? larger[0]
}

/** The error for an amount above the unpaid total. */
export const excessText = (unpaidFen: number) =>
  `超出所选工地未结合计 ${fenText(unpaidFen)}，请核对金额或改选工地`

/** Validation errors of the form. Until `owed` is loaded, only the service checks that limit. */
export function wrongInCollection(
  { amount }: Collection,
  payer?: Payer,
  owed = Infinity,
): ValidationErrors<Collection> {
  const fen = readFen(amount)
  return {
    placeId: !payer && '请先选择工地/工厂',
    amount: fen ? fen > owed && excessText(owed) : '请输入收款金额',
  }
}
