import { momentText } from '@/core/format/dates'
import type { OldCopy } from '@/core/http/copies'

/** Of when the figures on a page are, and whether they lack what was just entered. */
export const copyText = ({ at, isOvertaken }: OldCopy, now?: Date) =>
  `网络不稳，这是 ${momentText(new Date(at), now)} 的数据${isOvertaken ? '，之后记的还没算进来' : ''}`
