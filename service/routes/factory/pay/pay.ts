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
import type { Api, Ask } from '../../../api'
import { now, today } from '../../../clock'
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

declare module '../../../database' {
  interface Kinds {
    budget: Omit<FactoryBudget, 'id'>
  }
}

const peopleWithVisiblePay = (ask: Ask, month: string) => {
  const wages = peopleWithVisibleWages(ask)
  return peopleToPay(ask, month).filter(({ id }) => wages.has(id))
}

/** Expected wages of a month, for one person or for everyone whose wages the asker may see. */
function preview(ask: Ask): SalaryPreview {
  const userId = Number(ask.query.user_id) || undefined
  if (userId) needVisibleWages(ask, userId)
  else ask.demand(READS_WAGES)
  const month = ask.query.month ? needMonth(ask.query.month) : today().slice(0, 7)
  const people = userId ? [memberOf(ask, userId)] : peopleWithVisiblePay(ask, month)
  const pays = people.map(wagesOf(ask, month, userId))
  const total = (figure: (pay: (typeof pays)[number]) => number) => sum(pays, (pay) => fenOf(figure(pay)))
  const days = sum(pays, ({ work_days }) => work_days)
  // Before deductions: early in a month, an advance would make the total negative.
  const amount = total((pay) => pay.total_amount)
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
    ...(userId && { told_later: latePay(ask, people[0]!, month) }),
    // Earned up to today.
    month_amount: yuanOf(amount - total((pay) => pay.salary_ahead)),
    // The person's terms in this factory, not those of his private records.
    ...(userId && pick({ ...memberTerms(ask, people[0]!)(today()) }, 'salary_type', ...WAGE_FIELDS)),
  }
}

/** The month's statements that the asker may manage. */
const statementsOf = (ask: Ask, month: string) =>
  ownRows(ask, 'salary', { salary_month: month, ...managedPeople(ask).rows() })

