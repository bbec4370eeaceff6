import { formatTimeShort, readDate } from '@/core/format/dates'
import { readList } from '@/core/http/readList'
import type { Announcement, SendTarget } from '@/core/model/office/announcements'

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/** How long ago, as people say it; the day itself once that is long past. */
export function formatRelativeTime(moment: string | null | undefined, now = new Date()): string {
  const date = readDate(moment)
  if (!date) return ''
  const elapsed = now.getTime() - date.getTime()
  if (elapsed < MINUTE) return '刚刚'
  if (elapsed < HOUR) return `${Math.floor(elapsed / MINUTE)}分钟前`
  if (elapsed < DAY) return `${Math.floor(elapsed / HOUR)}小时前`
  if (elapsed < 2 * DAY) return `昨天 ${formatTimeShort(date)}`
  const day = `${date.getMonth() + 1}/${date.getDate()}`
  return date.getFullYear() === now.getFullYear()
    ? `${day} ${formatTimeShort(date)}`
    : `${date.getFullYear()}/${day}`
}

export const audienceOf = ({ target_type, target_all, target_name }: Announcement) =>
  target_type === 'all' || Number(target_all) === 1 ? '全员' : (target_name ?? '')

/** Sender, addressees and time in one line. */
export const originOf = (announcement: Announcement) =>
  [announcement.creator_name || '系统', audienceOf(announcement), formatRelativeTime(announcement.created_at)]
    .filter(Boolean)
    .join(' · ')

interface Team {
  id: number
  name: string
  /** How far below the top it stands. */
  depth: number
}

/** The teams one may speak to, each before those that belong to it. */
export function teamsOf(answer: unknown): Team[] {
  const walk = (targets: SendTarget[], depth: number): Team[] =>
    targets.flatMap(({ id, name, children = [] }) => [{ id, name, depth }, ...walk(children, depth + 1)])
  const { targets } = Object(answer) as { targets?: SendTarget[] }
  return walk(targets ?? readList<SendTarget>(answer), 0)
}
