import type { MemoItem } from '@/core/model/messages'
import { memoReminderTitle } from '@/shell/notices/dueMemos'

type MemoWords = Pick<MemoItem, 'title' | 'content'>

const PREVIEW_LENGTH = 120

/** The title or, if there is none, the first line of the content. */
export const memoDisplayTitle = (memo: MemoWords) => memoReminderTitle(memo, '无标题')

/** The first lines of the content, without repeating the title; may be empty. */
export function memoPreviewText({ title, content }: MemoWords): string {
  const whole = (content ?? '').trim()
  const named = title?.trim() ?? ''
  const rest = !named
    ? whole.split(/\r?\n/).slice(1).join('\n').trim()
    : whole.startsWith(named)
      ? whole.slice(named.length).replace(/^\r?\n+/, '')
      : whole
  return rest.length > PREVIEW_LENGTH ? `${rest.slice(0, PREVIEW_LENGTH)}…` : rest
}

/** The memo's tags, which are stored as one text with commas. */
export const tagsOf = ({ tags }: Pick<MemoItem, 'tags'>) =>
  (tags ?? '')
    .split(/[,，]/)
    .map((tag) => tag.trim())
    .filter(Boolean)
