/*
 * Takes requests for wage advances, lists them with the amount still owed, and carries out the
 * decisions on them. A request is stored as pending; applyDecision then updates the wages that
 * repay it and books the document. The remaining debt is worked out on each read by advanceView,
 * from `deducted_fen` and the deductions found in the pay lines. The lists and the decision texts
 * go through that view.
 */
import type { Advance as AdvanceResponse, AdvanceStats } from '../../../../src/core/model/pay/advances'
import { monthText } from '../../../../src/core/format/dates'
import { yuanText } from '../../../../src/core/format/money'
import type { Api, ApiRequest } from '../../../api'
import { monthAfter, monthOf, monthsBetween, today } from '../../../clock'
import type { Row } from '../../../database'
import { fenOf, isMonth, sum, text, typedFen } from '../../../fields'
import { refuse } from '../../../refusal'
import { paged } from '../../../resource'
import type { Advance } from '../base/rows'
import { type Books, ownRows, yuanOf } from '../base/shared'
import { decisions } from '../base/steps'
import { bookDocument } from '../base/posting'
import { peopleWithVisibleWages } from '../base/managedPeople'
import { fenIn } from './lines'
import { payLines, personOf } from './payLines'
import { nextUnsettledMonth } from './payMonths'
import { updateWages } from './statements'

/**
 * Parses the month whose wages repay the advance: from the month of the request to December of the next year.
 */
function requestedDeductMonth({ body, enteredAt }: ApiRequest) {
  const earliest = monthOf(enteredAt)
  const month = text(body.deduct_month) || earliest
  // Months are compared as text, which works because YYYY-MM sorts by time. A request entered in
  // 2027-11 may name 2027-11 to 2028-12, and an empty month becomes 2027-11.
  const latest = `${Number(earliest.slice(0, 4)) + 1}-12`
  return isMonth(month) && month >= earliest && month <= latest ? month : refuse('请选择扣款月')
}

/**
 * `deduct_month` takes the type of the response, because the view can return null for it.
 */
type AdvanceShown = Omit<Row<Advance>, 'deduct_month'> & Pick<AdvanceResponse, 'left_amount' | 'deduct_month'>

/** Whether no wages are left that could repay any of the advance. */
const isOutOfReach = ({ amount, left_amount, deduct_month }: AdvanceShown) =>
  !deduct_month && left_amount === amount

/**
 * Returns a function that adds to an approved advance the amount still to be repaid and the month whose wages
 * repay it (`deduct_month`). The month is null, for pending advances too, if a former member has no wages
 * left that could repay it.
 */
export function advanceView(books: Books) {
  // Kept between calls, so that one view can serve a whole page of advances with the same pay
  // lines.
  let allPayLines: ReturnType<typeof payLines> | undefined

  function withRepayment(advance: Row<Advance>, linesOf: ReturnType<typeof payLines>): AdvanceShown {
    const { id, user_id, amount, deducted_fen = 0, deduct_month } = advance
    const owed = fenOf(amount) - deducted_fen
    const person = personOf(books, user_id)
    // Undefined for current members. For a former member the last exit row counts, as he may have
    // left more than once.
    const exit =
      person.factory_id === books.factoryId ? undefined : ownRows(books, 'exit', { user_id }).at(-1)
    // A former member's last wages are those of the month after his exit was recorded.
    const last = exit ? monthAfter(monthOf(exit.created_at)) : monthAfter(monthOf(today()), -1)
    // With an exit on 2027-11-20 and a deduct month of 2028-02, deductions are looked for from
    // 2027-11. dueFrom in deductions.ts follows the same rule, so both must change together.
    const first = exit && monthOf(exit.date) < deduct_month ? monthOf(exit.date) : deduct_month
    const deductedIn = (month: string) =>
      fenIn(linesOf(person, month).lines.filter(({ kind, source }) => kind === 'advance' && source === id))
    // Deductions count as negative lines, so adding them lowers the debt: 50000 fen with lines of
    // -20000 and -10000 leave 20000.
    const left = (first <= last ? monthsBetween(first, last) : []).reduce(
      (fen, month) => fen + deductedIn(month),
      owed,
    )
    // Takes the later of the two months, so an overdue advance moves on to the current month or
    // the next unsettled one.
    const next = nextUnsettledMonth(books, user_id, [deduct_month, monthOf(today())].sort()[1]!)
    return { ...advance, left_amount: yuanOf(left), deduct_month: !left ? deduct_month : exit ? null : next }
  }

  return (advance: Row<Advance>): AdvanceShown => {
    const { id, user_id, status } = advance
    if (status === 'approved') return withRepayment(advance, (allPayLines ??= payLines(books)))
    if (status !== 'pending' || personOf(books, user_id).factory_id === books.factoryId) return advance
    // A trial with this advance counted as approved. It gets pay lines of its own, because the
    // shared ones must not include a pending advance.
    const cannotBeRepaid = isOutOfReach(withRepayment(advance, payLines(books, user_id, id)))
    return cannotBeRepaid ? { ...advance, deduct_month: null } : advance
  }
}

