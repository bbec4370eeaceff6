import type {
  IndependentPayment,
  NewPayment,
  PaymentMethod,
  PaymentPreview,
  PaymentShare,
  SettlementSummary,
} from '../../src/core/model/independent'
import { fenText } from '../../src/core/format/money'
import { groupBy } from '../../src/core/groupBy'
import type { Api, ApiRequest } from '../api'
import { monthOf, now } from '../clock'
import type { Database, StoredForm, Row, AllFields } from '../database'
import { type Earning, earningsOf } from '../earnings'
import { amountFen, requestedMonth, number, sum, text, allowedWord, workDay } from '../fields'
import { refuse } from '../refusal'
import {
  type WorkRecord,
  describeRecords,
  earnedFen,
  paidFen,
  recordsOf,
  settledView,
  unpaidFen,
} from '../workBook'

declare module '../database' {
  interface Kinds {
    work_payment: StoredForm<Omit<NewPayment, 'idempotency_key'>, WorkPaymentFields>
  }
}

type Allocation = StoredForm<PaymentShare> & { voided: boolean }

interface WorkPaymentFields {
  user_id: number
  month: string
  place_id: number | null
  payment_date: string
  payment_time: string
  amount_cents: number
  method: PaymentMethod
  note: string
  allocations: Allocation[]
  voided: boolean
  void_reason: string | null
  /** Lets the device recognise a payment whose response was lost. */
  idempotency_key?: string
}

type Payment = AllFields<IndependentPayment, 'idempotency_key' | 'place_name'>

/** A month's unpaid records, oldest first: all, or those of a place. Id 0 selects records without a place. */
function openRecords({ db, user }: ApiRequest, month: string, placeId?: unknown) {
  const place = placeId == null || placeId === '' ? undefined : number(placeId)
  return recordsOf(db, user.id, month)
    .filter((record) => unpaidFen(record) > 0 && (place === undefined || (record.place_id ?? 0) === place))
    .reverse()
}

/** The requested allocation, checked against the unpaid records. */
function wantedAllocations(wanted: unknown, open: WorkRecord[]) {
  const amounts = new Map<number, number>()
  for (const entry of Array.isArray(wanted) ? (wanted as Partial<Allocation>[]) : []) {
    const record =
      open.find(({ id }) => id === entry?.record_id) ?? refuse('所选记录不存在、已结清或不属于该工地')
    const amount = (amounts.get(record.id) ?? 0) + amountFen(entry.amount_cents, '分配金额不正确')
    if (amount > unpaidFen(record)) refuse(`分配金额超出该记录的未结金额 ${fenText(unpaidFen(record))}`)
    amounts.set(record.id, amount)
  }
  return amounts
}

const isStillOpen = (wanted: unknown, open: WorkRecord[]) =>
  Array.isArray(wanted) &&
  (wanted as Partial<Allocation>[]).every((entry) =>
    open.some((record) => record.id === entry?.record_id && Number(entry.amount_cents) <= unpaidFen(record)),
  )

/** Allocates an amount to the records in their order. */
function spreadOver(records: WorkRecord[], amount: number) {
  const amounts = new Map<number, number>()
  let left = amount
  for (const record of records) {
    const part = Math.min(left, unpaidFen(record))
    if (part) amounts.set(record.id, part)
    left -= part
  }
  return amounts
}

/** Allocates a payment to the place's unpaid records: as the worker confirmed it, or oldest first. */
function allocate(request: ApiRequest) {
  const { body } = request
  const amount = amountFen(body.amount_cents, '请输入收款金额')
  const open = openRecords(request, requestedMonth({ month: text(body.month) }), body.place_id ?? 0)
  const openTotal = sum(open, unpaidFen)
  if (amount > openTotal) refuse(`超出所选工地未结合计 ${fenText(openTotal)}，请核对金额或改选工地`)
  // While the payment was queued, another one may have settled the same records. Then it settles the
  // remaining ones.
  const isOutdated = request.wasQueued && !isStillOpen(body.allocations, open)
  const wanted = wantedAllocations(isOutdated ? undefined : body.allocations, open)
  if (wanted.size && sum(wanted.values(), (part) => part) !== amount)
    refuse('分配金额合计与收款金额不一致，请重新核对')
  return { amount, open, amounts: wanted.size ? wanted : spreadOver(open, amount) }
}

/**
 * Stores a payment, and adds its parts to the paid amounts of the records. `amounts` contains the parts in
 * fen by record id; by default, the records are paid in their order.
 */
export function bookPayment(
  db: Database,
  payment: Omit<WorkPaymentFields, 'allocations' | 'voided' | 'void_reason'>,
  records: WorkRecord[],
  amounts = spreadOver(records, payment.amount_cents),
): Payment & Row<WorkPaymentFields> {
  const settled = records.filter(({ id }) => amounts.has(id))
  for (const { id, paid_cents } of settled)
    db.change('work_record', id, { paid_cents: paid_cents + amounts.get(id)! })
  return db.insert('work_payment', {
    ...payment,
    allocations: settled.map(({ id }) => ({ record_id: id, amount_cents: amounts.get(id)!, voided: false })),
    voided: false,
    void_reason: null,
  })
}

