import { todayIsoDate } from '@/core/format/dates'
import { confirmed } from '@/ui/forms/ask'

/**
 * Whether to save output for this day: true for today. For a past day, the worker has to confirm, because the
 * boss is notified.
 */
export const confirmPastDay = async (day: string) =>
  day === todayIsoDate() ||
  confirmed({
    title: '补记确认',
    message: `你正在补记 ${day} 的产量数据，本次补记将通知老板。`,
    confirm: '确认提交',
    danger: true,
  })
