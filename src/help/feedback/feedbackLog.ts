import type { Feedback, FeedbackType } from '@/core/model/support'
import { localStore } from '@/platform/device/storage'

/** What was written to the operators from this device, newest first. */
export interface FeedbackLogEntry extends Omit<Feedback, 'feedback_type'> {
  id: number
  feedback_type: FeedbackType
  /** "pending": it never arrived, and can only be copied from here. */
  status: 'received' | 'pending'
  created_at: string
}

const KEY = 'tlx_feedback_log'
const KEPT = 50

export const FEEDBACK_TYPES: { value: FeedbackType; label: string }[] = [
  { value: 'feature', label: '功能建议' },
  { value: 'problem', label: '问题反馈' },
  { value: 'other', label: '其他' },
]
export const typeLabel = (type: string) => FEEDBACK_TYPES.find(({ value }) => value === type)?.label ?? type

export function readFeedbackLog(): FeedbackLogEntry[] {
  const log = localStore.getJson<FeedbackLogEntry[]>(KEY)
  return Array.isArray(log) ? log : []
}

/** The log with what was just written; a device that keeps nothing still shows it for this visit. */
export function addToFeedbackLog(
  log: FeedbackLogEntry[],
  entry: Omit<FeedbackLogEntry, 'id' | 'created_at'>,
): FeedbackLogEntry[] {
  const now = new Date()
  const longer = [{ ...entry, id: now.getTime(), created_at: now.toISOString() }, ...log].slice(0, KEPT)
  localStore.setJson(KEY, longer)
  return longer
}

const asMessage = (type: string, content: string) => `【${typeLabel(type)}】${content}`

/** What can be sent by hand: the message in the form, else the one that has just failed to arrive. */
export function textToCopy(type: string, content: string, [newest]: FeedbackLogEntry[]) {
  if (content.trim()) return asMessage(type, content.trim())
  return newest?.status === 'pending' ? asMessage(newest.feedback_type, newest.content) : ''
}
