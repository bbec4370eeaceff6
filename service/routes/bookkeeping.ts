import type { Api, Ask } from '../api'
import { today } from '../clock'
import type { Fields } from '../database'
import { earningsOf, total } from '../earnings'
import { dayAsked, monthAsked, number, sum, text, typedFen, workDay } from '../fields'
import { refuse } from '../refusal'
import { paged, resource } from '../resource'
import { later } from './later'

type EntryType = 'income' | 'expense'

interface CategoryFields {
  user_id: number
  name: string
  type: EntryType
  icon: string | null
  color: string | null
  sort_order: number
  is_system: 0 | 1
}

interface EntryFields {
  user_id: number
  type: EntryType
  fen: number
  category_id: number
  category_name: string
  category_emoji: string | null
  category_color: string | null
  date: string
  record_time: string
  note: string
}

const PRESETS: Record<EntryType, string> = {
  expense: '🍜餐饮 🚗交通 🛒购物 🎮娱乐 💊医疗 🏠居住 📚教育 📱通讯 👔服饰 🧹日用 🎁人情 📦其他',
  income: '💰工资 🎉奖金 📈投资 💼兼职 📋报销 💵其他收入',
}

/** Everybody starts with the same categories, and may change their look and order. */
function categoriesOf({ db, user }: Ask) {
  const own = { user_id: user.id }
  const found = () => db.find<CategoryFields>('book_category', own)
  const begin = () => {
    if (found().length) return
    for (const type of ['expense', 'income'] as const)
      for (const [sort_order, preset] of PRESETS[type].split(' ').entries()) {
        const [icon, ...name] = preset
        const look = { icon: icon!, color: null, sort_order, is_system: 1 as const }
        db.insert<CategoryFields>('book_category', { ...own, name: name.join(''), type, ...look })
      }
  }
  if (!found().length) db.atomically(begin)
  return found().sort((a, b) => a.sort_order - b.sort_order || a.id - b.id)
}

function answerCategories(api: Api) {
  api.get('/bookkeeping/categories', categoriesOf)
  api.post('/bookkeeping/categories/reorder', (ask) => {
    const { items } = ask.body
    const places = new Map((Array.isArray(items) ? items : []).map((item) => [item?.id, item?.sort_order]))
    for (const { id } of categoriesOf(ask)) {
      const place = number(places.get(id))
      if (place >= 0) ask.db.change<CategoryFields>('book_category', id, { sort_order: place })
    }
    return categoriesOf(ask)
  })
  resource(api, '/bookkeeping/categories', 'book_category', {
    of: 'user',
    check(fields, ask, before) {
      const look = { icon: text(fields.icon, 20) || null, color: text(fields.color, 40) || null }
      if (before?.is_system) return { ...before, ...look }
      const type = fields.type === 'income' ? 'income' : 'expense'
      const name = text(fields.name, 10) || refuse('请输入分类名称')
      const others = categoriesOf(ask).filter((each) => each.type === type && each.id !== before?.id)
      if (others.some((each) => each.name === name)) refuse('已有同名分类')
      return { name, type, ...look, sort_order: before?.sort_order ?? others.length, is_system: 0 }
    },
    beforeDelete: (row) => row.is_system && refuse('系统预设不可删除'),
  })
}

const entriesOf = ({ db, user }: Ask) => db.find<EntryFields>('book_entry', { user_id: user.id })
const yuanOf = (entries: EntryFields[], type: EntryType) =>
  sum(entries, (entry) => (entry.type === type ? entry.fen : 0)) / 100

const book = (type: EntryType) => (ask: Ask) => {
  const { db, user, body } = ask
  const category = categoriesOf(ask).find(
    (each) => each.id === number(body.category_id) && each.type === type,
  )
  if (!category) return refuse('请选择分类')
  const { fen, ...entry } = db.insert<EntryFields>('book_entry', {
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

/** A month of what was typed in, the latest day first. */
function personalMonth(ask: Ask) {
  if (ask.query.scope !== 'personal') return later('账单汇总')()
  const month = monthAsked(ask.query)
  const entries = entriesOf(ask)
    .filter(({ date }) => date.startsWith(month))
    .sort((a, b) => b.date.localeCompare(a.date) || b.id - a.id)
  const days = [...new Set(entries.map(({ date }) => date))].map((date) => {
    const items = entries.filter((entry) => entry.date === date)
    return {
      date,
      day_income: yuanOf(items, 'income'),
      day_expense: yuanOf(items, 'expense'),
      items: items.map(({ fen, ...item }) => ({ ...item, amount: fen / 100 })),
    }
  })
  return { month_income: yuanOf(entries, 'income'), month_expense: yuanOf(entries, 'expense'), days }
}

function balance(ask: Ask) {
  const earnings = earningsOf(ask.db, ask.user)
  const entries = entriesOf(ask)
  const booked = sum(entries, ({ type, fen }) => (type === 'income' ? fen : -fen))
  const initial = ask.user.initial_balance_cents
  return {
    current_balance: (initial + total(earnings) + booked) / 100,
    initial_balance: initial / 100,
    attendance_wage: total(earnings.filter(({ kind }) => kind === 'attendance')) / 100,
  }
}

/** Whether the worker has noted that a month was paid. It changes no figure. */
function answerWagePaid(api: Api) {
  const markOf = ({ db, user }: Ask, month: string) => db.first('wage_paid', { user_id: user.id, month })
  api.get('/bookkeeping/wage-paid-status', (ask) => {
    const month = monthAsked(ask.query)
    const due = total(earningsOf(ask.db, ask.user, month)) / 100
    return { paid: Boolean(markOf(ask, month)), pending_amount: due }
  })
  api.post('/bookkeeping/mark-wage-paid', (ask) => {
    const month = monthAsked({ month: text(ask.body.month) })
    if (!markOf(ask, month)) ask.db.insert('wage_paid', { user_id: ask.user.id, month })
    return { message: '已标记' }
  })
}

/** What a person lent and borrowed; only a note, no part of the balance. */
function answerBorrowing(api: Api) {
  const withStatus = <T extends Fields>(row: T) => {
    const due = String(row.due_date ?? '')
    return { ...row, status: !due || due > today() ? '未到期' : due === today() ? '已到期' : '逾期' }
  }
  api.get('/borrowing/overdue', ({ db, user }) => {
    const due = db.find('borrowing', { user_id: user.id }).map(withStatus)
    return paged(
      due.filter(({ status }) => status !== '未到期'),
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
  api.get('/bookkeeping/list', personalMonth)
  api.post('/bookkeeping/income', book('income'))
  api.post('/bookkeeping/expense', book('expense'))
  answerCategories(api)
  answerWagePaid(api)
  answerBorrowing(api)

  for (const path of ['stats', 'trend']) api.get(`/bookkeeping/${path}`, later('记账统计'))
  api.get('/bookkeeping/budgets', later('预算'))
  api.put('/bookkeeping/budgets/:id', later('预算'))
  api.get('/bookkeeping/accounts', later('账户管理'))
  api.put('/bookkeeping/accounts/:id', later('账户管理'))
  api.delete('/bookkeeping/accounts/:id', later('账户管理'))
  api.post('/bookkeeping/accounts/transfer', later('账户管理'))
}
