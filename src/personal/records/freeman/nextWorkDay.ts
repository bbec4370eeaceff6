import { dayAfter } from '@/core/format/dates'

/** The day after the last record; undefined unless that record is from before today. */
export function nextWorkDay(last: string | undefined, today: string): string | undefined {
  const [day] = /^\d{4}-\d{2}-\d{2}/.exec(last ?? '') ?? []
  return day && day < today ? dayAfter(day) || undefined : undefined
}
