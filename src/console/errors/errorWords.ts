import { formatDateTime } from '@/core/format/dates'
import type { ErrorLogEntry } from '@/core/model/console'
import type { StatusTable } from '@/ui/lists/StatusTag.vue'

/** Cuts a text after `most` characters and adds "...". Returns "-" if it is empty. */
export const cutText = (text: string | undefined, most: number) =>
  !text ? '-' : text.length > most ? `${text.slice(0, most)}...` : text

export const timeText = (moment?: string) => formatDateTime(moment) || '-'

/** The level of an error, for which responses use two names; undefined if it is missing. */
export const levelOf = ({ level, error_level }: ErrorLogEntry) => level ?? error_level

/** Labels and colours for the level of an error. */
export const LEVELS: StatusTable = {
  error: ['error', 'bad'],
  warn: ['warn', 'warn'],
  warning: ['warning', 'warn'],
}

/** Adds to each row its figure as a percentage of the largest one. */
export function withPercentOfLargest<Row>(rows: readonly Row[], figure: (row: Row) => number) {
  const largest = Math.max(1, ...rows.map(figure))
  return rows.map((row) => ({ ...row, percent: (figure(row) / largest) * 100 }))
}

const all = (label: string) => ({ value: '', label })

/** The filters of the error list by query parameter, with their options. An empty value selects all. */
export const FILTERS = {
  level: {
    label: '级别',
    options: [
      all('全部级别'),
      { value: 'error', label: 'Error' },
      { value: 'warning', label: 'Warn' },
      { value: 'info', label: 'Info' },
    ],
  },
  source: {
    label: '来源',
    options: [
      all('全部来源'),
      { value: 'frontend', label: '前端' },
      { value: 'backend', label: '后端' },
      { value: 'agent', label: 'Agent' },
      { value: 'guardian', label: '🛡 代码卫士' },
    ],
  },
  time: {
    label: '时间',
    options: [
      all('全部时间'),
      { value: 'today', label: '今天' },
      { value: 'week', label: '本周' },
      { value: 'month', label: '本月' },
    ],
  },
  resolved: {
    label: '状态',
    options: [all('全部状态'), { value: '0', label: '待处理' }, { value: '1', label: '已解决' }],
  },
}
