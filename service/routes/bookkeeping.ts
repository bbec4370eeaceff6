/*
 * Serves a person's ledger: entries typed by hand, monthly lists, balance, statistics, a trend,
 * and notes on paid wages and loans. Nearly all figures start from ledgerEntriesOf, which merges
 * typed entries with wages, and are added up by figuresOf, so the pages agree with each other.
 * Amounts are added in fen and leave as yuan. Loans take a separate path: they have their own
 * rows, and their open amounts are worked out anew for each request.
 */
import type {
  BookkeepingBalance,
  BookkeepingMonth,
  BookkeepingStats,
  BorrowingEntry,
  NewBorrowing,
  WagePaidStatus,
} from '../../src/core/model/bookkeeping'
import { groupBy } from '../../src/core/groupBy'
import type { Api, ApiRequest } from '../api'
import { ledgerEntriesOf, type EntryType, figuresOf } from './book'
import { lastMonths, today } from '../clock'
import type { StoredForm, Row, AllFields } from '../database'
import { earningsOf, total } from '../earnings'
import {
  requestedDay,
  fenOf,
  requestedMonth,
  number,
  sum,
  text,
  roundQuantity,
  typedFen,
  workDay,
} from '../fields'
import { refuse } from '../refusal'
import { type StoredFields, paged, resource } from '../resource'
import { addCategoryRoutes, requestedCategory } from './bookCategories'
import { periodStatistics } from './factory/books/cashStatistics'

declare module '../database' {
  interface Kinds {
    borrowing: Borrowing
  }
}

/** Money lent or borrowed. */
type Borrowing = StoredForm<NewBorrowing> & {
  user_id: number
  /** Lets the device recognise an entry whose response was lost. */
  idempotency_key?: string
}

/**
 * Returns the handler for one type. The type comes from the route and not from the body, and
 * requestedCategory refuses a category of the other type.
 */
const addEntry = (type: EntryType) => (request: ApiRequest) => {
  const { db, user, body } = request
  const category = requestedCategory(request, type, body.category_id)
  // Name, emoji and color are copied from the category, so the entry can be shown without looking
  // it up. The reply has yuan in place of fen: 1250 fen are returned as an amount of 12.5.
  const { fen, ...entry } = db.insert('book_entry', {
    user_id: user.id,
    type,
    fen: typedFen(body.amount, '请输入有效金额'),
    category_id: category.id,
    category_name: category.name,
    category_emoji: category.icon,
    category_color: category.color,
    date: workDay(body.record_date ?? today()),
    record_time: text(body.record_time),
    note: text(body.note, 'title'),
    journey_id: number(body.journey_id) || null,
    idempotency_key: request.writeKey,
  })
  return { ...entry, amount: fen / 100 }
}

/** Some fields are optional, because not every entry has them. */
type ShownMonth = AllFields<
  BookkeepingMonth,
  'category_id' | 'category_color' | 'work_record_id' | 'idempotency_key'
>

/** A month's ledger by day. The scope "personal" leaves out wages. */
function monthOfBook({ db, user, query }: ApiRequest): ShownMonth {
  // Attendance wages are left out of the list and therefore also of the month's income here,
  // whereas figuresOf counts them. The two figures can differ by exactly these wages.
  const items = ledgerEntriesOf(db, user, requestedMonth(query)).filter(({ source }) =>
    query.scope === 'personal' ? source === 'manual' : source !== 'attendance',
  )
  const yuanOf = (rows: typeof items, type: EntryType) =>
    sum(rows, (item) => (item.type === type ? item.fen : 0)) / 100
  // The entries are sorted latest first and a Set keeps the order of insertion, so the days come
  // out latest first too. Factory wages are shown with the source "work_auto".
  const days = [...new Set(items.map(({ date }) => date))].map((date) => {
    const ofDay = items.filter((item) => item.date === date)
    return {
      date,
      day_income: yuanOf(ofDay, 'income'),
      day_expense: yuanOf(ofDay, 'expense'),
      items: ofDay.map(({ fen, source, ...item }) => ({
        ...item,
        source: source === 'factory' ? 'work_auto' : source,
        record_date: date,
        category_icon: item.category_emoji,
        amount: fen / 100,
      })),
    }
  })
  return { month_income: yuanOf(items, 'income'), month_expense: yuanOf(items, 'expense'), days }
}

function balance({ db, user }: ApiRequest): AllFields<BookkeepingBalance> {
  // No period is passed, so the balance covers the whole ledger. A starting balance of 100000
  // cents and a ledger balance of 250.5 yuan give 1250.5.
  const figures = figuresOf(ledgerEntriesOf(db, user))
  const initial = user.initial_balance_cents / 100
  return {
    current_balance: roundQuantity(initial + figures.balance),
    initial_balance: initial,
    attendance_wage: figures.work.attendance,
  }
}

/** Expenses by category, largest first. */
function spending(items: ReturnType<typeof ledgerEntriesOf>) {
  const spent = items.filter(({ type }) => type === 'expense')
  // Grouped by name, because wages and fines from a factory have no category id. The emoji is that
  // of the first entry in the group, which is the latest one.
  const names = [...new Set(spent.map(({ category_name }) => category_name))]
  const slices = names.map((name) => {
    const ofCategory = spent.filter(({ category_name }) => category_name === name)
    return { emoji: ofCategory[0]!.category_emoji, name, total: sum(ofCategory, ({ fen }) => fen) / 100 }
  })
  return slices.sort((a, b) => b.total - a.total)
}

