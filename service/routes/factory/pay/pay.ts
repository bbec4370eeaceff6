/*
 * Serves the payroll endpoints: previews and reports of wages, and the steps that take a month's
 * statements to payment. Statements are generated, may be reviewed, then get approved and finally
 * paid; payment is refused while one of them is still unsettled. Approving and locking both go
 * through `settleAll`, which fixes the figures and books wages that were not settled before, while
 * unlocking can take them out of the books again. Previews and reports change nothing. Money is
 * added up in fen and converted to yuan for the answer.
 */
import { WAGE_FIELDS } from '../../../../src/core/model/pay/agreedWage'
import type {
  ApprovedWages,
  FactoryBudget,
  FactoryBudgets,
  PaidMonth,
  SalaryDailyDetail,
  SalaryMonthReport,
  SalaryPreview,
  SalaryReportRow,
} from '../../../../src/core/model/pay/wages'
import { yuanText, fenText } from '../../../../src/core/format/money'
import type { Api, ApiRequest } from '../../../api'
import { monthAfter, now, today } from '../../../clock'
import { definedOnly, not, within } from '../../../conditions'
import type { Row, AllFields } from '../../../database'
import { fenOf, pick, sum, text, roundQuantity } from '../../../fields'
import { READS_WAGES } from '../../../permissions'
import { refuse } from '../../../refusal'
import { notAvailable } from '../../notAvailable'
import { sendMessage } from '../../messages'
import { bossesOf, memberOf, memberTerms } from '../base/members'
import {
  managedPeople,
  needSuperior,
  needManagedPerson,
  needVisibleWages,
  peopleWithVisibleWages,
} from '../base/managedPeople'
import { withSubgroups } from '../base/teams'
import { EARNED, quantitiesIn } from './monthPay'
import { bookWages, unbookWages } from './bookedWages'
import { ownMonth } from './ownPay'
import { paidForText } from './lines'
import { peopleToPay } from './payLines'
import { isSettled, sealOf, UNSETTLED } from './payMonths'
import { audit, groupBy, idsOf, isBoss, ownRow, ownPage, ownRows, yuanOf } from '../base/shared'
import {
  linesPaid,
  makeStatements,
  needMonth,
  rateSnapshot,
  reopen,
  type Salary,
  settle,
  statementView,
  teamOfWage,
  latePay,
  wagesOf,
} from './statements'

/**
 * Adds the budget rows to the database's known kinds, so that `ownRows(request, 'budget', ...)`
 * below type-checks. The declared fields leave out `id`.
 */
declare module '../../../database' {
  interface Kinds {
    budget: Omit<FactoryBudget, 'id'>
  }
}

/**
 * Starts from the people who may have pay in the month, which includes former members with pay
 * due, and keeps those whose wages the user may see.
 */
const peopleWithVisiblePay = (request: ApiRequest, month: string) => {
  const wages = peopleWithVisibleWages(request)
  return peopleToPay(request, month).filter(({ id }) => wages.has(id))
}

/** Expected wages of a month, for one person or for everyone whose wages the user may see. */
function preview(request: ApiRequest): SalaryPreview {
  // A missing, non-numeric or zero `user_id` becomes undefined, which means everyone.
  const userId = Number(request.query.user_id) || undefined
  // One person's wages need a check for that person; the sum over everyone needs the general
  // permission. Both come before any wages are calculated.
  if (userId) needVisibleWages(request, userId)
  else request.demand(READS_WAGES)
  const month = request.query.month ? needMonth(request.query.month) : today().slice(0, 7)
  const people = userId ? [memberOf(request, userId)] : peopleWithVisiblePay(request, month)
  const pays = people.map(wagesOf(request, month, userId))
  // Each figure is turned into fen before adding, so that fractions of a yuan cause no rounding
  // drift in the sum.
  const total = (figure: (pay: (typeof pays)[number]) => number) => sum(pays, (pay) => fenOf(figure(pay)))
  // Adds up the days of all the people, so `avg_daily` is pay per person and day. With 1000 yuan
  // for 3 days, 100000 / 3 rounds to 33333 fen, or 333.33 yuan. Without any days it is 0, which
  // avoids a division by zero.
  const days = sum(pays, ({ work_days }) => work_days)
  // Before deductions: early in a month, an advance would make the total negative.
  const amount = total((pay) => pay.total_amount)
  // `told_later` and the wage terms are spread in only for a single person, where `people[0]` is
  // sure to exist. The terms are those valid today, even if another month was asked for.
  return {
    total_amount: yuanOf(amount),
    total_estimate: yuanOf(amount),
    piece_income: yuanOf(total((pay) => pay.piece_amount)),
    daily_income: yuanOf(total((pay) => pay.base_amount)),
    other_income: yuanOf(total((pay) => pay.other_income)),
    borrow_deduct: yuanOf(total((pay) => pay.borrow_deduct)),
    work_days: days,
    avg_daily: days ? yuanOf(Math.round(amount / days)) : 0,
    reported_count: pays.filter(({ total_quantity }) => total_quantity > 0).length,
    ...(userId && { told_later: latePay(request, people[0]!, month) }),
    // Earned up to today.
    month_amount: yuanOf(amount - total((pay) => pay.salary_ahead)),
    // The person's terms in this factory, not those of his private records.
    ...(userId && pick({ ...memberTerms(request, people[0]!)(today()) }, 'salary_type', ...WAGE_FIELDS)),
  }
}

