import { serviceNow } from '@/core/clock'
import { dayAfter, formatDate, readDate, weekdayLabel } from '@/core/format/dates'
import { groupBy } from '@/core/groupBy'
import type { BookkeepingTransaction } from '@/core/model/books/factoryBookkeeping'

type Dated = Pick<BookkeepingTransaction, 'created_at'> & { transaction_date?: string | null }

export const momentOf = ({ transaction_date, created_at }: Dated) => transaction_date || created_at

/** Today, yesterday, the weekday within this week from Sunday to Saturday, else the whole date. */
function dayLabel(moment: string, now: Date): string {
  const date = readDate(moment)
  if (!date) return moment
  const [day, today] = [formatDate(date), formatDate(now)]
  if (day === today) return '今天'
  if (day === dayAfter(today, -1)) return '昨天'
  const sunday = dayAfter(today, -now.getDay())
  if (day >= sunday && day < dayAfter(sunday, 7)) return `本周 · ${weekdayLabel(date)}`
  return `${date.getFullYear()}年${date.getMonth() + 1}月${date.getDate()}日`
}

/** The rows by day, each under its name, in the order in which they come. */
export const groupTransactionsByDay = <Row extends Dated>(rows: Row[], now = new Date(serviceNow())) =>
  groupBy(rows, (row) => dayLabel(momentOf(row), now))
