import type { Api, Ask } from '../api'
import { bookOf, type EntryType, figuresOf } from '../book'
import { lastMonths, today } from '../clock'
import type { Database, Fields } from '../database'
import { earningsOf, total } from '../earnings'
import { dayAsked, monthAsked, number, sum, text, tidy, typedFen, workDay } from '../fields'
import { refuse } from '../refusal'
import { paged, resource } from '../resource'
import { later } from './later'

declare module '../database' {
  interface Kinds {
    book_category: CategoryFields
    borrowing: Fields
  }
}

interface CategoryFields {
  user_id: number
  name: string
  type: EntryType
  icon: string | null
  color: string | null
  sort_order: number
  is_system: 0 | 1
}

const PRESETS: Record<EntryType, string> = {
  expense: '🍜餐饮 🚗交通 🛒购物 🎮娱乐 💊医疗 🏠居住 📚教育 📱通讯 👔服饰 🧹日用 🎁人情 📦其他',
  income: '💰工资 🎉奖金 📈投资 💼兼职 📋报销 💵其他收入',
}

/** Everybody starts with the same categories, and may change their look and order. */
export function categoriesOf(db: Database, userId: number) {
  const own = { user_id: userId }
  const found = () => db.find('book_category', own)
  const begin = () => {
    if (found().length) return
    for (const type of ['expense', 'income'] as const)
      for (const [sort_order, preset] of PRESETS[type].split(' ').entries()) {
        const [icon, ...name] = preset
        const look = { icon: icon!, color: null, sort_order, is_system: 1 as const }
        db.insert('book_category', { ...own, name: name.join(''), type, ...look })
      }
  }
  if (!found().length) db.atomically(begin)
  return found().sort((a, b) => a.sort_order - b.sort_order || a.id - b.id)
}

function answerCategories(api: Api) {
  api.get('/bookkeeping/categories', ({ db, user }) => categoriesOf(db, user.id))
  api.post('/bookkeeping/categories/reorder', (ask) => {
    const { items } = ask.body
    const places = new Map((Array.isArray(items) ? items : []).map((item) => [item?.id, item?.sort_order]))
    for (const { id } of categoriesOf(ask.db, ask.user.id)) {
      const place = number(places.get(id))
      if (place >= 0) ask.db.change('book_category', id, { sort_order: place })
    }
    return categoriesOf(ask.db, ask.user.id)
  })
  resource(api, '/bookkeeping/categories', 'book_category', {
    of: 'user',
    check(fields, ask, before) {
      const look = { icon: text(fields.icon, 20) || null, color: text(fields.color, 40) || null }
      if (before?.is_system) return { ...before, ...look }
      const type = fields.type === 'income' ? 'income' : 'expense'
      const name = text(fields.name, 10) || refuse('请输入分类名称')
      const others = categoriesOf(ask.db, ask.user.id).filter(
        (each) => each.type === type && each.id !== before?.id,
      )
      if (others.some((each) => each.name === name)) refuse('已有同名分类')
      return { name, type, ...look, sort_order: before?.sort_order ?? others.length, is_system: 0 }
    },
    beforeDelete: (row) => row.is_system && refuse('系统预设不可删除'),
  })
}

const book = (type: EntryType) => (ask: Ask) => {
  const { db, user, body } = ask
  const category = categoriesOf(ask.db, ask.user.id).find(
    (each) => each.id === number(body.category_id) && each.type === type,
  )
  if (!category) return refuse('请选择分类')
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
    note: text(body.note, 100),
  })
  return { ...entry, amount: fen / 100 }
}

