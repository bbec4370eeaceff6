import type { Api, Ask } from '../../../api'
import type { EntryType } from '../../book'
import { addDays, daysUntil, lastDayOf, mondayOf, monthOf, today } from '../../../clock'
import { between, given, within } from '../../../conditions'
import type { Fields, Row } from '../../../database'
import {
  amountFen,
  fenOf,
  flag,
  isDay,
  isMonth,
  momentAsked,
  monthAsked,
  number,
  sum,
  text,
} from '../../../fields'
import { checkSnapshot, refuse } from '../../../refusal'
import { categoriesOf, categoryAsked } from '../../bookCategories'
import { groupBy, needBoss, own, ownPage, ownRows } from '../base/shared'

declare module '../../../database' {
  interface Kinds {
    boss_account: BossAccount
    boss_entry: BossEntry
    boss_transfer: Transfer
    boss_budget: BossBudget
  }
}

interface BossAccount {
  factory_id: number
  name: string
  type: string
  /** What is in it now; each entry and transfer moves it. */
  fen: number
  status: 'active' | 'archived'
  /** One of those in use: the one that a new entry begins with. */
  is_default: 0 | 1
  /** Of the last transfer out of it: by this a phone knows what it could not hear the answer to. */
  idempotency_key?: string
}

type Transfer = {
  from_account_id: number
  to_account_id: number
  fen: number
  note: string
}

interface CategoryAsBooked {
  category_id: number
  category_name: string
  category_icon: string | null
}

interface BossEntry extends CategoryAsBooked {
  type: EntryType
  fen: number
  account_id: number
  /** "YYYY-MM-DD HH:mm:ss" */
  transaction_date: string
  note: string
  /** By it the phone knows the entry whose answer got lost. */
  idempotency_key?: string
}

interface BossBudget extends CategoryAsBooked {
  fen: number
  period: 'monthly' | 'yearly'
}

/*
 * The small cash that a boss notes down by hand, purse by purse. It is a book beside the factory's own (`factoryBook`):
 * no sale, purchase or wage enters it, and nothing of it counts in profit, cash flow or the formal accounts. So money that
 * stands in a document and was noted here as well still counts once in each.
 */

const MOST = 10_000_000_000
const typed = (value: unknown, demand = '请输入有效金额') => amountFen(fenOf(value), demand, MOST)

const ACCOUNT_TYPES = ['cash', 'bank', 'alipay', 'wechat', 'other']

/** An edit sends the balance as `initial_balance`, and tells by the same name which one it saw. */
const accountView = ({ fen, ...account }: Row<BossAccount>) => ({
  ...account,
  current_balance: fen / 100,
  initial_balance: fen / 100,
})
const isActive = ({ status }: BossAccount) => status === 'active'

/** Those in use first, and of them the one that entries begin with. */
const accountsOf = (ask: Ask) =>
  ownRows(ask, 'boss_account')
    .sort((a, b) => Number(isActive(b)) - Number(isActive(a)) || b.is_default - a.is_default || a.id - b.id)
    .map(accountView)

/** One account in use is the default, whatever became of the last one. */
function settleDefault(ask: Ask, chosen?: number) {
  const accounts = ownRows(ask, 'boss_account')
  const inUse = accounts.filter(isActive)
  const now = inUse.find(({ id }) => id === chosen) ?? inUse.find(({ is_default }) => is_default) ?? inUse[0]
  for (const account of accounts) {
    const is_default = account === now ? 1 : 0
    if (account.is_default !== is_default) ask.db.change('boss_account', account.id, { is_default })
  }
}

function balanceFen(value: unknown) {
  const fen = fenOf(value)
  return Number.isNaN(number(value)) || Math.abs(fen) > MOST ? refuse('请输入初始余额') : fen
}

function saveAccount(ask: Ask, before?: Row<BossAccount>) {
  const { name, type, initial_balance, status, is_default }: Fields = { ...before, ...ask.body }
  const fields = {
    name: text(name, 20) || refuse('请输入账户名称'),
    type: ACCOUNT_TYPES.includes(text(type)) ? text(type) : refuse('请选择账户类型'),
    // What somebody counted is what is there, whatever was booked before.
    fen: before && initial_balance === undefined ? before.fen : balanceFen(initial_balance),
    status: status === 'archived' ? ('archived' as const) : ('active' as const),
  }
  const { id } = before
    ? ask.db.change('boss_account', before.id, fields)
    : ask.db.insert('boss_account', { factory_id: ask.factoryId, ...fields, is_default: 0 })
  settleDefault(ask, flag(is_default) ? id : undefined)
  return accountView(own(ask, 'boss_account', id))
}