const timeOfDay = (value: unknown) => /^([01]\d|2[0-3])(:[0-5]\d){2}$/.exec(text(value))?.[0]

function createPayment(request: ApiRequest) {
  const { db, user, body } = request
  const { amount, open, amounts } = allocate(request)
  const payment = {
    user_id: user.id,
    month: requestedMonth({ month: text(body.month) }),
    place_id: number(body.place_id) || null,
    payment_date: workDay(body.payment_date),
    payment_time: timeOfDay(body.payment_time) || now().slice(11),
    amount_cents: amount,
    method: allowedWord(body.method, 'other', 'cash', 'wechat', 'bank'),
    note: text(body.note, 'note'),
    idempotency_key: text(body.idempotency_key),
  }
  return bookPayment(db, payment, open, amounts)
}

function voidPayment({ db, user, id, body }: ApiRequest) {
  const payment = db.first('work_payment', { user_id: user.id, id }) ?? refuse('收款不存在', 404)
  return undoPayment(db, payment, text(body.void_reason) || refuse('作废原因必填'))
}

/** Voids a payment. The wages it settled are unpaid again. */
export function undoPayment(db: Database, payment: Row<WorkPaymentFields>, reason: string) {
  if (payment.voided) refuse('这笔收款已作废')
  for (const { record_id: recordId, amount_cents: part } of payment.allocations) {
    const record = db.get('work_record', recordId)
    if (record) db.change('work_record', recordId, { paid_cents: record.paid_cents - part })
  }
  const allocations = payment.allocations.map((allocation) => ({ ...allocation, voided: true }))
  return db.change('work_payment', payment.id, {
    voided: true,
    void_reason: reason,
    allocations,
  })
}

/**
 * Unpaid wages in fen. Bonuses count as paid. Days that were only marked as worked are owed until their month
 * is marked as paid.
 */
export function owedFen({ db, user }: ApiRequest, earnings: Earning[]) {
  const paidMonths = db.find('wage_paid', { user_id: user.id }).map(({ month }) => month)
  return sum(earnings, ({ record, isReceived, day, fen }) => {
    if (record) return unpaidFen(record)
    return isReceived || paidMonths.includes(monthOf(day)) ? 0 : fen
  })
}

/** Endpoints for the payments that an independent worker received, and the records that they settle. */
export function addPaymentRoutes(api: Api) {
  // A payment belongs to the month of the work, not the month in which it was received.
  api.get('/independent/payments', ({ db, user, query }): { payments: Payment[] } => {
    const rows = db.find('work_payment', { user_id: user.id, month: requestedMonth(query) }).reverse()
    const places = new Map(db.find('work_place', { user_id: user.id }).map((place) => [place.id, place]))
    return {
      payments: rows.map((row) => ({ ...row, place_name: places.get(row.place_id ?? 0)?.name ?? null })),
    }
  })
  api.get('/independent/payments/unpaid', (request) => {
    const open = openRecords(request, requestedMonth(request.query), request.query.place_id)
    return { records: describeRecords(request.db, request.user.id, open) }
  })
  api.get('/independent/payments/records', ({ db, user, query }) => ({
    records: describeRecords(db, user.id, recordsOf(db, user.id, requestedMonth(query)).filter(earnedFen)),
  }))
  api.get('/independent/payments/summary', (request): AllFields<SettlementSummary> => {
    const { db, user, query } = request
    const month = requestedMonth(query)
    const months = groupBy(earningsOf(db, user), ({ day }) => monthOf(day))
    const records = recordsOf(db, user.id, month).filter(earnedFen)
    const [earned, paid] = [sum(records, earnedFen), sum(records, paidFen)]
    return {
      earned_cents: earned,
      paid_cents: paid,
      unpaid_cents: earned - paid,
      settled_view: settledView(earned, paid),
      record_count: records.length,
      marked_cents: owedFen(request, months.get(month) ?? []) - earned + paid,
      // Latest first, and independent of the requested month.
      open_months: [...months]
        .map(([month, ofMonth]) => ({ month, unpaid_cents: owedFen(request, ofMonth) }))
        .filter(({ unpaid_cents }) => unpaid_cents > 0)
        .sort((one, other) => other.month.localeCompare(one.month)),
    }
  })
  api.post('/independent/payments/preview', (request): AllFields<PaymentPreview> => {
    const { open, amounts } = allocate(request)
    const settled = open.filter(({ id }) => amounts.has(id))
    return {
      allocations: settled.map((record) => ({
        record_id: record.id,
        work_date: record.work_date,
        allocate_cents: amounts.get(record.id)!,
        unpaid_after: unpaidFen(record) - amounts.get(record.id)!,
      })),
    }
  })
  api.post('/independent/payments', createPayment)
  api.post('/independent/payments/:id/void', voidPayment)
}
