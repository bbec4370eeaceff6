import { dayAfter, mondayOf, monthAfter, todayIsoDate } from './dates'

/** From one day to another, both of them included. */
export interface Days {
  start: string
  end: string
}

const firstOf = (month: string) => `${month}-01`

/** The stretches of days that pages offer, as of today. A week begins on Monday. */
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
export const daysOfPeriod = (period: Period, today = todayIsoDate()): Days => PERIODS[period].days(today)

/** As choices of a page: what each is, and its name. */
export const periodChoices = <Chosen extends Period>(...periods: Chosen[]) =>
  periods.map((value) => ({ value, label: periodName(value) }))
