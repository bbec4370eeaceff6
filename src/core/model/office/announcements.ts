import type { Flag } from '../user'

type Id = number | string

/** A notice to all staff, or to chosen teams. */
export interface Announcement {
  id: Id
  title: string
  content: string
  sender_id?: Id
  creator_name?: string | null
  created_at?: string
  target_all?: Flag
  /** "all" if `target_all` is set, otherwise "group". */
  target_type?: string
  /** The recipients as text. */
  target_name?: string
  read_count?: number
  total_target_count?: number
  /** Whether the user has read it. */
  is_read?: boolean
  target_groups?: Id[]
  read_users?: AnnouncementReader[]
}

export interface AnnouncementReader {
  user_id: Id
  name: string | null
  user_name: string | null
  avatar: string | null
  read_at: string | null
}

export interface AnnouncementReadStats {
  /** Number of recipients. */
  total: number
  read: number
  unread: number
}

export interface NewAnnouncement {
  title: string
  content: string
  target_all: 0 | 1
  target_group_ids: Id[]
}

/** A team to which the user may send announcements. */
export interface SendTarget {
  id: number
  name: string
  member_count?: number
  children?: SendTarget[]
}

/** A team's day: which members have reported output, and the team's announcements. */
export interface TeamWorkbench {
  group: { id: number; name: string; leader_id?: number | null }
  members: Array<{ user_id: number; nickname: string; avatar?: string | null; has_reported: boolean }>
  announcements: Array<
    Pick<Announcement, 'id' | 'title' | 'content' | 'created_at' | 'is_read'> & {
      sender_name?: string | null
    }
  >
  stats: { member_count: number; reported_count: number }
}