/** The month's statements that the user may manage. */
const statementsOf = (request: ApiRequest, month: string) =>
  ownRows(request, 'salary', { salary_month: month, ...managedPeople(request).rows() })

/** Progress of a month's payroll. It is paid when every statement is. */
function progressOf(
  statements: Row<Salary>[],
): AllFields<Pick<SalaryMonthReport, 'paid' | 'paid_at' | 'statement_summary'>> {
  // Counts the statements whose status is one of the given ones.
  const count = (...states: string[]) => statements.filter(({ status }) => states.includes(status)).length
  const named = {
    calculated: count('calculated'),
    reviewed: count('reviewed'),
    approved: count('approved'),
    partially_paid: count('partially_paid'),
    paid: count('paid'),
  }
  const open = count(...UNSETTLED)
  // A month without statements is not paid, hence the length check. `paid_at` comes from the last
  // row in list order that has one. `other` holds what the named states leave over: 7 statements
  // with 6 in named states give 1. With nothing unsettled, two approved statements and one paid
  // give `can_mark_paid` true but `paid` false.
  return {
    paid: statements.length > 0 && named.paid === statements.length,
    paid_at: statements.findLast(({ paid_at }) => paid_at)?.paid_at ?? null,
    statement_summary: {
      total: statements.length,
      ...named,
      other: statements.length - sum(Object.values(named), (each) => each),
      can_approve: open > 0,
      can_mark_paid: !open && named.approved + named.partially_paid > 0,
    },
  }
}

/** Whether wages were earned in a month for which nobody has generated statements. */
function lacksStatements(request: ApiRequest, month: string) {
  // Any statement in the factory counts here, also one of a person the user doesn't manage.
  // Returning early also saves calculating the wages.
  if (ownRows(request, 'salary', { salary_month: month }).length) return false
  const payOf = wagesOf(request, month)
  return peopleWithVisiblePay(request, month).some((person) => payOf(person).total_amount > 0)
}

/**
 * The earliest month before this one with unpaid statements, or else the previous month if it has none
 * although wages were earned.
 */
function unpaidBefore(request: ApiRequest, month: string) {
  const unpaid = ownRows(request, 'salary', { status: not('paid'), ...managedPeople(request).rows() })
  // Months are year-first text of fixed width, so comparing and sorting them as strings follows
  // the calendar.
  const months = unpaid.map(({ salary_month }) => salary_month).filter((each) => each < month)
  const previous = monthAfter(month, -1)
  // Unpaid statements of March and April, seen from May, give March. The wages of the previous
  // month are calculated only if no earlier unpaid statement was found.
  return months.sort()[0] ?? (lacksStatements(request, previous) ? previous : null)
}

