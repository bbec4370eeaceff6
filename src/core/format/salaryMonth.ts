import { factoryToday, monthOf } from './dates'

/** "YYYY-MM": the month that is being earned now. It begins in Shanghai, wherever the device is. */
export const currentSalaryMonth = (moment?: Date) => factoryToday(moment).slice(0, 7)

/** Year and month as a picker holds them; the present ones for what is no month. */
export function salaryMonthPickerValue(month: string): [year: string, month: string] {
  const known = /^\d{4}-(0[1-9]|1[0-2])$/.test(month) ? month : monthOf()
  return [known.slice(0, 4), known.slice(5)]
}