/**
 * An account that takes entries. What was entered on a phone before the account was archived or deleted is booked all the
 * same, as long as there is a line.
 */
function openAccount(ask: Ask, id: unknown, demand = '请选择账户') {
  const account = ask.rowThen('boss_account', number(id) || refuse(demand))
  if (account?.factory_id !== ask.factoryId) return refuse('账户已删除，请重新选择')
  return isActive(account) ? account : refuse(`账户「${account.name}」已归档，请先取消归档`)
}

/** An account that was deleted since has nothing left to move. */
function move(ask: Ask, accountId: number, fen: number) {
  const account = ask.db.get('boss_account', accountId)
  if (account) ask.db.change('boss_account', accountId, { fen: account.fen + fen })
}

function transfer(ask: Ask) {
  needBoss(ask)
  const { from_account_id, to_account_id, amount, note } = ask.body
  // Into an account that is gone the money would vanish.
  const purse = (id: unknown, demand: string) =>
    own(ask, 'boss_account', openAccount(ask, id, demand).id, '账户已删除，请重新选择')
  const from = purse(from_account_id, '请选择转出账户')
  const to = purse(to_account_id, '请选择转入账户')
  if (from.id === to.id) refuse('转出和转入不能是同一个账户')
  const fen = typed(amount, '请输入金额')
  if (fen > from.fen) refuse(`「${from.name}」余额不足，当前 ¥${(from.fen / 100).toFixed(2)}元`)
  move(ask, from.id, -fen)
  ask.db.change('boss_account', from.id, { idempotency_key: ask.writeKey })
  move(ask, to.id, fen)
  const { id } = ask.db.insert('boss_transfer', {
    factory_id: ask.factoryId,
    from_account_id: from.id,
    to_account_id: to.id,
    fen,
    note: text(note, 50),
    created_at: ask.enteredAt,
  })
  return { id, accounts: accountsOf(ask) }
}

function answerAccounts(api: Api) {
  const asked = (ask: Ask) => {
    needBoss(ask)
    return own(ask, 'boss_account', ask.id, '账户不存在或已删除')
  }
  api.get('/bookkeeping/accounts', (ask) => {
    needBoss(ask)
    return accountsOf(ask)
  })
  api.post('/bookkeeping/accounts', (ask) => {
    needBoss(ask)
    return saveAccount(ask)
  })
  api.put('/bookkeeping/accounts/:id', (ask) => {
    const account = asked(ask)
    checkSnapshot(accountView(account), ask.body.expected_snapshot)
    return saveAccount(ask, account)
  })
  api.delete('/bookkeeping/accounts/:id', (ask) => {
    const { id } = asked(ask)
    if (flag(ask.query.hard) || ask.query.hard === 'true') ask.db.remove('boss_account', id)
    else ask.db.change('boss_account', id, { status: 'archived' })
    settleDefault(ask)
    return { id }
  })
  api.post('/bookkeeping/accounts/transfer', transfer)
}

const entryView = ({ fen, ...entry }: Row<BossEntry>) => ({ ...entry, amount: fen / 100 })
const effectOf = ({ type, fen }: BossEntry) => (type === 'income' ? fen : -fen)

/** An entry keeps the category that it has, also when that is gone. */
function bookedCategory(ask: Ask, type: EntryType, id: unknown, before?: CategoryAsBooked): CategoryAsBooked {
  if (before?.category_id === number(id)) {
    const { category_id, category_name, category_icon } = before
    return { category_id, category_name, category_icon }
  }
  const category = categoryAsked(ask, type, id)
  return { category_id: category.id, category_name: category.name, category_icon: category.icon }
}

function checkedEntry(ask: Ask, before?: Row<BossEntry>): BossEntry {
  const sent = { ...before, ...ask.body } as Fields
  const type = before?.type ?? (sent.type === 'income' ? 'income' : 'expense')
  /** A day without a time keeps the time that the entry has. */
  const usual = before?.transaction_date ?? ask.enteredAt
  return {
    type,
    fen: before && ask.body.amount === undefined ? before.fen : typed(sent.amount),
    ...bookedCategory(ask, type, sent.category_id, before),
    account_id:
      before?.account_id === number(sent.account_id)
        ? before.account_id
        : openAccount(ask, sent.account_id).id,
    transaction_date: momentAsked(ask.body.transaction_date || usual, usual),
    note: text(sent.note, 100),
  }
}

