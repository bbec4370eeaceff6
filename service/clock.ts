const two = (part: number) => String(part).padStart(2, '0')

/** "2027-01-31" in local time. */
const dayOf = (moment: Date) =>
  `${moment.getFullYear()}-${two(moment.getMonth() + 1)}-${two(moment.getDate())}`

/** "2027-01-31 08:05:00" in local time. */
export const timestamp = (moment: Date) =>
  `${dayOf(moment)} ${two(moment.getHours())}:${two(moment.getMinutes())}:${two(moment.getSeconds())}`

/** The current local time, such as "2027-01-31 08:05:00". */
export const now = () => timestamp(new Date())
/** The local time `minutes` from now, or earlier if negative, such as "2027-01-31 08:05:00". */
export const minutesFromNow = (minutes: number) => timestamp(new Date(Date.now() + minutes * 60_000))
/** The current local date, such as "2027-01-31". */
export const today = () => dayOf(new Date())

/** The date `days` days later, or earlier if negative. */
export function addDays(day: string, days: number) {
  const [year, month, date] = day.split('-').map(Number)
  return dayOf(new Date(year!, month! - 1, date! + days))
}

/** Number of days from today to a date; negative if it's past. */
export const daysUntil = (day: string) => Math.round((Date.parse(day) - Date.parse(today())) / 86_400_000)

export const monthOf = (day: string) => day.slice(0, 7)

/** The Monday of a day's week. */
export const mondayOf = (day: string) => addDays(day, -((new Date(`${day}T00:00`).getDay() + 6) % 7))

/** The "YYYY-MM" month `by` months later, or earlier if negative. */
export function monthAfter(month: string, by = 1) {
  const [year, number] = month.split('-').map(Number)
  return monthOf(dayOf(new Date(year!, number! - 1 + by, 1)))
}

/** All "YYYY-MM" months from one date to another, both included. The first is always returned. */
export function monthsBetween(from: string, until: string) {
  const months = [monthOf(from)]
  while (months.at(-1)! < monthOf(until)) months.push(monthAfter(months.at(-1)!))
  return months
}

/** The last `count` "YYYY-MM" months up to the current or given one, oldest first. */
export const lastMonths = (count: number, until = monthOf(today())) =>
  Array.from({ length: count }, (_, index) => monthAfter(until, index + 1 - count))

/** The twelve "YYYY-MM" months of a year. */
export const monthsOfYear = (year: string | number) => lastMonths(12, `${year}-12`)

/** Every day of a "YYYY-MM" month. */
export function daysOfMonth(month: string) {
  const [year, number] = month.split('-').map(Number)
  const length = new Date(year!, number!, 0).getDate()
  return Array.from({ length }, (_, index) => `${month}-${two(index + 1)}`)
}

/** The last date of a "YYYY-MM" month. */
export const lastDayOf = (month: string) => daysOfMonth(month).at(-1)!