/** Progress of a month's payroll. It is paid when every statement is. */
function progressOf(
  statements: Row<Salary>[],
): AllFields<Pick<SalaryMonthReport, 'paid' | 'paid_at' | 'statement_summary'>> {
  const count = (...states: string[]) => statements.filter(({ status }) => states.includes(status)).length
  const named = {
    calculated: count('calculated'),
    reviewed: count('reviewed'),
    approved: count('approved'),
    partially_paid: count('partially_paid'),
    paid: count('paid'),
  }
  const open = count(...UNSETTLED)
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

/** The earliest month before this one with unpaid statements. */
function unpaidBefore(ask: Ask, month: string) {
  const unpaid = ownRows(ask, 'salary', { status: not('paid'), ...managedPeople(ask).rows() })
  const months = unpaid.map(({ salary_month }) => salary_month).filter((each) => each < month)
  return months.sort()[0] ?? null
}

/** The month's wages by person, for everyone or for one team and its subteams. */
function monthReport(ask: Ask): AllFields<SalaryMonthReport> {
  const month = needMonth(ask.query.month)
  const groupId = Number(ask.query.group_id) || undefined
  const groups = ownRows(ask, 'group')
  const asked = groupId && withSubgroups(groups, [groupId])
  const payOf = wagesOf(ask, month)
  const teamOf = teamOfWage(ask, month)
  const rateOf = rateSnapshot(ask, month)
  const list = peopleWithVisiblePay(ask, month)
    .filter((person) => !asked || asked.has(teamOf(person).id ?? 0))
    .flatMap((person): AllFields<SalaryReportRow>[] => {
      const pay = payOf(person)
      if (!pay.total_amount && !pay.total_quantity && !pay.deduct_amount) return []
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
    ...progressOf(statementsOf(ask, month)),
    unpaid_month: unpaidBefore(ask, month),
  }
}

/** One person's wages by day. */
function dailyReport(ask: Ask): AllFields<SalaryDailyDetail> {
  const userId = Number(ask.query.user_id) || ask.user.id
  needVisibleWages(ask, userId)
  const month = needMonth(ask.query.month)
  const person = peopleToPay(ask, month).find(({ id }) => id === userId) ?? refuse('员工不存在', 404)
  const pay = wagesOf(ask, month, userId)(person)
  const earned = linesPaid(ask, person)(month).filter(({ kind }) => EARNED.includes(kind))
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

function statement(ask: Ask, id: unknown) {
  const found = ownRow(ask, 'salary', id, '工资单不存在')
  needManagedPerson(ask, found.user_id)
  return found
}
const selectedStatements = (ask: Ask) => idsOf(ask.body.ids).map((id) => statement(ask, id))

/** Makes the figures of these statements final, and books the newly settled ones. */
function settleAll(ask: Ask, statements: Row<Salary>[], changes: Partial<Salary>) {
  const isNew = new Set(statements.filter((row) => !isSettled(row)).map(({ id }) => id))
  const settled = statements.map((row) => settle(ask, row, changes))
  bookWages(
    ask,
    'wages',
    settled.filter(({ id }) => isNew.has(id)),
  )
  return settled
}

/** Notifies the bosses if a manager has approved his own wages. */
function reportOwnApproval(ask: Ask, settled: Row<Salary>[]) {
  const own = settled.find(({ user_id }) => user_id === ask.user.id)
  if (!own || isBoss(ask)) return
  const content = `${own.name}批准了自己${own.salary_month}的工资，实发 ${yuanText(own.net_amount)}。请核对；有不对的，改正后差额会算进他后面的工资。`
  sendMessage(ask.db, bossesOf(ask), { type: 'system', title: '有人批准了自己的工资', content })
}

function approve(ask: Ask): AllFields<ApprovedWages> {
  const statements = selectedStatements(ask)
  if (!statements.length) refuse('请选择要批准的工资单')
  // People who have earned something since the statements were generated get theirs now, for a later
  // approval.
  for (const month of new Set(statements.map(({ salary_month }) => salary_month))) makeStatements(ask, month)
  const open = statements.filter(({ status }) => UNSETTLED.includes(status))
  const settled = settleAll(ask, open, { status: 'approved', is_confirmed: 1, approved_at: now() })
  reportOwnApproval(ask, settled)
  if (open.length) audit(ask, '工资', `批准${open[0]!.salary_month}工资单 ${open.length} 条`)
  return { approved: open.length > 0, already: !open.length, count: open.length }
}

function payMonth(ask: Ask): AllFields<PaidMonth> {
  const month = needMonth(ask.body.month)
  const statements = statementsOf(ask, month)
  if (!statements.length) refuse('该月还没有工资单')
  if (statements.some(({ status }) => UNSETTLED.includes(status))) refuse('还有工资单未批准，不能发放')
  const due = statements.filter(({ status }) => status !== 'paid')
  const paid_at = due.length ? now() : progressOf(statements).paid_at
  const paid = due.map(({ id }) => ask.db.change('salary', id, { status: 'paid', paid_at }))
  bookWages(ask, 'wages_paid', paid)
  const amount = sum(due.length ? due : statements, ({ net_amount }) => fenOf(net_amount))
  if (due.length) audit(ask, '工资', `发放${month}工资 ${fenText(amount)}`)
  return { paid: true, paid_at, paid_amount: yuanOf(amount) }
}

function answerPayroll(api: Api) {
  api.get('/salary/report', monthReport)
  api.get('/salary/report/daily', dailyReport)
  api.post('/salary/report/approve', approve)
  api.put('/salary/report/pay', payMonth)
  api.post('/salary/report/review', (ask) => {
    const fresh = selectedStatements(ask).filter(({ status }) => status === 'calculated')
    for (const { id } of fresh) ask.db.change('salary', id, { status: 'reviewed' })
    return { count: fresh.length }
  })
  api.post('/factory/salaries/generate', (ask) => {
    const month = needMonth(ask.body.month)
    if (month > today().slice(0, 7)) refuse('该月还没有开始')
    const { length: made } = makeStatements(ask, month)
    if (made) audit(ask, '工资', `生成${month}工资单 ${made} 条`)
    return { count: statementsOf(ask, month).length }
  })
}

/** Endpoints for wage statements, for closing one person's month, and for budgets. */
export function answerPay(api: Api) {
  answerPayroll(api)
  api.get('/factory/salaries/preview', preview)
  api.post('/factory/salaries/:id/reverse', notAvailable('工资冲销'))
  api.put('/factory/salaries/:id', notAvailable('工资扣款调整'))
  const lock = (locked: 0 | 1) => (ask: Ask) => {
    const row = statement(ask, ask.id)
    needSuperior(ask, row.user_id, '工资')
    if (row.status === 'paid') refuse('工资已发放')
    audit(ask, '工资', `${locked ? '锁定' : '解锁'}${row.name}${row.salary_month}工资单`)
    if (locked) return settleAll(ask, [row], { locked })[0]
    const next = reopen(ask, row, { locked })
    if (!isSettled(next)) unbookWages(ask, next)
    return next
  }
  api.put('/factory/salaries/:id/lock', lock(1))
  api.put('/factory/salaries/:id/unlock', lock(0))
  api.get('/factory/salaries', (ask) => {
    const { month = '', user_id } = ask.query
    const where = {
      salary_month: month ? within(month.slice(0, 7)) : undefined,
      ...peopleWithVisibleWages(ask).rows(Number(user_id) || undefined),
    }
    // Approving a month requires all its statements, not only the first page.
    const usual = month ? undefined : 20
    const { list, total } = ownPage(ask, 'salary', definedOnly(where), { newest: 'salary_month', usual })
    return { list: list.map(statementView(ask)), total }
  })

  api.get('/factory/person-seal', (ask) => {
    const rows = ownRows(ask, 'person_seal', managedPeople(ask).rows()).filter(
      ({ month }) => !ask.query.month || month === ask.query.month,
    )
    return { list: rows, total: rows.length }
  })
  api.post('/factory/person-seal', (ask) => {
    const month = needMonth(ask.body.month)
    const { id: user_id, nickname } = memberOf(ask, ask.body.user_id)
    needManagedPerson(ask, user_id)
    needSuperior(ask, user_id, '工资')
    const reason = text(ask.body.reason)
    audit(ask, '工资', `封存${nickname}${month}工资：${reason}`)
    const seal = { factory_id: ask.factoryId, user_id, user_name: nickname, month, reason }
    return sealOf(ask, user_id, month) ?? ask.db.insert('person_seal', seal)
  })
  api.delete('/factory/person-seal', (ask) => {
    const month = needMonth(ask.body.month)
    needManagedPerson(ask, Number(ask.body.user_id))
    needSuperior(ask, Number(ask.body.user_id), '工资')
    const seal = sealOf(ask, Number(ask.body.user_id), month) ?? refuse('该员工这个月没有封存', 404)
    ask.db.remove('person_seal', seal.id)
    audit(ask, '工资', `解封${seal.user_name}${month}工资：${text(ask.body.reason)}`)
    return { id: seal.id }
  })

  api.get('/factory/budgets', (ask): Omit<FactoryBudgets, 'source'> => {
    const period = (ask.query.period || today()).slice(0, 7)
    return { period, list: ownRows(ask, 'budget', { period }) }
  })
}
