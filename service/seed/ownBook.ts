/*
 * Writes a worker's private money records: a ledger of expenses and side jobs, then bonuses and
 * loans. Ledger entries pass through the function that openOwnBook returns, which looks up the
 * category and drops future dates. Bonuses and loans go straight to the database without that
 * check, so their dates must be chosen with care.
 */
import type { Account } from '../accounts'
import type { EntryType } from '../routes/book'
import { addDays, today } from '../clock'
import type { Database } from '../database'
import { categoriesOf } from '../routes/bookCategories'
import type { BonusFields } from '../workBook'
import { seededNumbers } from './steadyNumbers'

/** Monthly expenses: day, category, lowest and highest amount in yuan, and a note. */
const SPENDING: [day: number, category: string, least: number, most: number, note: string][] = [
  [2, '餐饮', 45, 90, '一周买菜'],
  [3, '居住', 650, 650, '房租'],
  [5, '通讯', 39, 39, '手机套餐'],
  [9, '餐饮', 45, 90, '一周买菜'],
  [11, '其他', 3500, 3500, '寄回家'],
  [12, '交通', 20, 60, '电动车充电、公交'],
  [14, '购物', 60, 180, '工作服、手套'],
  [16, '餐饮', 45, 90, '一周买菜'],
  [20, '日用', 20, 60, ''],
  [23, '餐饮', 45, 90, '一周买菜'],
  [26, '人情', 100, 300, '随礼'],
]

/** Returns a function that adds an income or expense to a person's ledger. It skips dates in the future. */
export function openOwnBook(db: Database, userId: number) {
  const categories = categoriesOf(db, userId)
  return (type: EntryType, date: string, categoryName: string, yuan: number, note: string) => {
    // Dates written as YYYY-MM-DD compare correctly as text. In the current month this leaves out
    // the expenses that are still to come.
    if (date > today()) return
    // The name must exist for this type, or reading the category's id below throws.
    const category = categories.find((each) => each.type === type && each.name === categoryName)!
    // The ledger counts in fen, so 45 yuan are stored as 4500. Name, icon and colour of the
    // category are copied into the entry.
    db.insert('book_entry', {
      user_id: userId,
      type,
      fen: yuan * 100,
      category_id: category.id,
      category_name: categoryName,
      category_emoji: category.icon,
      category_color: category.color,
      date,
      record_time: `${date}T20:15`,
      journey_id: null,
      note,
      created_at: `${date} 20:15:00`,
    })
  }
}

/** The worker's expenses, side jobs, bonuses and loans. */
export function seedOwnBook(db: Database, worker: Account, months: string[]) {
  const own = { user_id: worker.id }
  const between = seededNumbers(88)
  const book = openOwnBook(db, worker.id)
  for (const [index, month] of months.entries()) {
    // The amount is drawn before book checks the date, so a skipped entry uses up a draw as well.
    // Equal limits, as for the rent, give a fixed amount.
    for (const [day, category, least, most, note] of SPENDING)
      book('expense', `${month}-${String(day).padStart(2, '0')}`, category, between(least, most), note)
    if (index % 2 === 0) book('income', `${month}-21`, '兼职', between(12, 30) * 10, '周末帮人搬家')
  }

  // The month is split into two numbers: 2027-03 becomes 2027 and 3.
  const bonus = (
    month: string,
    bonus_type: BonusFields['bonus_type'],
    amount: number,
    note: string,
    day = '25',
  ) =>
    db.insert('bonus', {
      ...own,
      bonus_type,
      year: Number(month.slice(0, 4)),
      month: Number(month.slice(5)),
      amount,
      note,
      created_at: `${month}-${day} 09:00:00`,
    })
  // Reaches back to the seventh month from the end, so at least seven months must be passed in.
  bonus(months.at(-7)!, 'yearly', 800, '年终红包')
  bonus(months.at(-2)!, 'monthly', 200, '质量奖')
  // Dated the first, since the usual 25th could still lie ahead in the newest month.
  bonus(months.at(-1)!, 'monthly', 150, '上月全勤奖', '01')

  const loan = (type: '借出' | '借入', counterparty: string, amount: number, note: string, days: number) =>
    db.insert('borrowing', {
      ...own,
      type,
      counterparty,
      amount,
      note,
      due_date: addDays(today(), days),
    })
  // Negative days put the due date in the past. The loan below runs the other way with the same
  // person and amount, so the two balance.
  loan('借出', '小陈', 300, '修手机', -60)
  loan('借入', '小陈', 300, '还清了', -60)
  loan('借出', '老赵', 500, '急用，说月初还', -6)
  loan('借入', '表哥', 2000, '买电动车', 25)
}
