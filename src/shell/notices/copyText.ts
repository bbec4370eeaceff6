import { momentText } from '@/core/format/dates'
import type { OldCopy } from '@/core/http/copies'
import { missingReason } from '@/core/http/errors'

/** Of when the figures on a page are, whether they lack what was just entered, and that something failed to load. */
export function copyText(copy?: OldCopy, failure?: unknown, now?: Date): string {
  const parts = [
    copy && `这是 ${momentText(new Date(copy.at), now)} 的数据`,
    copy?.isOvertaken && '之后记的还没算进来',
    failure && '有些内容没有加载出来',
  ].filter(Boolean)
  return parts.length ? [missingReason(failure), ...parts].join('，') : ''
}