/** A month day by day; the ledger that people keep by hand leaves the wages out. */
function monthOfBook({ db, user, query }: Ask) {
  const items = bookOf(db, user, monthAsked(query)).filter(({ source }) =>
    query.scope === 'personal' ? source === 'manual' : source !== 'attendance',
  )
  const yuanOf = (rows: typeof items, type: EntryType) =>
    sum(rows, (item) => (item.type === type ? item.fen : 0)) / 100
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

function balance({ db, user }: Ask) {
  const figures = figuresOf(bookOf(db, user))
  const initial = user.initial_balance_cents / 100
  return {
    current_balance: tidy(initial + figures.balance),
    initial_balance: initial,
    attendance_wage: figures.work.attendance,
  }
}

/** A month's spending by category, the largest first. */
function spending(items: ReturnType<typeof bookOf>) {
  const spent = items.filter(({ type }) => type === 'expense')
  const names = [...new Set(spent.map(({ category_name }) => category_name))]
  const slices = names.map((name) => {
    const ofCategory = spent.filter(({ category_name }) => category_name === name)
    return { emoji: ofCategory[0]!.category_emoji, name, total: sum(ofCategory, ({ fen }) => fen) / 100 }
  })
  return slices.sort((a, b) => b.total - a.total)
}

function monthStatistics(ask: Ask) {
  if (ask.query.period) return later('工厂记账统计')()
  const items = bookOf(ask.db, ask.user, monthAsked(ask.query))
  const breakdown = figuresOf(items)
  return {
    pie_data: spending(items),
    current_balance: balance(ask).current_balance,
    month_attendance_wage: breakdown.work.attendance,
    breakdown,
  }
}

/** Income and spending of the last six months, oldest first. */
function trend({ db, user }: Ask) {
  const items = bookOf(db, user)
  return lastMonths(6).map((month) => {
    const { total, expense } = figuresOf(items.filter(({ date }) => date.startsWith(month)))
    return { month, income: total, expense }
  })
}

/** The worker's own reminder that a month was paid. It changes no amount, and leaves nothing to mark. */
function answerWagePaid(api: Api) {
  const markOf = ({ db, user }: Ask, month: string) => db.first('wage_paid', { user_id: user.id, month })
  api.get('/bookkeeping/wage-paid-status', (ask) => {
    const month = monthAsked(ask.query)
    const paid = Boolean(markOf(ask, month))
    return { paid, pending_amount: paid ? 0 : total(earningsOf(ask.db, ask.user, month)) / 100 }
  })
  api.post('/bookkeeping/mark-wage-paid', (ask) => {
    const month = monthAsked({ month: text(ask.body.month) })
    if (!markOf(ask, month)) ask.db.insert('wage_paid', { user_id: ask.user.id, month })
    return { message: '已标记（仅提醒）' }
  })
}

/** What a person lent and borrowed; only a note, no part of the balance. */
function answerBorrowing(api: Api) {
  const withStatus = <T extends Fields>(row: T) => {
    const due = String(row.due_date ?? '')
    const standing = !due || due > today() ? '未到期' : due === today() ? '已到期' : '逾期'
    return { ...row, status: row.settled ? '已结清' : standing }
  }
  api.get('/borrowing/overdue', ({ db, user }) => {
    const due = db.find('borrowing', { user_id: user.id }).map(withStatus)
    return paged(
      due.filter(({ status }) => status === '已到期' || status === '逾期'),
      {},
    )
  })
  resource(api, '/borrowing', 'borrowing', {
    of: 'user',
    filters: ['type'],
    view: () => withStatus,
    check: (fields) => ({
      type: fields.type === '借入' ? '借入' : '借出',
      counterparty: text(fields.counterparty, 50) || refuse('请输入对方名称'),
      amount: typedFen(fields.amount, '请输入有效金额') / 100,
      due_date: dayAsked(fields.due_date, '') || null,
      note: text(fields.note, 500) || null,
    }),
  })
}

/** A person's own income and expenses beside the wages. */
export function answerBookkeeping(api: Api) {
  api.get('/bookkeeping/balance', balance)
  api.get('/bookkeeping/list', monthOfBook)
  api.get('/bookkeeping/stats', monthStatistics)
  api.get('/bookkeeping/trend', trend)
  api.post('/bookkeeping/income', book('income'))
  api.post('/bookkeeping/expense', book('expense'))
  answerCategories(api)
  answerWagePaid(api)
  answerBorrowing(api)

  api.get('/bookkeeping/budgets', later('预算'))
  api.put('/bookkeeping/budgets/:id', later('预算'))
  api.get('/bookkeeping/accounts', later('账户管理'))
  api.put('/bookkeeping/accounts/:id', later('账户管理'))
  api.delete('/bookkeeping/accounts/:id', later('账户管理'))
  api.post('/bookkeeping/accounts/transfer', later('账户管理'))
}
