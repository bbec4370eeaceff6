import { dayText } from '@/core/format/dates'
import { sumYuan, yuanText } from '@/core/format/money'
import type {
  BookkeepingBalance,
  BookkeepingItem,
  BookkeepingMonth,
  BookkeepingStats,
  BorrowingEntry,
} from '@/core/model/bookkeeping'
import type { IndependentStats } from '@/core/model/independent'

const yuanOf = (value: unknown) => Number(value) || 0
const sum = (...yuan: unknown[]) => sumYuan(yuan)

/** Whether an amount is worth showing: at least one fen, so never if it is negative. */
export const hasAmount = (yuan: unknown) => yuanOf(yuan) > 0.009

const fromWork = ({ type, source }: BookkeepingItem) =>
  type === 'income' && (source === 'work_auto' || source === 'salary_paid')

/**
 * The month's figures in yuan, 0 where unknown. If the service doesn't split the income, it is calculated
 * from the entries.
 */
export function figuresOf(
  list: Partial<BookkeepingMonth>,
  { breakdown, current_balance, month_attendance_wage }: BookkeepingStats,
  balance: Partial<BookkeepingBalance>,
) {
  const booked = (list.days ?? []).flatMap(({ items }) => items ?? []).filter(fromWork)
  const record = breakdown?.work?.record ?? sum(...booked.map(({ amount }) => amount))
  const attendance = breakdown ? breakdown.work?.attendance : month_attendance_wage
  const side = breakdown?.side ?? sum(list.month_income, -yuanOf(record))
  const expense = breakdown?.expense ?? list.month_expense
  const total = breakdown?.total ?? sum(record, side, attendance)
  const work = yuanOf(breakdown?.work?.total ?? sum(record, attendance))
  return {
    /** Wages in the ledger, except attendance wages and bonuses. */
    record: yuanOf(record),
    /** The part of `record` that factories paid. */
    factory: yuanOf(breakdown?.work?.factory),
    attendance: yuanOf(attendance),
    bonus: sum(work, -yuanOf(record), -yuanOf(attendance)),
    work,
    side: yuanOf(side),
    total: yuanOf(total),
    expense: yuanOf(expense),
    balance: yuanOf(breakdown?.balance ?? sum(total, -yuanOf(expense))),
    /** The balance of all months. */
    everything: yuanOf(current_balance) || yuanOf(balance.current_balance),
    initial: yuanOf(balance.initial_balance),
    settledAttendance: yuanOf(balance.attendance_wage),
  }
}
type BillFigures = ReturnType<typeof figuresOf>

/** Wages earned by the month's work, paid or not, in yuan. */
export const wageDue = ({ pending_amount, piece_amount, fixed_amount }: Partial<IndependentStats>) =>
  yuanOf(pending_amount ?? sum(piece_amount, fixed_amount))

/** Wages earned minus wages recorded in the ledger; negative if more was recorded. */
export const wageGap = (due: number, { record }: BillFigures) => sum(due, -record)

/** Totals of money lent and borrowed, without the amounts already repaid. */
export const outstandingLoans = (entries: BorrowingEntry[]) => {
  const open = (wanted: BorrowingEntry['type']) =>
    entries
      .filter(({ type, status }) => type === wanted && status !== '已结清')
      .map(({ amount, open_amount }) => open_amount ?? amount)
  return { lent: sum(...open('借出')), borrowed: sum(...open('借入')) }
}

const chinaDay = new Intl.DateTimeFormat('sv', { timeZone: 'Asia/Shanghai' })

/** Text that begins with a date keeps that date; any other timestamp becomes its day in China. */
function dayOf(date: unknown): string {
  const text = String(date ?? '').trim()
  if (!text || /^\d{4}-\d{2}-\d{2}/.test(text)) return text.slice(0, 10)
  const moment = new Date(date as string | number)
  return Number.isNaN(moment.getTime()) ? text.slice(0, 10) : chinaDay.format(moment)
}

/** A ledger entry with its day, YYYY-MM-DD. */
export type BillEntry = BookkeepingItem & { day: string }

/** The newest five entries of the month. */
export const latestEntries = ({ days }: Partial<BookkeepingMonth>): BillEntry[] =>
  (days ?? [])
    .flatMap(({ date, items }) => (items ?? []).map((item) => ({ ...item, day: dayOf(date) })))
    .sort((a, b) => b.day.localeCompare(a.day) || yuanOf(b.id) - yuanOf(a.id))
    .slice(0, 5)

const SOURCES: Record<string, string> = { work_auto: '记工自动', salary_paid: '工资发放' }

/** The category and note of an entry. */
export const titleOf = ({ category_name, note }: BillEntry) =>
  [category_name, note].filter(Boolean).join(' · ')
/** The day and source of an entry. Without a known source, it was entered by hand. */
export const detailOf = ({ day, source = '' }: BillEntry) =>
  `${dayText(day) || day} · ${SOURCES[source] ?? '手动记录'}`

export const entryAriaLabel = (entry: BillEntry) =>
  [
    entry.category_name,
    entry.note && `备注 ${entry.note}`,
    dayText(entry.day) || entry.day,
    SOURCES[entry.source ?? ''] ?? '手动记录',
    `${entry.type === 'income' ? '收入' : '支出'} ${yuanText(entry.amount)}`,
    entry.work_record_id && '点击查看详情',
  ]
    .filter(Boolean)
    .join('，')