function answerEntries(api: Api) {
  const asked = (ask: Ask) => {
    needBoss(ask)
    const entry = own(ask, 'boss_entry', ask.id, '流水不存在或已删除')
    checkSnapshot(entryView(entry), ask.body.expected_snapshot)
    return entry
  }
  api.get('/bookkeeping/transactions', (ask) => {
    needBoss(ask)
    const { month, type, category_id, account_id } = ask.query
    const where = given({
      transaction_date: month ? within(monthAsked({ month })) : undefined,
      type: type ? (type as EntryType) : undefined,
      category_id: category_id ? number(category_id) : undefined,
      account_id: account_id ? number(account_id) : undefined,
    })
    const { list, total } = ownPage(ask, 'boss_entry', where, { newest: 'transaction_date', usual: 20 })
    return { list: list.map(entryView), total }
  })
  api.post('/bookkeeping/transactions', (ask) => {
    needBoss(ask)
    const entry = ask.db.insert('boss_entry', {
      factory_id: ask.factoryId,
      ...checkedEntry(ask),
      idempotency_key: ask.writeKey,
    })
    move(ask, entry.account_id, effectOf(entry))
    return entryView(entry)
  })
  api.put('/bookkeeping/transactions/:id', (ask) => {
    const before = asked(ask)
    const entry = ask.db.change('boss_entry', before.id, checkedEntry(ask, before))
    move(ask, before.account_id, -effectOf(before))
    move(ask, entry.account_id, effectOf(entry))
    return entryView(entry)
  })
  api.delete('/bookkeeping/transactions/:id', (ask) => {
    const entry = asked(ask)
    ask.db.remove('boss_entry', entry.id)
    move(ask, entry.account_id, -effectOf(entry))
    return { id: entry.id }
  })
}

/** First and last day of the day, week (from Monday), month or year that is asked for. */
function periodAsked({ period, date = '' }: Ask['query']): [from: string, until: string] {
  const asked = date || today()
  const day = isDay(asked) ? asked : ''
  const month = isMonth(asked.slice(0, 7)) ? asked.slice(0, 7) : ''
  if (period === 'year' && /^\d{4}/.test(asked))
    return [`${asked.slice(0, 4)}-01-01`, `${asked.slice(0, 4)}-12-31`]
  if (period === 'month' && month) return [`${month}-01`, lastDayOf(month)]
  if (period === 'day' && day) return [day, day]
  if (period !== 'week' || !day) return refuse('日期不正确')
  const monday = mondayOf(day)
  return [monday, addDays(monday, 6)]
}

const entriesIn = (ask: Ask, [from, until]: [string, string]) =>
  ownRows(ask, 'boss_entry', { transaction_date: between(from, `${until} 99`) })

const totals = (entries: BossEntry[]) => {
  const of = (type: EntryType) => sum(entries, (entry) => (entry.type === type ? entry.fen : 0)) / 100
  return { income: of('income'), expense: of('expense') }
}

/** Income and spending of a day, week, month or year. */
export function periodStatistics(ask: Ask) {
  needBoss(ask)
  return totals(entriesIn(ask, periodAsked(ask.query)))
}

/** By day, of a year by month, as far as it has come; nothing where nothing was booked. */
function trend(ask: Ask) {
  needBoss(ask)
  const [from, until] = periodAsked(ask.query)
  const entries = entriesIn(ask, [from, until])
  if (!entries.length) return []
  const byMonth = ask.query.period === 'year'
  const stepOf = (day: string) => (byMonth ? monthOf(day) : day.slice(0, 10))
  const parts = groupBy(entries, ({ transaction_date }) => stepOf(transaction_date))
  const last = [...parts.keys(), stepOf(today() < until ? today() : until)].sort().at(-1)!
  const steps: string[] = []
  for (let day = from; stepOf(day) <= last && day <= until; day = addDays(day, 1))
    if (steps.at(-1) !== stepOf(day)) steps.push(stepOf(day))
  return steps.map((step) => {
    const [, month, day] = step.split('-').map(Number)
    return { date: day ? `${month}/${day}` : `${month}月`, ...totals(parts.get(step) ?? []) }
  })
}

