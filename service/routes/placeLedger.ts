/*
 * Reports a month's wages grouped by work place, together with the payments received in that month
 * and the debt accumulated up to its end. The summary loads the user's records once and derives
 * groups, totals and arrears from them in memory. The second handler lists the single records
 * behind one group, which the client names by the key it got from the summary. Both handlers share
 * the same filter and key function, so a list fits the group it was opened from. Amounts are in
 * fen throughout.
 */
import type { PlaceLedger, PlaceLedgerRecord } from '../../src/core/model/independentReports'
import type { Api, ApiRequest } from '../api'
import type { AllFields } from '../database'
import { requestedMonth, sum, text } from '../fields'
import {
  type WorkRecord,
  earnedFen,
  isPiece,
  paidFen,
  recordsOf,
  settledView,
  settledViewOf,
  unpaidFen,
} from '../workBook'

/** The ledger covers time-based work and overtime. Piecework and penalties are only mentioned separately. */
const inLedger = (record: WorkRecord) => earnedFen(record) > 0 && !isPiece(record)
/**
 * The key leaves the server and comes back as query.group_key, so its format must stay the same
 * for both handlers. Place 7 gives "place-7", and records without a place share "none".
 */
const groupKey = (record: WorkRecord) => (record.place_id ? `place-${record.place_id}` : 'none')
/**
 * Counts distinct dates, so two records on the same day are one day.
 */
const days = (records: WorkRecord[]) => new Set(records.map((record) => record.work_date)).size

/**
 * Filters by inLedger itself, so callers can pass mixed records, including piecework and
 * penalties.
 */
function figures(all: WorkRecord[]) {
  const records = all.filter(inLedger)
  const [earned, paid] = [sum(records, earnedFen), sum(records, paidFen)]
  // The loose comparison drops null and undefined but keeps a ratio of 0. Records without a ratio
  // add nothing to dayCount, and dayRatioRecordCount tells how many did count.
  const withRatio = records.filter((record) => record.day_work_ratio != null)
  return {
    recordCount: records.length,
    actualWorkDateCount: days(records),
    dayCount: sum(withRatio, (record) => record.day_work_ratio!).toFixed(2),
    dayRatioRecordCount: withRatio.length,
    earnedCents: earned,
    paidCents: paid,
    unpaidCents: earned - paid,
    unsettledDateCount: days(records.filter(unpaidFen)),
    settledView: settledView(earned, paid),
  }
}

const pieceFen = (records: WorkRecord[]) => sum(records.filter(isPiece), earnedFen)
/**
 * Penalties are stored as negative amounts. Here -5000 counts as 5000, while a positive wage is
 * cut to 0 and can't reduce the sum.
 */
const penaltyFen = (records: WorkRecord[]) => sum(records, (record) => Math.max(0, -record.amount_cents))

function ledger({ db, user, query }: ApiRequest): AllFields<PlaceLedger> {
  const month = requestedMonth(query)
  // Loads all months, not just the requested one, because the cumulative debt below also needs the
  // earlier ones.
  const everything = recordsOf(db, user.id)
  const records = everything.filter((record) => record.work_date.startsWith(month))
  const placeName = (id: number) => db.get('work_place', id)?.name ?? '已删除的归属'
  // Only records in the ledger open a group. A place with nothing but piecework in this month gets
  // none, but its amount is still part of the separate total at the end.
  const groups = [...new Set(records.filter(inLedger).map(groupKey))].map((key) => {
    // Takes the group's records of every type again, since the piecework and penalty sums need
    // those that inLedger leaves out.
    const ofGroup = records.filter((record) => groupKey(record) === key)
    const placeId = ofGroup[0]!.place_id
    return {
      key,
      placeId,
      name: placeId ? placeName(placeId) : '未填归属（临时工）',
      ...figures(ofGroup),
      otherPieceCents: pieceFen(ofGroup),
      otherPenaltyCents: penaltyFen(ofGroup),
    }
  })
  // Months in the form 2024-03 sort correctly as strings, so this keeps unpaid records up to and
  // including the requested month and leaves out later ones.
  const owed = everything.filter(
    (record) => inLedger(record) && record.work_date.slice(0, 7) <= month && unpaidFen(record),
  )
  const payments = db
    .find('work_payment', { user_id: user.id })
    .filter((payment) => payment.payment_date.startsWith(month))
    .reverse()
  // Voided payments stay visible in the list but count neither towards the amount nor the number.
  const valid = payments.filter((payment) => !payment.voided)
  return {
    groups: groups.sort((a, b) => b.earnedCents - a.earnedCents),
    totals: figures(records),
    cumulative: { unpaidCents: sum(owed, unpaidFen), unsettledDateCount: days(owed) },
    payments: {
      monthAmountCents: sum(valid, (payment) => payment.amount_cents),
      count: valid.length,
      list: payments.map((payment) => ({
        id: payment.id,
        paymentDate: payment.payment_date,
        method: payment.method,
        amountCents: payment.amount_cents,
        voided: payment.voided,
        allocations: payment.allocations.map(({ record_id: id, amount_cents: amountCents }) => {
          // If the record is gone, date and month become empty strings and the allocation is still
          // listed.
          const workDate = db.get('work_record', id)?.work_date ?? ''
          return { workMonth: workDate.slice(0, 7), workDate, amountCents }
        }),
      })),
    },
    other: { pieceCents: pieceFen(records), penaltyCents: penaltyFen(records) },
  }
}

/**
 * Lists the records of one group. Penalties are added here although the group's earned figures
 * exclude them. Without a group_key nothing matches, because groupKey always returns a string.
 */
function ledgerRecords({ db, user, query }: ApiRequest) {
  const status = text(query.status) || 'all'
  const records = recordsOf(db, user.id, requestedMonth(query))
    .filter((record) => inLedger(record) || record.record_type === 'penalty')
    .filter((record) => groupKey(record) === query.group_key)
    .map((record): AllFields<PlaceLedgerRecord> => ({
      id: record.id,
      workDate: record.work_date,
      workTime: record.work_time?.slice(11) ?? '',
      workContent: record.work_content,
      recordType: record.record_type,
      settlementMode: record.settlement_mode,
      rateCents: record.rate_cents ?? null,
      workHours: record.work_hours ?? null,
      dayCount: record.day_work_ratio ?? null,
      amountCents: record.amount_cents,
      paidCents: paidFen(record),
      unpaidCents: unpaidFen(record),
      paidOnWorkday: record.paid_on_workday,
      settledView: settledViewOf(record),
      placeId: record.place_id,
      placeName: record.place_id
        ? (db.get('work_place', record.place_id)?.name ?? '')
        : record.temporary_location,
    }))
  // The status is compared last because settledView is only worked out in the mapping above.
  return { records: records.filter((record) => status === 'all' || record.settledView === status) }
}

/** Endpoints for a month's wages by work place, paid and unpaid. Piecework is only a separate total. */
export function addPlaceLedgerRoutes(api: Api) {
  api.get('/independent/reports/by-place', ledger)
  api.get('/independent/reports/by-place/records', ledgerRecords)
}
