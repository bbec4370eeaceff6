/*
 * Handles the work records that independent workers keep for themselves, from entry through
 * correction to deletion and recovery. A new record is priced with the rates that applied when it
 * was entered or worked, and the result is stored with it. Later changes first pass through the
 * checks for ownership, deletion and concurrent edits. Deleting only sets a date, which is what
 * makes restoring possible within a time limit. Records with payments are locked until the payment
 * is voided, and leave is managed elsewhere.
 */
import type { DeletedWorkRecord, WorkRecordEdit } from '../../src/core/model/independent'
import { ownPayTerms } from '../accounts'
import type { Api, ApiRequest } from '../api'
import { addDays, now, today } from '../clock'
import type { Fields, AllFields } from '../database'
import { fenOf, flag, isMonth, MAX_FEN, number, text, workDay } from '../fields'
import { payTermsOf } from '../payTerms'
import { refuse } from '../refusal'
import { paged } from '../resource'
import { type AgreedRates, piecePay, priceEntry } from '../wages'
import {
  type PayBasis,
  type WorkRecord,
  type WorkRecordFields,
  describeRecords,
  isPiece,
  recordsOf,
} from '../workBook'

/**
 * Replies and the check for concurrent changes both use this form of a record.
 */
const show = ({ db, user }: ApiRequest, record: WorkRecord) => describeRecords(db, user.id, [record])[0]

/**
 * A record of another user gets the same answer as a missing one. Deleted records are returned
 * too, because restoring needs them.
 */
function ownRecord({ db, user, id }: ApiRequest) {
  const record = db.get('work_record', id)
  return record?.user_id === user.id ? record : refuse('记录不存在或已删除', 404)
}

function changeableRecord(request: ApiRequest) {
  const record = ownRecord(request)
  if (record.deleted_at) refuse('记录不存在或已删除', 404)
  request.needUnchanged(show(request, record))
  return record
}

const DAYS_AFTER_ARCHIVING = 7

/** The place of the record. An archived place accepts forgotten records for some days. */
function requestedPlace(request: ApiRequest) {
  const { db, user, body } = request
  // A blank or zero place_id means that no place was chosen, which is allowed.
  if (!text(body.place_id) || number(body.place_id) === 0) return undefined
  const place =
    db.first('work_place', { user_id: user.id, id: number(body.place_id) }) ?? refuse('归属档案不存在')
  // A place archived on 2024-03-10 accepts records up to and including 2024-03-17. The time of
  // entry counts, not the time at which the request is handled.
  const until = place.archived_at && addDays(place.archived_at.slice(0, 10), DAYS_AFTER_ARCHIVING)
  if (until && request.enteredAt.slice(0, 10) > until)
    refuse(`「${place.name}」已归档超过 ${DAYS_AFTER_ARCHIVING} 天，不能再记工`)
  return place
}

/** The product as it was when the record was entered, even if it was deleted since. */
function productThen(request: ApiRequest, id: number) {
  const product = request.rowAtEntry('work_product', id)
  // Another user's product is treated as if it didn't exist.
  return product?.user_id === request.user.id ? product : undefined
}

/** The worker's own rates for the record's product and place. */
function agreedRates(request: ApiRequest): AgreedRates & { placeId: number | null } {
  const { db, user, body } = request
  const own = { user_id: user.id }
  const place = requestedPlace(request)
  const present = ownPayTerms(user)
  // If no rate was agreed at that time, the current one applies.
  const then = payTermsOf(db, { ...own, factory_id: null }, present)(text(body.work_date))
  const product = body.product_id
    ? (productThen(request, number(body.product_id)) ?? refuse('产品不存在或已删除'))
    : undefined
  return {
    product,
    placeId: place?.id ?? null,
    placeDailyFen: place && request.asEntered('work_place', place).default_daily_rate_cents,
    ownDailyFen: fenOf(then.daily_salary || present.daily_salary),
    ownHourlyFen: fenOf(then.hourly_rate || present.hourly_rate),
  }
}

/**
 * Keeps a time only if it is well formed and lies on the record's day, cut to the minute:
 * 2024-03-05T08:30:15 becomes 2024-03-05T08:30. Anything else becomes null without refusing the
 * record.
 */
function moment(value: unknown, day: string) {
  const time = text(value)
  return /^\d{4}-\d{2}-\d{2}T([01]\d|2[0-3]):[0-5]\d/.test(time) && time.startsWith(day)
    ? time.slice(0, 16)
    : null
}

