import { dayAfter, mondayOf, monthAfter, todayIsoDate } from './dates'

/** A range of days, including both ends. */
export interface Days {
  start: string
  end: string
}

const firstOf = (month: string) => `${month}-01`

/** The periods that pages offer, relative to today. Weeks start on Monday. */
const PERIODS = {
  today: { name: '今天', days: (today: string): Days => ({ start: today, end: today }) },
  yesterday: { name: '昨天', days: (today: string) => PERIODS.today.days(dayAfter(today, -1)) },
  week: { name: '本周', days: (today: string): Days => ({ start: mondayOf(today), end: today }) },
  month: { name: '本月', days: (today: string): Days => ({ start: firstOf(today.slice(0, 7)), end: today }) },
  lastMonth: {
    name: '上月',
    days(today: string): Days {
      const month = today.slice(0, 7)
      return { start: firstOf(monthAfter(month, -1)), end: dayAfter(firstOf(month), -1) }
    },
  },
  year: {
    name: '本年',
    days: (today: string): Days => ({ start: `${today.slice(0, 4)}-01-01`, end: today }),
  },
}
export type Period = keyof typeof PERIODS

const periodName = (period: Period) => PERIODS[period].name
/** The first and last day of a period. The current week, month and year end today. */
export const daysOfPeriod = (period: Period, today = todayIsoDate()): Days => PERIODS[period].days(today)

export const periodChoices = <Chosen extends Period>(...periods: Chosen[]) =>
  periods.map((value) => ({ value, label: periodName(value) }))