/** The month's wages by person, for everyone or for one team and its subteams. */
function monthReport(request: ApiRequest): AllFields<SalaryMonthReport> {
  const month = needMonth(request.query.month)
  const groupId = Number(request.query.group_id) || undefined
  const groups = ownRows(request, 'group')
  // Stays undefined without a `group_id`, and then nobody is filtered out. With one, a person
  // without a team is looked up as 0 and so doesn't match a selected team.
  const selectedTeams = groupId && withSubgroups(groups, [groupId])
  // The lookups for pay, team and rate are created once for the month and then applied to each
  // person.
  const payOf = wagesOf(request, month)
  const teamOf = teamOfWage(request, month)
  const rateOf = rateSnapshot(request, month)
  const list = peopleWithVisiblePay(request, month)
    .filter((person) => !selectedTeams || selectedTeams.has(teamOf(person).id ?? 0))
    .flatMap((person): AllFields<SalaryReportRow>[] => {
      const pay = payOf(person)
      // Someone with no income but a deduction still gets a row. An empty array makes `flatMap`
      // drop the person.
      if (!pay.total_amount && !pay.total_quantity && !pay.deduct_amount) return []
      // `piece_amount` combines piecework and base pay: 1200.50 and 300 yuan become 120050 + 30000
      // fen, shown as 1500.50. Pay types other than `piece` are all reported as `fixed`.
      return [
        {
          user_id: person.id,
          name: person.nickname,
          phone: person.phone,
          group_name: teamOf(person).name,
          work_days: pay.work_days,
          salary_type: rateOf(person).salary_type === 'piece' ? 'piece' : 'fixed',
          total_quantity: pay.total_quantity,
          quantities: pay.quantities,
          piece_amount: yuanOf(fenOf(pay.piece_amount) + fenOf(pay.base_amount)),
          bonus: pay.other_income,
          deduction: pay.deduct_amount,
          actual: pay.net_amount,
          by_today: ownMonth(pay).net_amount,
        },
      ]
    })
  const total = (figure: (row: SalaryReportRow) => unknown) => yuanOf(sum(list, (row) => fenOf(figure(row))))
  // The summary adds up the listed rows, so it follows the team filter. The progress and
  // `unpaid_month` don't: they cover all statements of the people whom the user manages.
  return {
    list,
    summary: {
      total_workers: list.length,
      total_piece: total((row) => row.piece_amount),
      total_bonus: total((row) => row.bonus),
      total_deduction: total((row) => row.deduction),
      total_actual: total((row) => row.actual),
      total_by_today: total((row) => row.by_today),
    },
    ...progressOf(statementsOf(request, month)),
    unpaid_month: unpaidBefore(request, month),
  }
}

/** One person's wages by day. */
function dailyReport(request: ApiRequest): AllFields<SalaryDailyDetail> {
  // Without a usable `user_id`, users get their own wages.
  const userId = Number(request.query.user_id) || request.user.id
  needVisibleWages(request, userId)
  const month = needMonth(request.query.month)
  // Searches the people to pay instead of the members, so that a former member with pay due can
  // still be read.
  const person = peopleToPay(request, month).find(({ id }) => id === userId) ?? refuse('员工不存在', 404)
  const pay = wagesOf(request, month, userId)(person)
  // Deductions are left out of the days, so the daily amounts add up to earnings and not to the
  // net pay.
  const earned = linesPaid(request, person)(month).filter(({ kind }) => EARNED.includes(kind))
  // Days without an earning line get no entry. `beside` names each kind of pay other than
  // piecework once per day, however many lines it has.
  const daily = [...groupBy(earned, ({ day }) => day)]
    .map(([work_date, lines]): AllFields<SalaryDailyDetail['daily'][number]> => ({
      work_date,
      quantity: roundQuantity(sum(lines, ({ quantity = 0 }) => quantity)),
      quantities: quantitiesIn(lines),
      beside: [...new Set(lines.filter(({ kind }) => kind !== 'piece').map((line) => paidForText([line])))],
      salary: yuanOf(sum(lines, ({ fen }) => fen)),
    }))
    .sort((a, b) => a.work_date.localeCompare(b.work_date))
  return {
    user: { name: person.nickname },
    work_days: pay.work_days,
    total_amount: pay.total_amount,
    overpaid_items: pay.overpaid_items,
    daily,
  }
}

/**
 * The row has to be read first, because it tells whose statement it is; only then can the user's
 * right to manage that person be checked.
 */
function statement(request: ApiRequest, id: unknown) {
  const found = ownRow(request, 'salary', id, '工资单不存在')
  needManagedPerson(request, found.user_id)
  return found
}
/**
 * All ids are checked before the caller changes anything, so one refused id stops the whole
 * request.
 */
