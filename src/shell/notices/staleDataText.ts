import { momentText } from '@/core/format/dates'
import type { OldCopy } from '@/core/http/copies'
import { missingReason } from '@/core/http/errors'

/**
 * Text about old or missing data on a page: its time, whether it lacks the latest entries, and whether
 * anything failed to load. Empty if all data is current.
 */
export function staleDataText(copy?: OldCopy, failure?: unknown, now?: Date): string {
  const parts = [
    copy && `这是 ${momentText(new Date(copy.at), now)} 的数据`,
    copy?.isOutdated && '之后记的还没算进来',
    failure && '有些内容没有加载出来',
  ].filter(Boolean)
  return parts.length ? [missingReason(failure), ...parts].join('，') : ''
}
