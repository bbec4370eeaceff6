import { isPercent, readTyped } from '@/core/format/typedNumber'
import { formatDateTime } from '@/core/format/dates'
import type { PromoterProgrammeSettings } from '@/core/model/console'

/** A fraction as it is typed, in per cent, without the noise of binary fractions: 0.29 is "29". */
export const percentText = (fraction: number) => String(Number((fraction * 100).toFixed(4)))

export const fractionOf = (percent: string) => Number((readTyped(percent) / 100).toFixed(6))

export const wrongPercent = (percent: string) => !isPercent(percent) && '请输入 0 到 100 之间的比例'

/** As a date-and-time field holds it: "2027-01-31T08:00". */
export const inputMoment = (stored?: string | null) => (stored ?? '').replace(' ', 'T').slice(0, 16)

type Window = Pick<PromoterProgrammeSettings, 'activity_active' | 'activity_start_at' | 'activity_end_at'>

/** What the programme does on these terms. Local moments in one form compare as texts. */
export function programmeState(
  { activity_active, activity_start_at: start, activity_end_at: end }: Window,
  now = new Date(),
) {
  const moment = formatDateTime(now).replace(' ', 'T')
  if (!activity_active) return 'off'
  if (start && moment < start) return 'ahead'
  if (end && moment > end) return 'over'
  return 'on'
}