const selectedStatements = (request: ApiRequest) =>
  idsOf(request.body.ids).map((id) => statement(request, id))

/** Makes the figures of these statements final, and books the newly settled ones. */
function settleAll(request: ApiRequest, statements: Row<Salary>[], changes: Partial<Salary>) {
  // Must be determined before `settle` runs, since afterwards the rows no longer show which of
  // them were unsettled. Without it, locking a statement that is already settled would book its
  // wages a second time.
  const isNew = new Set(statements.filter((row) => !isSettled(row)).map(({ id }) => id))
  const settled = statements.map((row) => settle(request, row, changes))
  bookWages(
    request,
    'wages',
    settled.filter(({ id }) => isNew.has(id)),
  )
  return settled
}

/** Notifies the bosses if a manager has approved his own wages. */
function reportOwnApproval(request: ApiRequest, settled: Row<Salary>[]) {
  // Looks in the settled rows, so the message quotes the final net amount. Bosses approving their
  // own wages cause no message.
  const own = settled.find(({ user_id }) => user_id === request.user.id)
  if (!own || isBoss(request)) return
  const content = `${own.name}批准了自己${own.salary_month}的工资，实发 ${yuanText(own.net_amount)}。请核对；有不对的，改正后差额会算进他后面的工资。`
  sendMessage(request.db, bossesOf(request), { type: 'system', title: '有人批准了自己的工资', content })
}

function approve(request: ApiRequest): AllFields<ApprovedWages> {
  // Chosen before the missing statements are made, so those new ones are not approved by this
  // request.
  const statements = selectedStatements(request)
  if (!statements.length) refuse('请选择要批准的工资单')
  // People who have earned something since the statements were generated get theirs now, for a later
  // approval.
  for (const month of new Set(statements.map(({ salary_month }) => salary_month)))
    makeStatements(request, month)
  // Statements that are already settled are skipped, so approving twice neither changes nor books
  // them again.
  const open = statements.filter(({ status }) => UNSETTLED.includes(status))
  const settled = settleAll(request, open, { status: 'approved', is_confirmed: 1, approved_at: now() })
  reportOwnApproval(request, settled)
  if (open.length) audit(request, '工资', `批准${open[0]!.salary_month}工资单 ${open.length} 条`)
  // If nothing was open, the request still succeeds, with `already` true and a count of 0.
  return { approved: open.length > 0, already: !open.length, count: open.length }
}

function payMonth(request: ApiRequest): AllFields<PaidMonth> {
  const month = needMonth(request.body.month)
  const statements = statementsOf(request, month)
  if (!statements.length) refuse('该月还没有工资单')
  // One unsettled statement among those the user manages blocks payment of the whole month.
  if (statements.some(({ status }) => UNSETTLED.includes(status))) refuse('还有工资单未批准，不能发放')
  // Lets the request be repeated. If one of three statements of 5000 yuan is already paid, the
  // first call pays two and returns 10000. A second call finds none due, keeps the earlier
  // `paid_at`, writes no audit entry and returns the month's total, 15000.
  const due = statements.filter(({ status }) => status !== 'paid')
  const paid_at = due.length ? now() : progressOf(statements).paid_at
  const paid = due.map(({ id }) => request.db.change('salary', id, { status: 'paid', paid_at }))
  bookWages(request, 'wages_paid', paid)
  const amount = sum(due.length ? due : statements, ({ net_amount }) => fenOf(net_amount))
  if (due.length) audit(request, '工资', `发放${month}工资 ${fenText(amount)}`)
  return { paid: true, paid_at, paid_amount: yuanOf(amount) }
}

function addPayrollRoutes(api: Api) {
  api.get('/salary/report', monthReport)
  api.get('/salary/report/daily', dailyReport)
  api.post('/salary/report/approve', approve)
  api.put('/salary/report/pay', payMonth)
  api.post('/salary/report/review', (request) => {
    // Only freshly calculated statements move on. Approved or paid ones in the selection keep
    // their status and are not counted.
    const fresh = selectedStatements(request).filter(({ status }) => status === 'calculated')
    for (const { id } of fresh) request.db.change('salary', id, { status: 'reviewed' })
    return { count: fresh.length }
  })
  api.post('/factory/salaries/generate', (request) => {
    const month = needMonth(request.body.month)
    // The current month is allowed, only later ones are refused.
    if (month > today().slice(0, 7)) refuse('该月还没有开始')
    const { length: made } = makeStatements(request, month)
    if (made) audit(request, '工资', `生成${month}工资单 ${made} 条`)
    // Counts all statements of the month that the user manages, not just those made now.
    // Generating again with nothing to add thus returns the same count, without an audit entry.
    return { count: statementsOf(request, month).length }
  })
}

