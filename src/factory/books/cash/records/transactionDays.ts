import { serviceNow } from '@/core/clock'
import { dayAfter, formatDate, readDate, weekdayLabel } from '@/core/format/dates'
import { daysOfPeriod } from '@/core/format/periods'
import { groupBy } from '@/core/groupBy'
import type { BookkeepingTransaction } from '@/core/model/books/cash'

type Dated = Pick<BookkeepingTransaction, 'created_at'> & { transaction_date?: string | null }

/** Date of an entry, or the time of its creation if it has none. */
export const momentOf = ({ transaction_date, created_at }: Dated) => transaction_date || created_at

/** Label of a day: today, yesterday, the weekday within this week, or the date. */
function dayLabel(moment: string, now: Date): string {
  const date = readDate(moment)
  if (!date) return moment
  const [day, today] = [formatDate(date), formatDate(now)]
  if (day === today) return '今天'
  if (day === dayAfter(today, -1)) return '昨天'
  const { start } = daysOfPeriod('week', today)
  if (day >= start && day < dayAfter(start, 7)) return `本周 · ${weekdayLabel(date)}`
  return `${date.getFullYear()}年${date.getMonth() + 1}月${date.getDate()}日`
}

/** Map of the entries by the label of their day, such as "今天", in their original order. */
export const groupTransactionsByDay = <Row extends Dated>(rows: Row[], now = new Date(serviceNow())) =>
  groupBy(rows, (row) => dayLabel(momentOf(row), now))
