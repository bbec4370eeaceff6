/*
 * Collects the figures of the factory's start page for one request. The output of the last 14 days
 * is read once, limited to the people the user may see, and grouped by day, so that today,
 * yesterday and the trend rest on the same records. Members, attendance and wages are read
 * separately and matched to those people by user ID. Some figures depend on the user's role:
 * pending advances are 0 unless he is the boss, and overdue amounts are undefined if his right
 * covers some teams only.
 */
import type { DashboardSummary } from '../../../../src/core/model/office/factory'
import { isWorkDay } from '../../../../src/core/model/people/attendance'
import { isShopFloor } from '../../../../src/core/model/work/shopFloor'
import type { Account } from '../../../accounts'
import type { Api, ApiRequest } from '../../../api'
import { not, since } from '../../../conditions'
import type { AllFields } from '../../../database'
import { addDays, today } from '../../../clock'
import { sum, roundQuantity } from '../../../fields'
import { dayWages } from '../pay/payLines'
import { leaveToDecide } from '../people/leave'
import { rulesOf } from '../base/attendanceRules'
import { visiblePeople, teamsWithin } from '../base/managedPeople'
import { membersOf, memberTerms } from '../base/members'
import { reportsToHandle } from '../people/workReports'
import { unpaidOutputFilter } from '../pay/reprice'
import { withoutTeamDuplicates, type OutputRecord, quantitiesOf, mostFrequentUnit } from '../base/output'
import { configOf } from '../base/config'
import { groupBy, isBoss, ownRows, yuanOf } from '../base/shared'
import { lowStock } from '../stock/inventory'
import { openAmountsOf } from '../trade/accountPeriods'

const DAYS_SHOWN = 14
const REPORTS_RIGHT = 'factory.reports.view'

const totalQuantity = (records: OutputRecord[]) => roundQuantity(sum(records, ({ quantity }) => quantity))

/** Figures for the factory's start page: today's work and everything that needs a decision. */
function dashboard(request: ApiRequest): AllFields<DashboardSummary> {
  const day = today()
  // Index 0 gives the day 13 days ago and index 13 gives today, so the days are in ascending
  // order. The first one is also the lower bound for reading output below.
  const days = Array.from({ length: DAYS_SHOWN }, (_, index) => addDays(day, index + 1 - DAYS_SHOWN))
  const people = visiblePeople(request, REPORTS_RIGHT)
  const recent = ownRows(request, 'output', { work_date: since(days[0]!), ...people.rows() })
  const byDay = groupBy(recent, ({ work_date }) => work_date)
  // A day without output gives an empty list, so the trend still has a point for it, with quantity
  // 0.
  const on = (date: string) => byDay.get(date) ?? []
  // The day's wages aren't limited to visible people when they are requested, so the others count
  // as 0 here. The sum is made in fen and converted to yuan once at the end.
  const wagesOn = (date: string) =>
    yuanOf(sum(dayWages(request, date), ([userId, fen]) => (people.has(userId) ? fen : 0)))

  const members = membersOf(request).filter(({ id }) => people.has(id))
  // Missing reports and missing punches are counted among shop-floor roles only, whereas
  // total_staff counts all visible members.
  const workers = members.filter(({ factory_role }) => isShopFloor(factory_role))
  const reported = new Set(on(day).map(({ user_id }) => user_id))
  // This needs no limit to visible people, because it is only asked about members who have passed
  // that filter.
  const punched = new Set(
    ownRows(request, 'attendance', { punch_date: day, status: not('absent') }).map(({ user_id }) => user_id),
  )
  const hasToPunchIn =
    configOf(request).values.attendance_enabled === '1' && isWorkDay(rulesOf(request).work_days, day)
  /**
   * Whether no report is expected today: the person is paid by time and has punched in, or has a monthly
   * salary and nobody has to punch in.
   */
  function needsNoReport(member: Account) {
    // The terms of today count. Piece workers stay in the unrecorded count until they report, even
    // if they have punched in.
    const { salary_type } = memberTerms(request, member)(day)
    if (salary_type === 'piece') return false
    return punched.has(member.id) || (salary_type === 'monthly' && !hasToPunchIn)
  }

  /**
   * Undefined if the user has the right to reports for some teams only, because customers and suppliers
   * belong to the whole factory.
   */
  const overdue = (direction: 'receivable' | 'payable') =>
    teamsWithin(request, REPORTS_RIGHT) ? undefined : yuanOf(openAmountsOf(request, direction).overdue)

  const { quantity, unit, quantities } = quantitiesOf(on(day))
  // Yesterday's quantity is returned only if its unit is the same as today's. Otherwise it is
  // null, since the two numbers couldn't be compared.
  const before = quantitiesOf(on(addDays(day, -1)))
  const usual = mostFrequentUnit(recent)
  return {
    factory_name: request.db.get('factory', request.factoryId)?.name,
    today_workers: members.filter(({ id }) => reported.has(id)).length,
    total_staff: members.length,
    unrecorded_count: workers.filter((member) => !reported.has(member.id) && !needsNoReport(member)).length,
    today_quantity: quantity,
    today_unit: unit,
    today_quantities: quantities,
    today_value: wagesOn(day),
    yesterday_quantity: before.unit === unit ? before.quantity : null,
    yesterday_value: wagesOn(addDays(day, -1)),
    trend14: days.map((date) => {
      // Quantities in different units can't be added, so the trend keeps to the most frequent unit
      // of the whole period. Without any output, that unit is undefined and all totals are 0.
      const goods = withoutTeamDuplicates(on(date)).filter((record) => record.unit === usual)
      const total = totalQuantity(goods)
      const g = totalQuantity(goods.filter(({ quality }) => quality === 'good'))
      // The rest of the total, whatever its quality is called: with a total of 10 and 7 good ones,
      // s is 3. Rounding again removes the fraction that a subtraction of decimals can leave.
      return { date, quantity: total, g, s: roundQuantity(total - g) }
    }),
    trend14_unit: usual ?? null,
    unchecked_attendance_count: hasToPunchIn ? workers.filter(({ id }) => !punched.has(id)).length : 0,
    // Counts people, since one person may have several unpaid months.
    unpaid_salary_count: new Set(
      ownRows(request, 'salary', { status: not('paid'), ...people.rows() }).map(({ user_id }) => user_id),
    ).size,
    unpriced_work_count: recent.filter(unpaidOutputFilter(request)).length,
    pending_advance_count: isBoss(request) ? ownRows(request, 'advance', { status: 'pending' }).length : 0,
    pending_leave_count: leaveToDecide(request).length,
    pending_report_count: reportsToHandle(request).length,
    low_stock_items: lowStock(request),
    overdue_receivable: overdue('receivable'),
    overdue_payable: overdue('payable'),
    meta: { state: 'ready', domains: {} },
  }
}

/** Endpoint for the factory's start page. */
export function addDashboardRoutes(api: Api) {
  api.get('/factory/dashboard', dashboard)
}