/**
 * Endpoints for calculating, approving and paying wages, for closing a month for one person (later entries are
 * paid with the next month), and for reading the factory's monthly budgets by category.
 */
export function addPayRoutes(api: Api) {
  addPayrollRoutes(api)
  api.get('/factory/salaries/preview', preview)
  api.post('/factory/salaries/:id/reverse', notAvailable('工资冲销'))
  api.put('/factory/salaries/:id', notAvailable('工资扣款调整'))
  // Builds the handler for either direction. Beyond managing the person, the user must pass the
  // superior check, and a paid statement can be neither locked nor unlocked.
  const lock = (locked: 0 | 1) => (request: ApiRequest) => {
    const row = statement(request, request.id)
    needSuperior(request, row.user_id, '工资')
    if (row.status === 'paid') refuse('工资已发放')
    audit(request, '工资', `${locked ? '锁定' : '解锁'}${row.name}${row.salary_month}工资单`)
    // Locking settles the statement like an approval does, including the booking, but sets
    // `locked` instead of the approval fields.
    if (locked) return settleAll(request, [row], { locked })[0]
    const next = reopen(request, row, { locked })
    // The wages leave the books only if the reopened statement no longer counts as settled;
    // otherwise the booking must stay.
    if (!isSettled(next)) unbookWages(request, next)
    return next
  }
  api.put('/factory/salaries/:id/lock', lock(1))
  api.put('/factory/salaries/:id/unlock', lock(0))
  api.get('/factory/salaries', (request) => {
    const { month = '', user_id } = request.query
    // Without a month, `salary_month` is undefined and `definedOnly` removes it, so that all
    // months are listed.
    const where = {
      salary_month: month ? within(month.slice(0, 7)) : undefined,
      ...peopleWithVisibleWages(request).rows(Number(user_id) || undefined),
    }
    // Approving a month requires all its statements, not only the first page.
    const defaultSize = month ? undefined : 20
    const { list, total } = ownPage(request, 'salary', definedOnly(where), {
      newest: 'salary_month',
      defaultSize,
    })
    return { list: list.map(statementView(request)), total }
  })

  api.get('/factory/person-seal', (request) => {
    const rows = ownRows(request, 'person_seal', managedPeople(request).rows()).filter(
      ({ month }) => !request.query.month || month === request.query.month,
    )
    return { list: rows, total: rows.length }
  })
  api.post('/factory/person-seal', (request) => {
    const month = needMonth(request.body.month)
    const { id: user_id, nickname } = memberOf(request, request.body.user_id)
    needManagedPerson(request, user_id)
    needSuperior(request, user_id, '工资')
    const reason = text(request.body.reason)
    audit(request, '工资', `封存${nickname}${month}工资：${reason}`)
    const seal = { factory_id: request.factoryId, user_id, user_name: nickname, month, reason }
    // A person has at most one seal per month through this route: sealing again returns the
    // existing one with its first reason, although the new request is audited too.
    return sealOf(request, user_id, month) ?? request.db.insert('person_seal', seal)
  })
  api.delete('/factory/person-seal', (request) => {
    const month = needMonth(request.body.month)
    needManagedPerson(request, Number(request.body.user_id))
    needSuperior(request, Number(request.body.user_id), '工资')
    // The seal is looked up before removal because the audit entry needs the name stored in it.
    const seal = sealOf(request, Number(request.body.user_id), month) ?? refuse('该员工这个月没有封存', 404)
    request.db.remove('person_seal', seal.id)
    audit(request, '工资', `解封${seal.user_name}${month}工资：${text(request.body.reason)}`)
    return { id: seal.id }
  })

  api.get('/factory/budgets', (request): Omit<FactoryBudgets, 'source'> => {
    // A missing or empty period means the current month; a full date is cut to its month.
    const period = (request.query.period || today()).slice(0, 7)
    return { period, list: ownRows(request, 'budget', { period }) }
  })
}
