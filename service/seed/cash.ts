/*
 * Fills the boss's cash book with accounts, about three months of entries, and budgets. Accounts
 * are inserted first because entries need their ids; each entry then updates its account's
 * balance. Amounts are written in yuan in the tables and stored in fen.
 */
import type { Account } from '../accounts'
import type { EntryType } from '../routes/book'
import { addDays, now, today } from '../clock'
import type { Database } from '../database'
import { categoriesOf } from '../routes/bookCategories'
import { seededNumbers } from './steadyNumbers'

/**
 * The third value is the opening balance in yuan. HABITS refers to these rows by position, so
 * reordering them moves entries to other accounts.
 */
const ACCOUNTS = [
  ['现金', 'cash', 6_000],
  ['工行对公卡', 'bank', 80_000],
  ['微信零钱', 'wechat', 9_600],
] as const

/** Regular entries: interval in days, category, account, lowest and highest amount in yuan, and a note. */
const HABITS: [
  days: number,
  type: EntryType,
  category: string,
  account: number,
  least: number,
  most: number,
  note: string,
][] = [
  [2, 'expense', '餐饮', 2, 60, 140, '食堂买菜'],
  [5, 'expense', '交通', 0, 80, 260, '送货油费'],
  [9, 'expense', '日用', 2, 40, 160, '手套、抹布'],
  [12, 'income', '其他收入', 0, 300, 900, '卖边角料'],
  [30, 'expense', '居住', 1, 2_600, 2_600, '宿舍房租'],
  [24, 'expense', '人情', 0, 200, 600, '客户来访'],
]
const BUDGETS = [
  ['餐饮', 1_800, 'monthly'],
  ['交通', 900, 'monthly'],
  ['日用', 300, 'monthly'],
  ['居住', 36_000, 'yearly'],
] as const

/** Adds the boss's own cash book: accounts, budgets, and three months of small income and expenses. */
export function seedBossBook(db: Database, boss: Account) {
  const own = { factory_id: boss.factory_id ?? 0 }
  const between = seededNumbers(41)
  const categories = categoriesOf(db, boss.id)
  // Each category named in HABITS and BUDGETS must exist among the boss's categories; otherwise,
  // destructuring undefined throws and seeding stops.
  const named = (name: string) => {
    const { id, icon } = categories.find((category) => category.name === name)!
    return { category_id: id, category_name: name, category_icon: icon }
  }
  const accounts = ACCOUNTS.map(([name, type, yuan], index) =>
    db.insert('boss_account', {
      ...own,
      name,
      type,
      fen: yuan * 100,
      status: 'active',
      is_default: index === 0 ? 1 : 0,
      idempotency_key: '',
    }),
  )
  // Runs from the oldest day to today, so entries are inserted in order of date.
  for (let ago = 92; ago >= 0; ago--)
    for (const [place, habit] of HABITS.entries()) {
      const [every, type, category, account, least, most, note] = habit
      // The position shifts each habit so that they don't all start on the same day. Rent, at
      // position 4 with an interval of 30, falls where ago + 16 is divisible by 30: 74, 44 and 14
      // days ago.
      if ((ago + 4 * place) % every) continue
      // Entries of today take the current time, because 17:40 might still be in the future.
      const transaction_date = ago ? `${addDays(today(), -ago)} 17:40:00` : now()
      const { id } = accounts[account]!
      const fen = between(least, most) * 100
      const entry = { type, fen, account_id: id, ...named(category), transaction_date, note }
      db.insert('boss_entry', { ...own, ...entry, idempotency_key: '', created_at: transaction_date })
      // Reads the balance again for each entry, since several habits use the same account. An
      // expense of 60 yuan lowers it by 6,000 fen.
      const balance = db.get('boss_account', id)!.fen
      db.change('boss_account', id, { fen: balance + (type === 'income' ? fen : -fen) })
    }
  for (const [category, yuan, period] of BUDGETS)
    db.insert('boss_budget', { ...own, ...named(category), fen: yuan * 100, period })
}