function monthStatistics(request: ApiRequest) {
  // A request with a period is answered by periodStatistics alone; the rest of this function
  // handles a single month.
  if (request.query.period) return periodStatistics(request)
  const items = ledgerEntriesOf(request.db, request.user, requestedMonth(request.query))
  const breakdown = figuresOf(items)
  // Only current_balance covers all time; the other figures are those of the requested month.
  const statistics: AllFields<BookkeepingStats> = {
    pie_data: spending(items),
    current_balance: balance(request).current_balance,
    month_attendance_wage: breakdown.work.attendance,
    breakdown,
  }
  return statistics
}

/** Income and expenses of the last six months, oldest first. */
function trend({ db, user }: ApiRequest) {
  // The ledger is read once and then filtered for each month. A month without entries still
  // appears, with zeros.
  const items = ledgerEntriesOf(db, user)
  return lastMonths(6).map((month) => {
    const { total, expense } = figuresOf(items.filter(({ date }) => date.startsWith(month)))
    return { month, income: total, expense }
  })
}

/**
 * The worker's own note that a month's wages were paid. It doesn't change the income, but attendance wages of
 * that month no longer count as unpaid.
 */
function addWagePaidRoutes(api: Api) {
  const markOf = ({ db, user }: ApiRequest, month: string) =>
    db.first('wage_paid', { user_id: user.id, month })
  api.get('/bookkeeping/wage-paid-status', (request): AllFields<WagePaidStatus> => {
    const month = requestedMonth(request.query)
    const paid = Boolean(markOf(request, month))
    // Counts the earnings from earningsOf, without the factory wages that the ledger adds
    // separately. Once the month is marked, nothing is pending.
    return { paid, pending_amount: paid ? 0 : total(earningsOf(request.db, request.user, month)) / 100 }
  })
  api.post('/bookkeeping/mark-wage-paid', (request) => {
    const month = requestedMonth({ month: text(request.body.month) })
    // Marking a month again adds no second row, so the request can be repeated.
    if (!markOf(request, month)) request.db.insert('wage_paid', { user_id: request.user.id, month })
    return { message: '已标记（仅提醒）' }
  })
}

/** The unpaid part of each loan in fen, by id. Money lent to a person offsets money borrowed from them. */
function openFen(rows: Row<Borrowing>[]) {
  const open = new Map<number, number>()
  for (const loans of groupBy(rows, ({ counterparty }) => counterparty).values()) {
    const loansByType = ['借出', '借入'].map((direction) => loans.filter(({ type }) => type === direction))
    // The smaller of the two sums is what both sides have settled. If money went in one direction
    // only, the other sum is 0 and everything stays open.
    const settled = Math.min(...loansByType.map((entries) => sum(entries, ({ amount }) => fenOf(amount))))
    for (const entries of loansByType) {
      // The settled amount is used up loan by loan, in row order. With 100 and 50 lent and 120
      // borrowed, 120 is settled: the loan of 100 is closed, the one of 50 keeps 30 open, and the
      // borrowed 120 is closed.
      let left = settled
      for (const { id, amount } of entries) {
        const part = Math.min(left, fenOf(amount))
        open.set(id, fenOf(amount) - part)
        left -= part
      }
    }
  }
  return open
}

/** Money that a person lent and borrowed. These are notes only, and not part of the balance. */
function addBorrowingRoutes(api: Api) {
  const withStatus = ({ db, user }: ApiRequest) => {
    // Worked out once per request from all of the user's loans. A list filtered by type would lack
    // the loans in the other direction that offset these.
    const open = openFen(db.find('borrowing', { user_id: user.id }))
    return (row: Row<Borrowing>): AllFields<BorrowingEntry, 'idempotency_key'> => {
      const due = row.due_date
      // A loan without a due date never becomes overdue. On 2024-05-10, a due date of 05-11 is
      // "未到期", 05-10 is "已到期" and 05-09 is "逾期".
      const dueStatus = !due || due > today() ? '未到期' : due === today() ? '已到期' : '逾期'
      const left = open.get(row.id) ?? 0
      // A loan with nothing left open counts as settled whatever its due date, so
      // /borrowing/overdue leaves it out.
      return { ...row, open_amount: left / 100, status: left ? dueStatus : '已结清' }
    }
  }
  api.get('/borrowing/overdue', (request) => {
    const due = request.db.find('borrowing', { user_id: request.user.id }).map(withStatus(request))
    return paged(
      due.filter(({ status }) => status === '已到期' || status === '逾期'),
      {},
    )
  })
  resource(api, '/borrowing', 'borrowing', {
    of: 'user',
    filters: ['type'],
    view: withStatus,
    // Any type other than "借入" is stored as "借出", so each row falls into one of the two groups in
    // openFen. The amount is stored in yuan, which is why openFen converts it back to fen.
    check: (fields, { writeKey }): StoredFields<Borrowing> => ({
      type: fields.type === '借入' ? '借入' : '借出',
      counterparty: text(fields.counterparty, 'partner') || refuse('请输入对方名称'),
      amount: typedFen(fields.amount, '请输入有效金额') / 100,
      due_date: requestedDay(fields.due_date, '') || null,
      note: text(fields.note, 'note') || null,
      idempotency_key: writeKey,
    }),
  })
}

/** Endpoints for a person's ledger: adding and reading entries, totals, categories and loans. */
export function addBookkeepingRoutes(api: Api) {
  api.get('/bookkeeping/balance', balance)
  api.get('/bookkeeping/list', monthOfBook)
  api.get('/bookkeeping/stats', monthStatistics)
  api.get('/bookkeeping/trend', trend)
  api.post('/bookkeeping/income', addEntry('income'))
  api.post('/bookkeeping/expense', addEntry('expense'))
  addCategoryRoutes(api)
  addWagePaidRoutes(api)
  addBorrowingRoutes(api)
}
