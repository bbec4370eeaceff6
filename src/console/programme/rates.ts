import { serviceNow } from '@/core/clock'
import { isPercent, readTyped } from '@/core/format/typedNumber'
import { formatDateTime } from '@/core/format/dates'
import type { PromoterProgrammeSettings } from '@/core/model/console'

/** Returns a fraction as a percentage for an input, without rounding errors: 0.29 becomes "29". */
export const percentText = (fraction: number) => String(Number((fraction * 100).toFixed(4)))

/**
 * Converts a typed percentage to a fraction: "29" becomes 0.29. Returns 0 for an empty text and NaN for an
 * invalid one.
 */
export const fractionOf = (percent: string) => Number((readTyped(percent) / 100).toFixed(6))

/** The error text for an invalid percentage, or false. */
export const percentError = (percent: string) => !isPercent(percent) && '请输入 0 到 100 之间的比例'

/**
 * Returns a stored moment as the value of a date-and-time input: "2027-01-31T08:00". Empty if there is none.
 */
export const inputMoment = (stored?: string | null) => (stored ?? '').replace(' ', 'T').slice(0, 16)

type Window = Pick<PromoterProgrammeSettings, 'activity_active' | 'activity_start_at' | 'activity_end_at'>

/** The programme's state: switched off, not started yet ("ahead"), ended ("over") or running ("on"). */
export function programmeState(
  { activity_active, activity_start_at: start, activity_end_at: end }: Window,
  now = new Date(serviceNow()),
) {
  const moment = formatDateTime(now).replace(' ', 'T')
  if (!activity_active) return 'off'
  if (start && moment < start) return 'ahead'
  if (end && moment > end) return 'over'
  return 'on'
}
