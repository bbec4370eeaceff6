import { messagesApi } from '@/core/api/messages'
import type { MemoItem } from '@/core/model/messages'
import { useFormSheet } from '@/ui/forms/useFormSheet'

/**
 * Form for a new memo or, when opened with one, for editing it. A new reminder time reopens a completed memo.
 */
export const useMemoForm = () =>
  useFormSheet({
    name: 'memo',
    fields: (memo?: MemoItem) => ({
      title: memo?.title ?? '',
      content: memo?.content ?? '',
      tags: memo?.tags ?? '',
      remindAt: memo?.remind_at ?? '',
    }),
    wrong: ({ content }) => ({ content: !content.trim() && '请输入备忘内容' }),
    body: ({ title, content, tags, remindAt }, memo) => ({
      title: title.trim() || null,
      content: content.trim(),
      tags: tags || null,
      remind_at: remindAt || null,
      ...(memo && remindAt && remindAt !== memo.remind_at && { is_done: 0 as const }),
    }),
    send: messagesApi.createMemo,
    change: (edit, options, { id }) => messagesApi.updateMemo(id, edit, options),
    done: (memo) => (memo ? '已更新' : '备忘已创建'),
    failed: '操作失败',
  })