/** A month is paid either by marked days or by a salary record, never by both. */
function needUnmarkedMonth({ db, user }: ApiRequest, mode: unknown, day: string) {
  // The day 2024-03-05 is looked up as month 2024-03. Only records paid by the month can clash.
  const agreed = { user_id: user.id, salary_month: day.slice(0, 7) }
  if (mode === 'monthly' && db.first('work_month', agreed))
    refuse('该月已有打卡月约定，请在「打卡月结」里结算，避免重复计薪')
}

/**
 * Everything that can refuse the entry runs before the insert, so a refused request stores no
 * record. The day is validated first because the rates and the monthly check depend on it.
 */
function createRecord(request: ApiRequest) {
  request.needOwnWork()
  const { db, user, body } = request
  const type = text(body.record_type) || 'normal'
  if (type !== 'normal' && type !== 'overtime' && type !== 'penalty') refuse('记录类型不正确')
  const day = workDay(body.work_date)
  const { placeId, ...rates } = agreedRates(request)
  // The checked type is set after the body's fields and so replaces whatever the body contained.
  // placeId was split off above because it isn't a rate.
  const priced = priceEntry({ ...body, record_type: type }, rates)
  needUnmarkedMonth(request, priced.settlement_mode, day)
  // The priced fields come first, so that owner, date and payment state below take precedence over
  // them.
  const record = db.insert('work_record', {
    ...priced,
    user_id: user.id,
    record_type: type,
    work_date: day,
    work_time: moment(body.work_time, day),
    shift: text(body.shift) || null,
    work_content: text(body.work_content) || null,
    place_id: placeId,
    temporary_location: placeId ? null : text(body.temporary_location) || null,
    paid_on_workday: flag(body.paid_on_workday) && type !== 'penalty' ? 1 : 0,
    paid_cents: 0,
    note: text(body.note, 'note') || null,
    deleted_at: null,
    idempotency_key: request.writeKey,
  })
  return show(request, record)
}

/** The corrected amount of a wage or penalty. Penalties become negative, with or without a minus sign. */
function correctedFen(typed: unknown, isPenalty: boolean) {
  // A penalty typed as 50 or -50 is 5000 here and is returned as -5000. For wages the sign is
  // kept, so a negative amount is refused below.
  const fen = isPenalty ? Math.abs(fenOf(typed)) : fenOf(typed)
  // NaN needs its own test, since both comparisons are false for it.
  if (Number.isNaN(number(typed)) || fen < 0 || fen > MAX_FEN) refuse('请填写有效金额')
  // Subtracting from 0 keeps a penalty of zero at 0, where a plain minus sign would give -0.
  return isPenalty ? 0 - fen : fen
}

/** The corrected pay. Piecework keeps its original price; for other records, the amount itself is changed. */
function corrected(record: WorkRecord, body: Fields): Partial<WorkRecordFields> {
  if (isPiece(record)) {
    // Fields missing in the body keep the record's values, so a changed quantity alone is enough
    // to recalculate the pay. The price comes from the record's snapshot, not from the product as
    // it is now.
    const entry = { ...record, ...body }
    return piecePay(record.unit_price_snapshot ?? 0, entry, record.settlement_mode === 'piece_weight')
  }
  const fields: Partial<WorkRecordFields> = {}
  const isPenalty = record.record_type === 'penalty'
  if (body.paid_on_workday != null && !isPenalty) fields.paid_on_workday = flag(body.paid_on_workday) ? 1 : 0
  if (body.amount != null) {
    fields.amount_cents = correctedFen(body.amount, isPenalty)
    // Marks the amount as typed in only if it really differs. Sending the same amount back keeps
    // the original input mode.
    if (fields.amount_cents !== record.amount_cents) fields.input_mode = 'direct'
  }
  return fields
}

/**
 * The refusals come before the write, so a rejected correction changes nothing. A record that has
 * received money can't be changed, because existing payments were allocated to its current amount.
 */
