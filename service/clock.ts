const two = (part: number) => String(part).padStart(2, '0')

/** "2027-01-31" in local time. */
const dayOf = (moment: Date) =>
  `${moment.getFullYear()}-${two(moment.getMonth() + 1)}-${two(moment.getDate())}`

/** "2027-01-31 08:05:00" in local time. */
export const timestamp = (moment: Date) =>
  `${dayOf(moment)} ${two(moment.getHours())}:${two(moment.getMinutes())}:${two(moment.getSeconds())}`

export const now = () => timestamp(new Date())
export const minutesFromNow = (minutes: number) => timestamp(new Date(Date.now() + minutes * 60_000))
export const today = () => dayOf(new Date())

/** The day so many days after (or, below zero, before) the given one. */
export function addDays(day: string, days: number) {
  const [year, month, date] = day.split('-').map(Number)
  return dayOf(new Date(year!, month! - 1, date! + days))
}

export const monthOf = (day: string) => day.slice(0, 7)

/** The "YYYY-MM" month after the given one. */
export const monthAfter = (month: string) => addDays(`${month}-28`, 4).slice(0, 7)

/** Every "YYYY-MM" month that has one of these days. */
export function monthsBetween(from: string, until: string) {
  const months = [monthOf(from)]
  while (months.at(-1)! < monthOf(until)) months.push(monthAfter(months.at(-1)!))
  return months
}

/** So many "YYYY-MM" months up to this one, oldest first. */
export function lastMonths(count: number) {
  const [year, month] = today().split('-').map(Number)
  return Array.from({ length: count }, (_, index) =>
    dayOf(new Date(year!, month! - count + index, 1)).slice(0, 7),
  )
}

/** Every day of a "YYYY-MM" month. */
export function daysOfMonth(month: string) {
  const [year, number] = month.split('-').map(Number)
  const length = new Date(year!, number!, 0).getDate()
  return Array.from({ length }, (_, index) => `${month}-${two(index + 1)}`)
}
