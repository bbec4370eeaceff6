import type { Flag } from './user'

/** The user's reply to an invitation to join a factory. */
export type InviteDecision = 'accept' | 'reject'

/** A message in the user's message centre. */
export interface NotificationItem {
  id: number
  /** "employment_invite": `content` is the JSON text of an invitation to join a factory. */
  type: string
  title: string
  summary: string
  content: string
  created_at: string
  is_read: Flag
  /** The user's reply to the invitation. Lists of messages don't include it. */
  invite_answer?: InviteDecision
}

export interface MemoItem {
  id: number
  title: string | null
  content: string
  tags: string | null
  /** Local date and time; null for no reminder. */
  remind_at: string | null
  is_done: Flag
  created_at: string
}

/** A notice from the platform's operators to all users. */
export interface PlatformNotice {
  id?: number
  title?: string
  content?: string
}