/** What was spent on each category, the most first. */
function spending(ask: Ask) {
  needBoss(ask)
  const spent = entriesIn(ask, periodAsked(ask.query)).filter(({ type }) => type === 'expense')
  const known = new Map(categoriesOf(ask.db, ask.user.id).map(({ id, name }) => [id, name]))
  return [...groupBy(spent, ({ category_id }) => category_id)]
    .map(([category_id, entries]) => ({
      category_id,
      name: known.get(category_id) ?? entries.at(-1)!.category_name,
      total: sum(entries, ({ fen }) => fen) / 100,
    }))
    .sort((a, b) => b.total - a.total)
}

const yearOr = (period: BossBudget['period']) => today().slice(0, period === 'yearly' ? 4 : 7)

function budgetView(ask: Ask) {
  const categories = new Map(categoriesOf(ask.db, ask.user.id).map((each) => [each.id, each]))
  return ({ fen, ...budget }: Row<BossBudget>) => {
    const now = yearOr(budget.period)
    const last = budget.period === 'yearly' ? `${now}-12-31` : lastDayOf(now)
    const spent = ask.db.sum(
      'boss_entry',
      {
        factory_id: ask.factoryId,
        category_id: budget.category_id,
        type: 'expense',
        transaction_date: within(now),
      },
      'fen',
    )
    const { name, icon, color = null } = categories.get(budget.category_id) ?? {}
    return {
      ...budget,
      category_name: name ?? budget.category_name,
      category_icon: icon ?? budget.category_icon,
      category_color: color,
      amount: fen / 100,
      spent: spent / 100,
      is_over_budget: spent > fen,
      remaining_days: daysUntil(last),
    }
  }
}

const budgetsOf = (ask: Ask, period?: BossBudget['period']) =>
  ownRows(ask, 'boss_budget', given({ period }))
    .sort((a, b) => a.period.localeCompare(b.period) || a.id - b.id)
    .map(budgetView(ask))

function checkedBudget(ask: Ask, before?: Row<BossBudget>): BossBudget {
  const { category_id, amount, period } = { ...before, amount: before && before.fen / 100, ...ask.body }
  const budget = {
    ...bookedCategory(ask, 'expense', category_id, before),
    fen: typed(amount, '请输入预算金额'),
    period: period === 'yearly' ? ('yearly' as const) : ('monthly' as const),
  }
  const others = ownRows(ask, 'boss_budget', { category_id: budget.category_id, period: budget.period })
  if (others.some(({ id }) => id !== before?.id))
    refuse(`「${budget.category_name}」已有${budget.period === 'yearly' ? '年度' : '本月'}预算，请直接修改它`)
  return budget
}

function answerBudgets(api: Api) {
  const asked = (ask: Ask) => {
    needBoss(ask)
    return own(ask, 'boss_budget', ask.id, '预算不存在或已删除')
  }
  api.get('/bookkeeping/budgets', (ask) => {
    needBoss(ask)
    const { period } = ask.query
    return budgetsOf(ask, period === 'monthly' || period === 'yearly' ? period : undefined)
  })
  api.post('/bookkeeping/budgets', (ask) => {
    needBoss(ask)
    return budgetView(ask)(ask.db.insert('boss_budget', { factory_id: ask.factoryId, ...checkedBudget(ask) }))
  })
  api.put('/bookkeeping/budgets/:id', (ask) => {
    const before = asked(ask)
    return budgetView(ask)(ask.db.change('boss_budget', before.id, checkedBudget(ask, before)))
  })
  api.delete('/bookkeeping/budgets/:id', (ask) => {
    const { id } = asked(ask)
    ask.db.remove('boss_budget', id)
    return { id }
  })
}

/** The month, and what there is now, on one page. */
function overview(ask: Ask) {
  needBoss(ask)
  const month = today().slice(0, 7)
  const latest = ownPage(ask, 'boss_entry', {}, { newest: 'transaction_date', start: 0, size: 10 })
  return {
    ...totals(entriesIn(ask, [`${month}-01`, `${month}-31`])),
    budgets: budgetsOf(ask),
    accounts: accountsOf(ask),
    recent_transactions: latest.list.map(entryView),
  }
}

/** What a boss keeps by hand beside the factory's documents: purses, income and spending, and what a category may cost. */
export function answerBossBook(api: Api) {
  answerAccounts(api)
  answerEntries(api)
  answerBudgets(api)
  api.get('/bookkeeping/stats/trend', trend)
  api.get('/bookkeeping/stats/category', spending)
  api.get('/bookkeeping/overview', overview)
}
