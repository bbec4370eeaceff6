import { serviceNow } from '../clock'

type DateLike = Date | string | number | null | undefined

/**
 * Parses a date; undefined if it is invalid. The service sends local times, with a space or a "T" before the
 * time. A date without a time is midnight in local time, where `new Date` would assume UTC.
 */
export function readDate(value: DateLike): Date | undefined {
  if (value == null || value === '') return undefined
  const date =
    typeof value === 'string'
      ? new Date(
          value
            .trim()
            .replace(/^(\d{4}-\d{2}-\d{2})(?:[ T](.+))?$/, (_, day, time) => `${day}T${time ?? '00:00'}`),
        )
      : new Date(value)
  return Number.isNaN(date.getTime()) ? undefined : date
}

const two = (number: number) => String(number).padStart(2, '0')
const dayOf = (date: Date) =>
  `${String(date.getFullYear()).padStart(4, '0')}-${two(date.getMonth() + 1)}-${two(date.getDate())}`
const timeOf = (date: Date) => `${two(date.getHours())}:${two(date.getMinutes())}`

/** YYYY-MM-DD. Today's date if `value` is undefined, and an empty string if it is null or invalid. */
export function formatDate(value: DateLike = serviceNow()): string {
  const date = readDate(value)
  return date ? dayOf(date) : ''
}

/** Today's date in the device's time zone, as YYYY-MM-DD. */
export const todayIsoDate = () => formatDate()

const shanghaiDay = new Intl.DateTimeFormat('sv-SE', { timeZone: 'Asia/Shanghai' })
/** The date in China as YYYY-MM-DD, wherever the device is: today's, or that of `moment`. */
export const factoryToday = (moment?: Date) => shanghaiDay.format(moment ?? serviceNow())

/** The current time in the format of a `datetime-local` input. */
export function nowLocalInputValue(): string {
  const now = new Date(serviceNow())
  return `${dayOf(now)}T${timeOf(now)}`
}

/** 2027年1月5日 08:05. Text that isn't a date is returned unchanged. */
export function formatDateTimeChinese(value: DateLike): string {
  const date = readDate(value)
  if (!date) return String(value ?? '')
  return `${date.getFullYear()}年${date.getMonth() + 1}月${date.getDate()}日 ${timeOf(date)}`
}

/** YYYY-MM-DD hh:mm, without the time if that is midnight. Text that isn't a date is returned unchanged. */
export function formatDateTimeShort(value: DateLike): string {
  const date = readDate(value)
  if (!date) return String(value ?? '')
  return timeOf(date) === '00:00' ? dayOf(date) : `${dayOf(date)} ${timeOf(date)}`
}

/** YYYY-MM-DD hh:mm. Of text that isn't a date, the first 16 characters are returned. */
export function formatDateTime(value: DateLike): string {
  const date = readDate(value)
  if (!date)
    return String(value ?? '')
      .replace('T', ' ')
      .slice(0, 16)
  return `${dayOf(date)} ${timeOf(date)}`
}

/** 08:05; empty for an invalid date. */
export function formatTimeShort(value: DateLike): string {
  const date = readDate(value)
  return date ? timeOf(date) : ''
}

/** The month of a date as YYYY-MM, by default the current one. */
export const monthOf = (date = new Date(serviceNow())) => dayOf(date).slice(0, 7)

/** The current year, or that of a date. */
export const currentYear = (date = new Date(serviceNow())) => date.getFullYear()

/** The month `by` months after "YYYY-MM", or before it if `by` is negative. */
export function monthAfter(month: string, by = 1): string {
  const { year, month: number } = yearAndMonth(month)
  return monthOf(new Date(year, number - 1 + by, 1))
}

/** Year and month as numbers, from "YYYY-MM" or "YYYY-MM-DD". */
export function yearAndMonth(date: string) {
  const [year = 0, month = 1] = date.split('-').map(Number)
  return { year, month }
}

/** 2027年1月 for "2027-01". */
export const monthText = (month: string) => month.replace(/^(\d+)-0?(\d+).*$/, '$1年$2月')

/** The day `by` days after "YYYY-MM-DD", or before it if `by` is negative; empty if the day is invalid. */
export function dayAfter(day: string, by = 1): string {
  const date = readDate(day)
  date?.setDate(date.getDate() + by)
  return formatDate(date ?? null)
}

/** The Monday of a day's week. */
export const mondayOf = (day: string) => dayAfter(day, -(((readDate(day)?.getDay() ?? 1) + 6) % 7))

/** 1月5日; empty for an invalid date. */
export function shortDayText(value: DateLike): string {
  const date = readDate(value)
  return date ? `${date.getMonth() + 1}月${date.getDate()}日` : ''
}

const HALF_YEAR = 182 * 24 * 3_600_000
/**
 * 1月5日, or 2027年1月5日 if the day is more than half a year away and could be mistaken. Text that isn't a
 * date is returned unchanged.
 */
export function listDayText(value: DateLike): string {
  const date = readDate(value)
  if (!date) return String(value ?? '')
  const isFar = Math.abs(date.getTime() - new Date(serviceNow()).getTime()) > HALF_YEAR
  return (isFar ? `${date.getFullYear()}年` : '') + shortDayText(date)
}

/** 1月 for "2027-01", or 2027年1月 if the month is more than half a year away. */
export const listMonthText = (month: string) => listDayText(`${month}-15`).replace(/\d+日$/, '')

/** 1月5日 08:05, with the year like `listDayText`. */
export function listMomentText(value: DateLike): string {
  const date = readDate(value)
  return date ? `${listDayText(date)} ${timeOf(date)}` : String(value ?? '')
}

/** 1/5 08:05; empty for an invalid date. */
export function slashMomentText(value: DateLike): string {
  const date = readDate(value)
  return date ? `${date.getMonth() + 1}/${date.getDate()} ${timeOf(date)}` : ''
}

/** 周二; empty for an invalid date. */
export function weekdayLabel(value: DateLike): string {
  const date = readDate(value)
  return date ? `周${'日一二三四五六'[date.getDay()]}` : ''
}

/** 1月5日 周二; empty for an invalid date. */
export const dayText = (value: DateLike) =>
  [shortDayText(value), weekdayLabel(value)].filter(Boolean).join(' ')

/** 14:05 if the moment is today, otherwise 12月31日 14:05. */
export function momentText(moment: Date, now = new Date()): string {
  const time = timeOf(moment)
  return dayOf(moment) === dayOf(now) ? time : `${shortDayText(moment)} ${time}`
}
