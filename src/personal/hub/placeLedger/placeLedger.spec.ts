/*
 * Checks how the ledger of a workplace is grouped and worded: payments by the month they paid for,
 * records by day, and the label of a single record. Amounts are whole fen, so 30,000 stands for
 * ¥300.00. The last case checks that an incomplete response is filled up.
 */
import { expect, it } from 'vitest'
import type { PlaceLedger, PlaceLedgerRecord } from '@/core/model/independentReports'
import {
  groupAllocationsByMonth,
  groupRecordsByDay,
  paidMonthText,
  recordAriaLabel,
  unpaidOf,
  wholeLedger,
} from './placeLedger'

/**
 * An unpaid day wage of 300 yuan. Overriding `paidCents` alone leaves `unpaidCents` at 30,000, so
 * set both where a case reads both.
 */
const record = (fields: Partial<PlaceLedgerRecord>): PlaceLedgerRecord => ({
  id: 1,
  workDate: '2027-03-05',
  recordType: 'normal',
  settlementMode: 'daily',
  amountCents: 30_000,
  paidCents: 0,
  unpaidCents: 30_000,
  settledView: 'unsettled',
  ...fields,
})

it('groups a payment by the months it paid for, records without a month first', () => {
  const payment = {
    id: 1,
    paymentDate: '2027-03-08',
    method: 'cash' as const,
    amountCents: 60_000,
    voided: false,
    allocations: [
      { workMonth: '2027-03', workDate: '2027-03-01', amountCents: 10_000 },
      { workMonth: '2026-12', workDate: '2026-12-30', amountCents: 20_000 },
      { workMonth: '', workDate: '', amountCents: 5_000 },
      { workMonth: '2027-03', workDate: '2027-03-02', amountCents: 25_000 },
    ],
  }
  // March adds up 10,000 + 25,000 fen to ¥350.00. The second argument is the current month: a
  // month of the same year is shown without its year, while December 2026 keeps it.
  expect(groupAllocationsByMonth(payment).map((month) => paidMonthText(month, '2027-03'))).toEqual([
    '未关联月份的记录 · 1 笔 · ¥50.00元',
    '抵 2026年12月工资 · 1 笔 · ¥200.00元',
    '抵 3月工资 · 2 笔 · ¥350.00元',
  ])
})

// On 5 March, 60,000 fen are due and 30,001 paid, which leaves 29,999 and a partly paid day. The
// days come newest first, a repeated place is listed once, and a blank place is left out. A day
// with no amount and no payment stays unsettled.
it('shows a day as settled only when all its wages are paid', () => {
  const days = groupRecordsByDay([
    record({ paidCents: 30_000, placeName: '北桥' }),
    record({ paidCents: 1, placeName: '北桥' }),
    record({ workDate: '2027-03-07', amountCents: 0 }),
    record({ workDate: '2027-03-06', paidCents: 30_000, placeName: '' }),
  ])
  expect(days.map(({ date, state, unpaidFen, places }) => [date, state, unpaidFen, places])).toEqual([
    ['2027-03-07', 'unsettled', 0, []],
    ['2027-03-06', 'settled', 0, []],
    ['2027-03-05', 'partial', 29_999, ['北桥']],
  ])
})

// Subtracting the penalty would lower the day's wages to 25,000 fen, and the 25,000 paid would
// make it look settled. It still counts as a record, and a day with only a penalty has nothing
// left to pay.
it('a penalty neither reduces the wages of its day nor counts as unpaid', () => {
  const penalty = { recordType: 'penalty', amountCents: -5_000 }
  const days = groupRecordsByDay([
    record({ paidCents: 25_000 }),
    record(penalty),
    record({ ...penalty, workDate: '2027-03-04' }),
  ])
  expect(days).toMatchObject([
    { count: 2, totalFen: 30_000, unpaidFen: 5_000, state: 'partial' },
    { totalFen: 0, unpaidFen: 0, state: 'settled' },
  ])
})

it('names the amounts and the settlement state of a record, for screen readers', () => {
  const paid = record({
    workTime: '17:30:00',
    paidOnWorkday: 1,
    paidCents: 30_000,
    unpaidCents: 0,
    dayCount: 1,
  })
  expect(recordAriaLabel(paid)).toBe(
    '3月5日，17:30，应得 ¥300.00元，已收 ¥300.00元，未收 ¥0.00元，折算 1 天，当天已结',
  )
  // The negative unpaid amount must not offset another record: 0 + 30,000 stays 30,000, not
  // 28,000.
  expect(unpaidOf([paid, record({}), record({ unpaidCents: -2_000 })])).toBe(30_000)
})

// Null is covered as well as absent keys, since a default in destructuring would replace only
// undefined.
it('fills missing parts of a response with empty lists and zeros', () => {
  const response = { groups: null, payments: { count: 0, list: null } } as unknown as Partial<PlaceLedger>
  expect(wholeLedger(response)).toMatchObject({
    groups: [],
    totals: { dayCount: '0.00' },
    payments: { list: [] },
  })
})
