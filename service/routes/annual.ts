/*
 * Builds a worker's report for one year and serves it as data or as a workbook. annualReport loads
 * the year's work records and earnings once, then hands each section to computeParts as a
 * function, so that a failing section doesn't take the others with it. The workbook is made from
 * the finished report rather than from the database, so both show the same figures. Wages are
 * added up in fen and divided by 100 for output.
 */
import type { AnnualIncome, AnnualReport } from '../../src/core/model/independentReports'
import type { Api, ApiRequest } from '../api'
import { ledgerEntriesOf, figuresOf, wagesOf } from './book'
import { monthsOfYear, today } from '../clock'
import type { AllFields } from '../database'
import { daysWorked, type Earning, earningsOf, total } from '../earnings'
import { sum, roundQuantity } from '../fields'
import { earnedFen, recordsOf, type WorkPlaceFields, type WorkRecord } from '../workBook'
import { computeParts, requestedYear, yearSheet, yearWorkbook } from '../yearReport'
import { owedFen } from './payments'

/** Growth in percent over the previous year. The current year is compared up to the same day. */
function growth(request: ApiRequest, year: string, income: number) {
  const before = String(Number(year) - 1)
  // For the current year, the cut-off is the same month and day a year earlier: on 2024-05-10 it
  // is 2023-05-10. On 29 February it becomes 2023-02-29, which doesn't exist but still works,
  // because dates are compared as strings.
  const until = year === today().slice(0, 4) ? before + today().slice(4) : `${before}-12-31`
  const items = ledgerEntriesOf(request.db, request.user, before).filter(({ date }) => date <= until)
  const former = figuresOf(items).total
  // Multiplying by 1000 and dividing by 10 keeps one decimal: 1125 after 1000 gives 0.125, then
  // 125, then 12.5. If the earlier period had no income, there is no base and the result is null.
  return { delta_pct: former ? Math.round(((income - former) / former) * 1000) / 10 : null }
}

function income(request: ApiRequest, year: string, earnings: Earning[]) {
  const items = ledgerEntriesOf(request.db, request.user, year)
  const { total: all, side, expense, balance, work } = figuresOf(items)
  const pay = (counts: (earning: Earning) => boolean) => total(earnings.filter(counts)) / 100
  // Piecework is excluded because it has its own figure and would count twice if its record had
  // this mode. Earnings without a record count under none of the modes.
  const byTime = (mode: string) =>
    pay(({ kind, record }) => kind !== 'piece' && record?.settlement_mode === mode)
  const engines = {
    piece: pay(({ kind }) => kind === 'piece'),
    daily: byTime('daily'),
    hourly: byTime('hourly'),
    monthly: byTime('monthly'),
    attendance: work.attendance,
  }
  // figuresOf includes factory wages in work.record, so they are subtracted for work_record and
  // shown as salary_paid. Whatever no engine covers, such as bonuses and factory wages, ends up in
  // unallocated: a work total of 10000 with 6000 in engines leaves 4000.
  return {
    total: all,
    work_total: work.total,
    work_record: roundQuantity(work.record - work.factory),
    attendance_wage: work.attendance,
    salary_paid: work.factory,
    side_income: side,
    expense,
    net: balance,
    by_engine: engines,
    unallocated: roundQuantity(work.total - sum(Object.values(engines), (amount) => amount)),
    by_engine_note: earnings.some(({ kind }) => kind === 'overtime') ? '加班费算在日工里。' : '',
    by_month: monthsOfYear(year).map((month) => ({
      month,
      amount: figuresOf(items.filter(({ date }) => date.startsWith(month))).total,
    })),
  } satisfies AllFields<AnnualIncome>
}

function settlement(request: ApiRequest, earnings: Earning[]) {
  const unpaid = owedFen(request, earnings)
  return { paid: (total(earnings) - unpaid) / 100, unpaid: unpaid / 100 }
}

/** Wages earned at places of one kind, highest first. */
function byPlace({ db, user }: ApiRequest, records: WorkRecord[], kind: WorkPlaceFields['kind']) {
  const places = db.find('work_place', { user_id: user.id, kind })
  const rows = places.map(({ id, name }) => {
    const ofPlace = records.filter(({ place_id }) => place_id === id)
    return { name, amount: sum(ofPlace, earnedFen) / 100 }
  })
  return rows.filter(({ amount }) => amount).sort((a, b) => b.amount - a.amount)
}

/** The worker's year in sections. If one can't be computed, it is reported as failed. */
function annualReport(request: ApiRequest) {
  const { db, user } = request
  const year = requestedYear(request.query)
  // Loaded outside computeParts, so a failure here fails the whole report instead of one section.
  const [records, earnings] = [recordsOf(db, user.id, year), earningsOf(db, user, year)]
  const { parts, degraded } = computeParts({
    income: () => income(request, year, earnings),
    // wagesOf also returns the days in a factory, with 0 fen for attendance, so daysWorked sees
    // them too. The hours come from work records alone.
    work: () => ({
      days: daysWorked(wagesOf(db, user, year)),
      hours: roundQuantity(sum(records, (record) => record.work_hours ?? 0)),
    }),
    settlement: () => settlement(request, earnings),
    by_employer: () => byPlace(request, records, 'factory'),
    by_project: () => byPlace(request, records, 'project'),
  })
  // A failed section has no total. Testing for undefined keeps it apart from an income of 0, which
  // still gets a growth figure: 0 after 1000 is -100.
  const earned = 'total' in parts.income ? parts.income.total : undefined
  return {
    year: Number(year),
    ...parts,
    yoy: earned === undefined ? null : growth(request, year, earned),
    meta: { degraded },
  } satisfies AllFields<AnnualReport, 'quantity'> & { year: number }
}

/** The annual report as a workbook. Sections that failed are left out and named. */
function annualWorkbook(request: ApiRequest) {
  const { year, income: money, work, settlement, by_employer, by_project, meta } = annualReport(request)
  // Object.values turns a row into cells in property order, so the properties that byPlace returns
  // must match the two headings. A failed section isn't an array and gives false instead of a
  // sheet.
  const places = (name: string, rows: typeof by_project) =>
    Array.isArray(rows) && yearSheet(name, ['名称', '金额(元)'], rows.map(Object.values))
  return yearWorkbook(String(year), {
    of: `记账人：${request.user.nickname}`,
    degraded: meta.degraded,
    sheets: [
      'total' in money &&
        yearSheet(
          '收入',
          ['项目', '金额(元)'],
          [
            ['总收入', money.total],
            ['工作收入', money.work_total],
            ['其中报工', money.work_record],
            ['其中打卡', money.attendance_wage],
            ['其中工厂发薪', money.salary_paid],
            [
              '其中奖金',
              roundQuantity(money.work_total - money.work_record - money.attendance_wage - money.salary_paid),
            ],
            ['兼职收入', money.side_income],
            ['支出', money.expense],
            ['年度结余', money.net],
          ],
        ),
      'total' in money && yearSheet('按月收入', ['月份', '金额(元)'], money.by_month.map(Object.values)),
      'days' in work && yearSheet('出工', ['出工天数', '总工时(小时)'], [[work.days, work.hours]]),
      'paid' in settlement &&
        yearSheet('结算', ['已收(元)', '未收(元)'], [[settlement.paid, settlement.unpaid]]),
      places('按雇主', by_employer),
      places('按项目', by_project),
    ],
  })
}

/** The annual report on the user's own income and work, also as a workbook. */
export function addAnnualRoutes(api: Api) {
  api.get('/independent/annual', annualReport)
  api.get('/independent/annual/export', annualWorkbook)
}
