import { yuanText } from '../../../../src/core/format/money'
import type { BookedIncome } from '../../../../src/core/model/pay/wages'
import type { Api, ApiRequest } from '../../../api'
import { fenOf, requestedMonth, text } from '../../../fields'
import { refuse } from '../../../refusal'
import { audit, groupBy, idsOf, needBoss, ownRows, positive, yuanOf } from '../base/shared'
import { memberAtEntry } from '../base/members'
import { personOf } from './payLines'
import { isMonthClosed } from './payMonths'
import { needMonth, updateWages } from './statements'

/** Adds the same extra income for each selected person, to be paid with a month's wages. */
function bookOtherIncome(request: ApiRequest) {
  needBoss(request)
  const { amount, year, month, description, user_ids } = request.body
  const salaryMonth = needMonth(`${text(year)}-${text(month).padStart(2, '0')}`)
  const people = idsOf(user_ids).map((id) => memberAtEntry(request, id))
  if (!people.length) refuse('请先选择要发放的员工')
  const yuan = yuanOf(fenOf(positive(amount, '请先填写每人金额')))
  const income = {
    month: salaryMonth,
    amount: yuan,
    description: text(description, 'title') || '其他收入',
    idempotency_key: request.writeKey,
  }
  for (const { id, nickname } of people) {
    if (isMonthClosed(request, id, salaryMonth)) refuse(`${nickname}这个月的工资已批准，请记到下个月`)
    request.db.insert('other_income', { factory_id: request.factoryId, user_id: id, ...income })
    updateWages(request, id, salaryMonth)
  }
  audit(request, '工资', `其他收入：${people.length} 人各 ${yuanText(yuan)}（${income.description}）`)
  return { count: people.length }
}

/**
 * Extra income of a month, one entry per booking with all its recipients. `is_open`: can still be withdrawn.
 */
function bookedIncome(request: ApiRequest) {
  needBoss(request)
  const month = requestedMonth(request.query)
  const rows = ownRows(request, 'other_income', { month })
  const entries = groupBy(rows, ({ created_at, amount, description, idempotency_key }) =>
    [created_at, amount, description, idempotency_key].join('\n'),
  )
  const list = [...entries.values()].reverse().map((entry): BookedIncome => ({
    ids: entry.map(({ id }) => id),
    names: entry.map(({ user_id }) => personOf(request, user_id).nickname),
    amount: entry[0]!.amount,
    description: entry[0]!.description,
    created_at: entry[0]!.created_at,
    is_open: entry.every(({ user_id }) => !isMonthClosed(request, user_id, month)),
    idempotency_key: entry[0]!.idempotency_key,
  }))
  return { list, total: list.length }
}

/** Deletes mistaken extra income, unless a recipient's month is closed. */
function withdrawIncome(request: ApiRequest) {
  needBoss(request)
  // A repeated request finds no rows.
  const rows = idsOf(request.body.ids).flatMap((id) => ownRows(request, 'other_income', { id }))
  for (const { id, user_id, month } of rows) {
    if (isMonthClosed(request, user_id, month)) refuse('这个月的工资已批准，不能再撤回')
    request.db.remove('other_income', id)
    updateWages(request, user_id, month)
  }
  const [first] = rows
  if (first)
    audit(
      request,
      '工资',
      `撤回其他收入：${rows.length} 人各 ${yuanText(first.amount)}（${first.description}）`,
    )
  return { count: rows.length }
}

/** Endpoints with which the boss books extra income for several people at once, or withdraws it. */
export function addOtherIncomeRoutes(api: Api) {
  api.post('/salary/other-income/batch', bookOtherIncome)
  api.get('/salary/other-income/booked', bookedIncome)
  api.post('/salary/other-income/withdraw', withdrawIncome)
}