function requestAdvance(request: ApiRequest) {
  const { db, user, body, factoryId } = request
  return db.insert('advance', {
    factory_id: factoryId,
    user_id: user.id,
    user_name: user.nickname,
    user_phone: user.phone,
    amount: yuanOf(typedFen(body.amount, '请输入有效金额')),
    note: text(body.note, 'note') || null,
    deduct_month: requestedDeductMonth(request),
    status: 'pending',
    reject_reason: null,
    idempotency_key: request.writeKey,
  })
}

/** Endpoints for wage advances. `payLines` deducts approved ones from the wages. */
export function addAdvanceRoutes(api: Api) {
  const path = '/factory/borrowing-requests'
  // The list and the statistics both start from these rows, so they cover the same people.
  const visibleAdvances = (request: ApiRequest) => {
    const people = peopleWithVisibleWages(request)
    return ownRows(request, 'advance')
      .filter(({ user_id }) => people.has(user_id))
      .reverse()
  }
  const shown = (request: ApiRequest, rows: Row<Advance>[]) => {
    const { list, total } = paged(rows, request.query, 20)
    // Paging comes first, so repayments are worked out just for the rows shown, while `total`
    // counts all of them.
    return { list: list.map(advanceView(request)), total }
  }
  api.get(path, (request) => {
    const { status = 'all' } = request.query
    const rows = visibleAdvances(request).filter((row) => status === 'all' || row.status === status)
    return shown(request, rows)
  })
  api.get(`${path}/my`, (request) =>
    shown(request, ownRows(request, 'advance', { user_id: request.user.id }).reverse()),
  )
  api.get(`${path}/stats`, (request): AdvanceStats => {
    const rows = visibleAdvances(request)
    const of = (status: string) => rows.filter((row) => row.status === status)
    return {
      pendingCount: of('pending').length,
      approvedCount: of('approved').length,
      rejectedCount: of('rejected').length,
      pendingAmount: yuanOf(sum(of('pending'), ({ amount }) => fenOf(amount))),
    }
  })
  api.post(path, requestAdvance)
  decisions(api, path, 'advance', {
    describe(advance, request) {
      const { status, deduct_month } = advanceView(request)(advance)
      const repayment = status === 'approved' && deduct_month ? `（${monthText(deduct_month)}工资扣还）` : ''
      return `借支 ${yuanText(advance.amount)}${repayment}`
    },
    applyDecision(advance, request) {
      const { user_id, user_name, deduct_month } = advance
      // Checked before the wages and the books are touched.
      if (isOutOfReach(advanceView(request)(advance)))
        refuse(`${user_name}已离职，没有工资可以扣还，不能再借支`)
      // The chosen month may have been settled while the request was waiting, so the search for an
      // unsettled month starts there.
      updateWages(request, user_id, nextUnsettledMonth(request, user_id, deduct_month))
      bookDocument(request, 'advance', advance)
    },
  })
}
