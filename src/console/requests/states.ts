import { readDate } from '@/core/format/dates'
import type { StatusTable } from '@/ui/lists/StatusTag.vue'

/** Labels and colours for the status of a feature that users have asked for. */
export const REQUEST_STATES: StatusTable = {
  new: ['新需求', 'bad'],
  reviewed: ['已查看', 'warn'],
  planned: ['计划中', 'info'],
  done: ['已完成', 'good'],
  declined: ['不考虑'],
}

/** Labels and colours for the status of a support ticket. */
export const TICKET_STATES: StatusTable = {
  open: ['待处理', 'bad'],
  in_progress: ['处理中', 'info'],
  pending_customer: ['等待用户', 'warn'],
  resolved: ['已解决', 'good'],
  closed: ['已关闭'],
}

/** Labels and colours for the priority of a support ticket. */
export const PRIORITIES: StatusTable = {
  urgent: ['紧急', 'bad'],
  high: ['高', 'warn'],
  normal: ['普通', 'info'],
  low: ['低'],
}

/** The label of a status code, or the code itself if it is unknown. */
export const statusLabel = (table: StatusTable, code: string) => table[code]?.[0] ?? code

const DUE = new Intl.DateTimeFormat('zh-CN', {
  year: 'numeric',
  month: 'numeric',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
  second: '2-digit',
  hourCycle: 'h23',
})

/** Formats when a ticket is due, such as "2027/1/31 08:05:00". Returns "-" if there is none. */
export function ticketDueText(value?: string | null) {
  const date = readDate(value)
  return date ? DUE.format(date) : '-'
}
