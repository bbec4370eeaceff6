import { factoryToday, monthOf } from './dates'

/** The current salary month as YYYY-MM, by the date in China. */
export const currentSalaryMonth = (moment?: Date) => factoryToday(moment).slice(0, 7)

/** Year and month for a month picker; the device's current month if the text isn't a valid one. */
export function salaryMonthPickerValue(month: string): [year: string, month: string] {
  const known = /^\d{4}-(0[1-9]|1[0-2])$/.test(month) ? month : monthOf()
  return [known.slice(0, 4), known.slice(5)]
}
