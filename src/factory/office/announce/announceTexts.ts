import { formatRelativeTime } from '@/core/format/relativeTime'
import { readList } from '@/core/http/readList'
import type { Announcement, SendTarget } from '@/core/model/office/announcements'

const audienceOf = ({ target_type, target_all, target_name }: Announcement) =>
  target_type === 'all' || Number(target_all) === 1 ? '全员' : (target_name ?? '')

/** Sender, recipients and time in one line. */
export const originOf = (announcement: Announcement) =>
  [announcement.creator_name || '系统', audienceOf(announcement), formatRelativeTime(announcement.created_at)]
    .filter(Boolean)
    .join(' · ')

interface Team {
  id: number
  name: string
  /** Level in the tree of teams, 0 for the top. */
  depth: number
}

/**
 * The teams in the response of `announceApi.sendTargets`, as a flat list in which each team is followed by
 * those below it.
 */
export function teamsOf(response: unknown): Team[] {
  const walk = (targets: SendTarget[], depth: number): Team[] =>
    targets.flatMap(({ id, name, children = [] }) => [{ id, name, depth }, ...walk(children, depth + 1)])
  const { targets } = Object(response) as { targets?: SendTarget[] }
  return walk(targets ?? readList<SendTarget>(response), 0)
}
