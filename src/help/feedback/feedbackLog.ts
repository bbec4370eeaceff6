import type { Feedback, FeedbackType } from '@/core/model/support'
import { localStore } from '@/platform/device/storage'

/** One feedback message that was written on this device. */
export interface FeedbackLogEntry extends Omit<Feedback, 'feedback_type'> {
  id: number
  feedback_type: FeedbackType
  /** "pending" if it couldn't be sent. It isn't sent again, but can be copied. */
  status: 'received' | 'pending'
  created_at: string
}

const KEY = 'tlx_feedback_log'
const MAX_ENTRIES = 50

export const FEEDBACK_TYPES: { value: FeedbackType; label: string }[] = [
  { value: 'feature', label: '功能建议' },
  { value: 'problem', label: '问题反馈' },
  { value: 'other', label: '其他' },
]
export const typeLabel = (type: string) => FEEDBACK_TYPES.find(({ value }) => value === type)?.label ?? type

/** The messages written on this device, newest first. Empty if none are stored. */
export function readFeedbackLog(): FeedbackLogEntry[] {
  const log = localStore.getJson<FeedbackLogEntry[]>(KEY)
  return Array.isArray(log) ? log : []
}

/**
 * Adds a message and returns the new log, newest first, with at most 50 messages. The returned log includes
 * the message even if it couldn't be stored.
 */
export function addToFeedbackLog(
  log: FeedbackLogEntry[],
  entry: Omit<FeedbackLogEntry, 'id' | 'created_at'>,
): FeedbackLogEntry[] {
  const now = new Date()
  const longer = [{ ...entry, id: now.getTime(), created_at: now.toISOString() }, ...log].slice(
    0,
    MAX_ENTRIES,
  )
  localStore.setJson(KEY, longer)
  return longer
}

const asMessage = (type: string, content: string) => `【${typeLabel(type)}】${content}`

/**
 * The text that users can copy and send themselves: the message in the form, or else the newest one if it
 * couldn't be sent. Empty if there is neither.
 */
export function textToCopy(type: string, content: string, [newest]: FeedbackLogEntry[]) {
  if (content.trim()) return asMessage(type, content.trim())
  return newest?.status === 'pending' ? asMessage(newest.feedback_type, newest.content) : ''
}
