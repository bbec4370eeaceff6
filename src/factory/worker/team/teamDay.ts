import { serviceNow } from '@/core/clock'
import { readDate, shortDayText } from '@/core/format/dates'
import type { TeamWorkbench } from '@/core/model/office/announcements'
import { formatRelativeTime } from '@/core/format/relativeTime'

/** Percentage of members who have reported output, as a whole number; 0 for a team without members. */
export function reportRate(stats?: TeamWorkbench['stats']): number {
  const { member_count = 0, reported_count = 0 } = stats ?? {}
  return member_count ? Math.round((reported_count / member_count) * 100) : 0
}

const DAY_MS = 86_400_000

/** How long ago a notice was published, or its date after more than a day. */
export function announcedText(moment?: string, now = new Date(serviceNow())): string {
  const then = readDate(moment)
  const isOld = then && now.getTime() - then.getTime() >= DAY_MS
  return isOld ? shortDayText(then) : formatRelativeTime(moment, now)
}
