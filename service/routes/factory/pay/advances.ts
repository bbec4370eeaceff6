import type { AdvanceStats } from '../../../../src/core/model/pay/advances'
import { yuanText } from '../../../../src/core/format/money'
import type { Api, Ask } from '../../../api'
import { monthOf } from '../../../clock'
import { fenOf, isMonth, sum, text, typedFen } from '../../../fields'
import { refuse } from '../../../refusal'
import { paged } from '../../../resource'
import { ownRows, yuanOf } from '../base/shared'
import { decisions } from '../base/steps'
import { bookDocument } from '../base/posting'
import { wagesInSight } from '../base/inCharge'
import { nextPaying } from './payMonths'
import { noteWages } from './statements'

/** From which month's pay an advance is to be taken: from the one in which it was asked for to the end of the next year. */
function deductMonthAsked({ body, enteredAt }: Ask) {
  const earliest = monthOf(enteredAt)
  const month = text(body.deduct_month) || earliest
  const latest = `${Number(earliest.slice(0, 4)) + 1}-12`
  return isMonth(month) && month >= earliest && month <= latest ? month : refuse('请选择扣款月')
}

function askForAdvance(ask: Ask) {
  const { db, user, body, factoryId } = ask
  return db.insert('advance', {
    factory_id: factoryId,
    user_id: user.id,
    user_name: user.nickname,
    user_phone: user.phone,
    amount: yuanOf(typedFen(body.amount, '请输入有效金额')),
    note: text(body.note, 'note') || null,
    deduct_month: deductMonthAsked(ask),
    status: 'pending',
    reject_reason: null,
    idempotency_key: ask.writeKey,
  })
}

/** Wages lent before pay day. What was approved is taken off by the pay lines. */
export function answerAdvances(api: Api) {
  const path = '/factory/borrowing-requests'
  const inSight = (ask: Ask) => {
    const people = wagesInSight(ask)
    return ownRows(ask, 'advance')
      .filter(({ user_id }) => people.has(user_id))
      .reverse()
  }
  api.get(path, (ask) => {
    const { status = 'all' } = ask.query
    const rows = inSight(ask).filter((row) => status === 'all' || row.status === status)
    return paged(rows, ask.query, 20)
  })
  api.get(`${path}/my`, (ask) =>
    paged(ownRows(ask, 'advance', { user_id: ask.user.id }).reverse(), ask.query, 20),
  )
  api.get(`${path}/stats`, (ask): AdvanceStats => {
    const rows = inSight(ask)
    const of = (status: string) => rows.filter((row) => row.status === status)
    return {
      pendingCount: of('pending').length,
      approvedCount: of('approved').length,
      rejectedCount: of('rejected').length,
      pendingAmount: yuanOf(sum(of('pending'), ({ amount }) => fenOf(amount))),
    }
  })
  api.post(path, askForAdvance)
  decisions(api, path, 'advance', {
    asked: ({ amount }) => `借支 ${yuanText(amount)}`,
    decided(advance, ask) {
      const { user_id, deduct_month } = advance
      noteWages(ask, user_id, nextPaying(ask, user_id, deduct_month))
      bookDocument(ask, 'advance', advance)
    },
  })
}
