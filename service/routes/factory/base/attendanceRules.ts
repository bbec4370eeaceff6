import { type AttendanceRules, USUAL_WORK_DAYS } from '../../../../src/core/model/people/attendance'
import type { StoredForm } from '../../../database'
import { type Books, ownRows } from './shared'

declare module '../../../database' {
  interface Kinds {
    attendance_rules: StoredForm<AttendanceRules, Rules>
  }
}

/** Working hours, the tolerated minutes of arriving late and leaving early, and the fines in yuan. */
export type Rules = {
  work_start: string
  work_end: string
  /** Days of the week, Monday as 1. Absences are only counted on these days. */
  work_days: string
  late_threshold: number
  early_threshold: number
  late_fine: number
  early_fine: number
  absent_fine: number
}
export const DEFAULT_RULES: Rules = {
  work_start: '08:00:00',
  work_end: '17:00:00',
  work_days: USUAL_WORK_DAYS,
  late_threshold: 5,
  early_threshold: 5,
  late_fine: 0,
  early_fine: 0,
  absent_fine: 0,
}

/** The rules that the factory has saved, with defaults for missing fields; undefined if there are none. */
export function ownRules(books: Books) {
  const [rules] = ownRows(books, 'attendance_rules')
  return rules && { ...DEFAULT_RULES, ...rules }
}
/** The current attendance rules; `DEFAULT_RULES` if the factory hasn't saved any. */
export const rulesOf = (books: Books): Rules => ownRules(books) ?? DEFAULT_RULES

/**
 * The rules at the end of the given day, so that later changes don't affect it. Before the factory saved any,
 * `DEFAULT_RULES`.
 */
export function rulesOn(books: Books, day: string): Rules {
  const [rules] = ownRows(books, 'attendance_rules')
  if (!rules || rules.created_at.slice(0, 10) > day) return DEFAULT_RULES
  return {
    ...DEFAULT_RULES,
    ...books.db.asOf('attendance_rules', rules.id, Date.parse(`${day}T23:59:59.999`)),
  }
}
