import type { PersonalBookkeepingEntry } from '../../src/core/model/bookkeeping'
import type { Account } from '../accounts'
import { daysOfMonth, monthOf, today } from '../clock'
import type { Database, StoredForm } from '../database'
import { type Earning, earningsOf } from '../earnings'
import { since, within } from '../conditions'
import { monthsInFactories } from '../employments'
import { plainText, sum } from '../fields'
import { groupBy } from './factory/base/shared'
import { linesPaid } from './factory/pay/statements'
import { workDone } from '../workBook'

declare module '../database' {
  interface Kinds {
    book_entry: StoredForm<Omit<PersonalBookkeepingEntry, 'amount' | 'record_date'>, BookEntryFields>
    wage_paid: { user_id: number; month: string }
  }
}

export type EntryType = 'income' | 'expense'

/** An income or expense that was entered by hand. */
interface BookEntryFields {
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
  /** The travel group that shares the expense. */
  journey_id: number | null
  /** Lets the device recognise an entry whose response was lost. */
  idempotency_key?: string
}

/** An entry of a person's ledger: a wage, or an income or expense entered by hand. */
export type BookItem = Pick<
  BookEntryFields,
  'type' | 'fen' | 'date' | 'note' | 'category_name' | 'category_emoji' | 'idempotency_key'
> & {
  journey_id?: number | null
  id: number
  /**
   * "work_auto" is a work record, "factory" a wage from a factory. "attendance" counts in totals, but isn't
   * listed as an entry.
   */
  source: 'work_auto' | 'factory' | 'attendance' | 'bonus' | 'manual'
  work_record_id?: number
  /** The factory that pays the wage. */
  factory_id?: number
}

/**
 * Moves a day into the month, and to today at the latest: work reported late may be paid in a later month,
 * and a salary may be dated in the future.
 */
function dayIn(month: string, day: string) {
  const days = daysOfMonth(month)
  const counted = day < days[0]! ? days[0]! : day > days.at(-1)! ? days.at(-1)! : day
  return monthOf(today()) === month && counted > today() ? today() : counted
}

/** Wages from factories by day of work, whether or not they are paid yet. Fines are expenses. */
function factoryItems(db: Database, user: Account, period: string) {
  const months = monthsInFactories(db, user).filter(({ month }) => month.startsWith(period.slice(0, 7)))
  return [...groupBy(months, ({ factoryId }) => factoryId)].flatMap(([factoryId, ofFactory]) => {
    const linesOf = linesPaid({ db, factoryId }, user)
    return [...new Set(ofFactory.map(({ month }) => month))].flatMap((month) =>
      linesOf(month)
        // Work can already be paid with next month's wages. Next month's salary isn't earned yet.
        .filter(({ kind, day }) => kind !== 'advance' && (month <= monthOf(today()) || day <= today()))
        .map(({ day, fen, ahead = 0, source, name, quantity, unit = '' }): BookItem => ({
          id: source,
          type: fen < 0 ? 'expense' : 'income',
          // Leaves out the part of the salary for the rest of the month.
          fen: Math.abs(fen - ahead),
          date: dayIn(month, day),
          note: quantity ? `${name} ${quantity}${unit}` : name,
          category_name: fen < 0 ? '罚款' : '工资',
          category_emoji: fen < 0 ? '📋' : '💰',
          source: 'factory',
          factory_id: factoryId,
        })),
    )
  })
}

/** A person's ledger including wages, latest first: all of it, or a year or month. */
export function ledgerEntriesOf(db: Database, user: Account, period = ''): BookItem[] {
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
  const typed = db.find('book_entry', own).map((entry): BookItem => ({ ...entry, source: 'manual' }))
  return [...worked, ...factoryItems(db, user, period), ...typed]
    .filter(({ date, fen }) => fen && date.startsWith(period))
    .sort((a, b) => b.date.localeCompare(a.date) || b.id - a.id)
}

/** Days on which a person clocked in or reported output, as payslips count them. */
function daysInFactory(db: Database, { id: user_id }: Account, period: string) {
  const days = period ? within(period) : since('')
  return [
    ...db.find('attendance', { user_id, punch_date: days }).filter(({ punch_in }) => punch_in),
    ...db.find('output', { user_id, work_date: days }),
  ].map((row) => ('punch_date' in row ? row.punch_date : row.work_date))
}

/**
 * All wages of a person, from factories and from other work. Every page calculates its figures from these.
 * Days worked in a factory are included as earnings of 0.
 */
export function wagesOf(db: Database, user: Account, period = ''): Earning[] {
  const atFactories = factoryItems(db, user, period).filter(({ type }) => type === 'income')
  return [
    ...earningsOf(db, user, period),
    ...atFactories.map(({ date: day, fen, factory_id }) => ({
      kind: 'factory' as const,
      day,
      fen,
      factory: plainText(db.get('factory', factory_id!)?.name),
    })),
    ...daysInFactory(db, user, period).map((day) => ({ kind: 'attendance' as const, day, fen: 0 })),
  ].filter(({ day }) => day.startsWith(period))
}

/**
 * Totals of entries in yuan. `total` is all wages and bonuses (`work.total`) and the income entered by hand
 * (`side`); `balance` also subtracts expenses. `work.record` includes the wages from factories
 * (`work.factory`).
 */
export function figuresOf(items: BookItem[]) {
  const fen = (counts: (item: BookItem) => boolean) => sum(items.filter(counts), (item) => item.fen)
  const factory = fen(({ source, type }) => source === 'factory' && type === 'income')
  const record = factory + fen(({ source }) => source === 'work_auto')
  const attendance = fen(({ source }) => source === 'attendance')
  const work = record + attendance + fen(({ source }) => source === 'bonus')
  const side = fen(({ source, type }) => source === 'manual' && type === 'income')
  const expense = fen(({ type }) => type === 'expense')
  return {
    total: (work + side) / 100,
    expense: expense / 100,
    balance: (work + side - expense) / 100,
    side: side / 100,
    work: {
      total: work / 100,
      record: record / 100,
      attendance: attendance / 100,
      factory: factory / 100,
    },
  }
}