function updateRecord(request: ApiRequest) {
  const { db, body } = request
  const record = changeableRecord(request)
  const reason = text(body.edit_reason, 'title')
  if (reason.length < 2) refuse('请填写修改原因')
  if (record.record_type === 'leave') refuse('请假记录不能修改，请重新登记')
  if (record.paid_cents > 0) refuse('该记录已有收款，需先作废收款单才能修改。')
  const day = body.work_date ? workDay(body.work_date) : record.work_date
  // Checked only when the date moves, since the new day may lie in a month that is already paid by
  // marked days.
  if (day !== record.work_date) needUnmarkedMonth(request, record.settlement_mode, day)
  const edited: AllFields<WorkRecordEdit, keyof PayBasis | 'amount' | 'paid_on_workday'> = {
    work_date: day,
    note: body.note === undefined ? record.note : text(body.note, 'note') || null,
    edit_reason: reason,
  }
  // The time of day moves along with the date: 2024-03-05T08:30 moved to the next day becomes
  // 2024-03-06T08:30. Position 10 is where the time begins, including its T. A missing time stays
  // empty.
  const changed = db.change('work_record', record.id, {
    ...corrected(record, body),
    ...edited,
    work_time: record.work_time && day + record.work_time.slice(10),
  })
  return show(request, changed)
}

function deleteRecord(request: ApiRequest) {
  const record = changeableRecord(request)
  if (record.record_type === 'leave') refuse('请假记录不能删除，请在「打卡月结」里取消当天打卡')
  if (record.paid_cents > 0) refuse('该记录已有收款，需先作废收款单才能删除。')
  // The row stays in the database with its deletion date, from which the recovery period is
  // counted.
  request.db.change('work_record', record.id, { deleted_at: now() })
  return { id: record.id }
}

/** Days left to restore a deleted record: a week in total, or a month for members of a factory. */
const daysLeft = (record: WorkRecord, inFactory: boolean) => {
  // Deleted on 2024-03-01 by someone without a factory, a record has 2024-03-08 as its last day.
  // On 2024-03-06 there are 2 days left, and on 2024-03-08 itself 0, which already counts as
  // expired. Later days are also reported as 0, not as negative numbers.
  const lastDay = addDays(record.deleted_at!.slice(0, 10), inFactory ? 30 : 7)
  return Math.max(0, Math.round((Date.parse(lastDay) - Date.parse(today())) / 86_400_000))
}

/**
 * Lists the latest deletions first. Expired records remain in the list, but are marked as not
 * restorable.
 */
function deletedRecords({ db, user }: ApiRequest) {
  return db
    .find('work_record', { user_id: user.id })
    .filter((record) => record.deleted_at)
    .sort((a, b) => b.deleted_at!.localeCompare(a.deleted_at!))
    .map((record): DeletedWorkRecord => {
      // The present membership decides about the period, so joining or leaving a factory changes
      // the days left for records already deleted.
      const left = daysLeft(record, Boolean(user.factory_id))
      return {
        ...record,
        deleted_at: record.deleted_at!,
        receipt_id: record.id,
        record_id: record.id,
        restorable: left > 0,
        days_left: left,
      }
    })
}

function restoreRecord(request: ApiRequest) {
  // Uses ownRecord because changeableRecord refuses deleted records, the very ones that are needed
  // here.
  const record = ownRecord(request)
  const reason = text(request.body.restore_reason, 'title')
  if (!reason) refuse('请简单写一下恢复原因')
  if (!record.deleted_at) refuse('这条记录没有被删除')
  if (!daysLeft(record, Boolean(request.user.factory_id))) refuse('已超过恢复期限，无法恢复')
  // The month may have been switched to marked days since the deletion. Restoring a monthly salary
  // would then pay it twice.
  needUnmarkedMonth(request, record.settlement_mode, record.work_date)
  const restored = { deleted_at: null, restore_reason: reason }
  return show(request, request.db.change('work_record', record.id, restored))
}

/** Endpoints for listing, creating, correcting, deleting and restoring an independent worker's records. */
export function addRecordRoutes(api: Api) {
  api.get('/independent/records', ({ db, user, query }) => {
    const { month = '' } = query
    // The month is optional. Only one that is given must be valid.
    if (month && !isMonth(month)) refuse('月份不正确')
    const { list, total } = paged(recordsOf(db, user.id, month), query)
    // Pages are cut before the records are described, so that work is done only for the rows
    // returned.
    return { list: describeRecords(db, user.id, list), total }
  })
  api.get('/independent/records/deleted', deletedRecords)
  api.post('/independent/records', createRecord)
  api.put('/independent/records/:id', updateRecord)
  api.delete('/independent/records/:id', deleteRecord)
  api.post('/independent/records/:id/restore', restoreRecord)
}
