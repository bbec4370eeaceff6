/*
 * Serves wage statements, a running estimate for piece workers, and the locks and seals that close
 * a month. A lock sits on an existing statement, whereas a seal is a row for a person and month
 * and needs no statement. Locks, seals and their removal are written to the audit log. Routes
 * wrapped in later hold a place for functions not offered here.
 */
import type { Api, Ask } from '../../api'
import { today } from '../../clock'
import type { Fields } from '../../database'
import { fenOf, isMonth, sum, text } from '../../fields'
import { refuse } from '../../refusal'
import { paged } from '../../resource'
import { memberOf } from './members'
import type { OutputRecord } from './output'
import { sealOf } from './payMonths'
import { audit, own, ownRows, readsWages, yuanOf } from './shared'
import { later } from '../later'

export interface Salary extends Fields {
  user_id: number
  salary_month: string
  status: string
  locked?: number
}

/** A worker sees his own statements, those who read wages see all. */
export const salaryVisible = (ask: Ask, { user_id }: { user_id: number }) =>
  user_id === ask.user.id || readsWages(ask)

/**
 * Returns the checked text, so callers can use the result directly as a month key.
 */
const needMonth = (value: unknown) => (isMonth(text(value)) ? text(value) : refuse('月份不正确'))

/** Wage statements, and the months that are closed for a person. */
export function answerPay(api: Api) {
  api.get('/factory/salaries/preview', (ask) => {
    // A missing or non-numeric id becomes undefined, which never equals the asker's own id;
    // without the right to read wages such a request is refused.
    const userId = Number(ask.query.user_id) || undefined
    if (userId !== ask.user.id && !readsWages(ask)) refuse('没有权限查看他人工资', 403)
    // later returns a handler, hence the second pair of parentheses here; the routes below pass
    // that handler on uncalled.
    if (!userId || memberOf(ask, userId).salary_type !== 'piece') return later('工资预估')()
    const month = ask.query.month ? needMonth(ask.query.month) : today().slice(0, 7)
    const records = ownRows<OutputRecord>(ask, 'output', { user_id: userId }).filter(({ work_date }) =>
      work_date.startsWith(month),
    )
    // Counts distinct days, so three records on two days make 2. The average divides by this and
    // not by the number of records: 100 yuan over 3 days gives 33.33. Without records it is 0,
    // which avoids dividing by zero.
    const days = new Set(records.map(({ work_date }) => work_date)).size
    const total = sum(records, ({ amount }) => fenOf(amount))
    return {
      total_amount: yuanOf(total),
      total_estimate: yuanOf(total),
      piece_income: yuanOf(total),
      daily_income: 0,
      other_income: 0,
      borrow_deduct: 0,
      work_days: days,
      avg_daily: days ? yuanOf(Math.round(total / days)) : 0,
      reported_count: records.length ? 1 : 0,
    }
  })
  api.post('/factory/salaries/generate', later('工资生成'))
  api.post('/factory/salaries/:id/reverse', later('工资冲销'))
  api.put('/factory/salaries/:id', later('工资扣款调整'))
  // One handler builder for both directions; each has its own right, so someone may be able to
  // lock without being able to unlock.
  const lock = (locked: number, right: string) => (ask: Ask) => {
    ask.demand(right)
    const statement = own<Salary>(ask, 'salary', ask.id, '工资单不存在')
    // Once paid, a statement can be neither locked nor unlocked.
    if (statement.status === 'paid') refuse('工资已发放')
    audit(ask, '工资', `${locked ? '锁定' : '解锁'}${String(statement.name)}${statement.salary_month}工资单`)
    return ask.db.change<Salary>('salary', statement.id, { locked })
  }
  api.put('/factory/salaries/:id/lock', lock(1, 'payroll.lock'))
  api.put('/factory/salaries/:id/unlock', lock(0, 'payroll.unlock'))
  api.get('/factory/salaries', (ask) => {
    const { month = '', user_id } = ask.query
    // An empty month is a prefix of every month and so lists them all. Rows are ordered by latest
    // month, then by highest id.
    const rows = ownRows<Salary>(ask, 'salary')
      .filter((row) => salaryVisible(ask, row) && row.salary_month.startsWith(month.slice(0, 7)))
      .filter((row) => !user_id || row.user_id === Number(user_id))
      .sort((a, b) => b.salary_month.localeCompare(a.salary_month) || b.id - a.id)
    return paged(rows, ask.query, 20)
  })

  api.get('/factory/person-seal', (ask) => {
    ask.demand('payroll.review')
    const rows = ownRows(ask, 'person_seal').filter(
      ({ month }) => !ask.query.month || month === ask.query.month,
    )
    return { list: rows, total: rows.length }
  })
  api.post('/factory/person-seal', (ask) => {
    ask.demand('payroll.lock')
    const month = needMonth(ask.body.month)
    const { id: user_id, nickname } = memberOf(ask, ask.body.user_id)
    const reason = text(ask.body.reason)
    audit(ask, '工资', `封存${nickname}${month}工资：${reason}`)
    const seal = { factory_id: ask.factoryId, user_id, user_name: nickname, month, reason }
    // Sealing a month twice returns the first seal with its original reason instead of adding a
    // second row, so one removal is enough to open the month again.
    return sealOf(ask, user_id, month) ?? ask.db.insert('person_seal', seal)
  })
  api.delete('/factory/person-seal', (ask) => {
    ask.demand('payroll.unlock')
    const month = needMonth(ask.body.month)
    // The seal is fetched before it is removed because the audit entry needs the name stored on
    // it.
    const seal = sealOf(ask, Number(ask.body.user_id), month) ?? refuse('该员工这个月没有封存', 404)
    ask.db.remove('person_seal', seal.id)
    audit(ask, '工资', `解封${String(seal.user_name)}${month}工资：${text(ask.body.reason)}`)
    return { id: seal.id }
  })

  api.get('/factory/budgets', (ask) => {
    ask.demand('finance.report.view')
    // Accepts a full date as well as a month, and falls back to the current month.
    const period = (ask.query.period || today()).slice(0, 7)
    return { period, list: ownRows(ask, 'budget', { period }) }
  })
}
