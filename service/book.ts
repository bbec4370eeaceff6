import type { Account } from './accounts'
import type { Database } from './database'
import { earningsOf } from './earnings'
import { fenOf, sum } from './fields'
import { workDone } from './workBook'

export type EntryType = 'income' | 'expense'

/** An income or expense that somebody typed in. */
export interface BookEntryFields {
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

/** A factory's wage statement, as far as the book of the person it is for goes. */
interface PaidSalary {
  status: string
  salary_month: string
  paid_at: string | null
  net_amount: number
}

type BookItem = Pick<
  BookEntryFields,
  'type' | 'fen' | 'date' | 'note' | 'category_name' | 'category_emoji'
> & {
  id: number
  /**
   * "work_auto" follows an entry of work, "salary_paid" a factory's payment. A marked day's pay counts, but stands
   * in no list of entries.
   */
  source: 'work_auto' | 'salary_paid' | 'attendance' | 'bonus' | 'manual'
  work_record_id?: number
}

/** A person's own book, all of it or a year's or a month's, latest day first: wages enter it by themselves. */
export function bookOf(db: Database, user: Account, period = ''): BookItem[] {
  const own = { user_id: user.id }
  const wage = { type: 'income' as const, category_name: '工资', category_emoji: '💰' }
  const worked = earningsOf(db, user, period).map(({ kind, day, fen, record }, index): BookItem => {
    const item = { ...wage, id: -index - 1, fen, date: day, note: '' }
    if (record) {
      const { name, quantity, unit } = workDone(record)
      const note = `${name} ${quantity}${unit}`
      return { ...item, id: record.id, note, source: 'work_auto', work_record_id: record.id }
    }
    if (kind !== 'bonus') return { ...item, source: 'attendance' }
    return { ...item, source: 'bonus', category_name: '奖金', category_emoji: '🎉' }
  })
  const paid = db
    .find<PaidSalary>('salary', { ...own, status: 'paid' })
    .map(({ id, salary_month, paid_at, net_amount }): BookItem => ({
      ...wage,
      id,
      fen: fenOf(net_amount),
      date: paid_at?.slice(0, 10) ?? `${salary_month}-01`,
      note: `工厂发放${Number(salary_month.slice(5))}月工资`,
      source: 'salary_paid',
    }))
  const typed = db
    .find<BookEntryFields>('book_entry', own)
    .map((entry): BookItem => ({ ...entry, source: 'manual' }))
  return [...worked, ...paid, ...typed]
    .filter(({ date, fen }) => fen && date.startsWith(period))
    .sort((a, b) => b.date.localeCompare(a.date) || b.id - a.id)
}

/** What the book adds up to, in yuan: work and side income make the total, and spending leaves the balance. */
export function figuresOf(items: BookItem[]) {
  const fen = (counts: (item: BookItem) => boolean) => sum(items.filter(counts), (item) => item.fen)
  const record = fen(({ source }) => source === 'work_auto' || source === 'salary_paid')
  const attendance = fen(({ source }) => source === 'attendance')
  const work = record + attendance + fen(({ source }) => source === 'bonus')
  const side = fen(({ source, type }) => source === 'manual' && type === 'income')
  const expense = fen(({ type }) => type === 'expense')
  return {
    total: (work + side) / 100,
    expense: expense / 100,
    balance: (work + side - expense) / 100,
    side: side / 100,
    work: { total: work / 100, record: record / 100, attendance: attendance / 100 },
  }
}
