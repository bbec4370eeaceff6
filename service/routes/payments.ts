import type { Api, Ask } from '../api'
import { now } from '../clock'
import { amountFen, monthAsked, number, sum, text, workDay, yuan } from '../fields'
import { refuse } from '../refusal'
import {
  type WorkRecord,
  type WorkRecordFields,
  describeRecords,
  earnedFen,
  paidFen,
  recordsOf,
  settledView,
  unpaidFen,
} from '../workBook'

interface Allocation {
  record_id: number
  amount_cents: number
  voided: boolean
}

export interface WorkPaymentFields {
  user_id: number
  month: string
  place_id: number | null
  payment_date: string
  payment_time: string
  amount_cents: number
  method: string
  note: string
  allocations: Allocation[]
  voided: boolean
  void_reason: string | null
}

/** Entries that money is still owed for, oldest work first; those of one place (0: of none) when one is named. */
function openRecords({ db, user }: Ask, month: string, placeId?: unknown) {
  const place = placeId == null || placeId === '' ? undefined : number(placeId)
  return recordsOf(db, user.id, month)
    .filter((record) => unpaidFen(record) > 0 && (place === undefined || (record.place_id ?? 0) === place))
    .reverse()
}

/** What the asker wants settled, checked against what is open. */
function wantedAllocations(wanted: unknown, open: WorkRecord[]) {
  const amounts = new Map<number, number>()
  for (const entry of Array.isArray(wanted) ? (wanted as Partial<Allocation>[]) : []) {
    const record =
      open.find(({ id }) => id === entry?.record_id) ?? refuse('所选记录不存在、已结清或不属于该工地')
    const amount = (amounts.get(record.id) ?? 0) + amountFen(entry.amount_cents, '分配金额不正确')
    if (amount > unpaidFen(record)) refuse(`分配金额超出该记录的未结金额 ${yuan(unpaidFen(record))}元`)
    amounts.set(record.id, amount)
  }
  return amounts
}

/** Spreads a collection over the place's open entries: as the worker saw it beforehand, else oldest work first. */
function allocate(ask: Ask) {
  const { body } = ask
  const amount = amountFen(body.amount_cents, '请输入收款金额')
  const open = openRecords(ask, monthAsked({ month: text(body.month) }), body.place_id ?? 0)
  const openTotal = sum(open, unpaidFen)
  if (amount > openTotal) refuse(`超出所选工地未结合计 ${yuan(openTotal)}元，请核对金额或改选工地`)
  const amounts = wantedAllocations(body.allocations, open)
  if (amounts.size && sum(amounts.values(), (part) => part) !== amount)
    refuse('分配金额合计与收款金额不一致，请重新核对')
  if (!amounts.size) {
    let left = amount
    for (const record of open) {
      const part = Math.min(left, unpaidFen(record))
      if (part) amounts.set(record.id, part)
      left -= part
    }
  }
  return {
    amount,
    allocated: open
      .filter(({ id }) => amounts.has(id))
      .map((record) => ({ record, part: amounts.get(record.id)! })),
  }
}

const timeOfDay = (value: unknown) => /^([01]\d|2[0-3])(:[0-5]\d){2}$/.exec(text(value))?.[0]

function createPayment(ask: Ask) {
  const { db, user, body } = ask
  const { amount, allocated } = allocate(ask)
  for (const { record, part } of allocated)
    db.change<WorkRecordFields>('work_record', record.id, { paid_cents: record.paid_cents + part })
  return db.insert<WorkPaymentFields>('work_payment', {
    user_id: user.id,
    month: monthAsked({ month: text(body.month) }),
    place_id: number(body.place_id) || null,
    payment_date: workDay(body.payment_date),
    payment_time: timeOfDay(body.payment_time) || now().slice(11),
    amount_cents: amount,
    method: ['cash', 'wechat', 'bank'].includes(text(body.method)) ? text(body.method) : 'other',
    note: text(body.note, 500),
    allocations: allocated.map(({ record, part }) => ({
      record_id: record.id,
      amount_cents: part,
      voided: false,
    })),
    voided: false,
    void_reason: null,
  })
}

function voidPayment({ db, user, id, body }: Ask) {
  const payment =
    db.first<WorkPaymentFields>('work_payment', { user_id: user.id, id }) ?? refuse('收款不存在', 404)
  const reason = text(body.void_reason) || refuse('作废原因必填')
  if (payment.voided) refuse('这笔收款已作废')
  for (const { record_id: recordId, amount_cents: part } of payment.allocations) {
    const record = db.get<WorkRecordFields>('work_record', recordId)
    if (record) db.change<WorkRecordFields>('work_record', recordId, { paid_cents: record.paid_cents - part })
  }
  const allocations = payment.allocations.map((allocation) => ({ ...allocation, voided: true }))
  return db.change<WorkPaymentFields>('work_payment', id, { voided: true, void_reason: reason, allocations })
}

export function answerPayments(api: Api) {
  // A collection belongs to the month whose work it paid for, whenever the money came.
  api.get('/independent/payments', ({ db, user, query }) => ({
    payments: db.find('work_payment', { user_id: user.id, month: monthAsked(query) }).reverse(),
  }))
  api.get('/independent/payments/unpaid', (ask) => {
    const open = openRecords(ask, monthAsked(ask.query), ask.query.place_id)
    return { records: describeRecords(ask.db, ask.user.id, open) }
  })
  api.get('/independent/payments/records', ({ db, user, query }) => ({
    records: describeRecords(db, user.id, recordsOf(db, user.id, monthAsked(query)).filter(earnedFen)),
  }))
  api.get('/independent/payments/summary', ({ db, user, query }) => {
    const records = recordsOf(db, user.id, monthAsked(query)).filter(earnedFen)
    const [earned, paid] = [sum(records, earnedFen), sum(records, paidFen)]
    return {
      earned_cents: earned,
      paid_cents: paid,
      unpaid_cents: earned - paid,
      settled_view: settledView(earned, paid),
      record_count: records.length,
    }
  })
  api.post('/independent/payments/preview', (ask) => ({
    allocations: allocate(ask).allocated.map(({ record, part }) => ({
      record_id: record.id,
      work_date: record.work_date,
      allocate_cents: part,
      unpaid_after: unpaidFen(record) - part,
    })),
  }))
  api.post('/independent/payments', createPayment)
  api.post('/independent/payments/:id/void', voidPayment)
}
