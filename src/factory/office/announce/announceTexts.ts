import { formatRelativeTime } from '@/core/format/relativeTime'
import { readList } from '@/core/http/readList'
import type { Announcement, SendTarget } from '@/core/model/office/announcements'

const audienceOf = ({ target_type, target_all, target_name }: Announcement) =>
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
