import type { Router } from 'vue-router'
import { messagesApi } from '@/core/api/messages'
import { serviceNow } from '@/core/clock'
import { formatDateTimeChinese, readDate } from '@/core/format/dates'
import { currentToken } from '@/core/http/client'
import { isDegraded } from '@/core/http/degraded'
import { errorText } from '@/core/http/errors'
import { readList } from '@/core/http/readList'
import type { MemoItem } from '@/core/model/messages'
import { ask } from '@/ui/forms/ask'
import { hasOpenLayer } from '@/ui/overlays/layers'
import { toast } from '@/ui/overlays/toast'

const DUE_MEMO_INTERVAL_MS = 30_000

/**
 * Memos that were already shown, with their reminder time. After a reload of the page they may be shown
 * again.
 */
const shownMemoIds = new Map<number, MemoItem['remind_at']>()

let isChecking = false

/**
 * Returns the memos whose reminder time has come and which weren't shown yet. Empty if only a cached list is
 * available, because it may be out of date.
 */
export async function listDueMemos(): Promise<MemoItem[]> {
  const response = await messagesApi.getMemos({ done: '0', page: 1, pageSize: 50 })
  // A cached response may contain memos that were completed since.
  if (isDegraded(response)) return []
  const isDue = ({ id, is_done, remind_at }: MemoItem) => {
    const isNew = id && !is_done && remind_at && shownMemoIds.get(id) !== remind_at
    const moment = isNew ? readDate(remind_at) : undefined
    return moment !== undefined && moment.getTime() <= serviceNow()
  }
  return readList<MemoItem>(response).filter(isDue)
}

/** The memo's title, or else the first line of its content, or else `unnamed`. */
export function memoReminderTitle(
  { title, content }: Pick<MemoItem, 'title' | 'content'>,
  unnamed = '备忘提醒',
): string {
  const firstLine = content?.trim().split('\n', 1)[0]?.trim()
  return title?.trim() || (firstLine || unnamed).slice(0, 40)
}

/** Marks a memo as done and notifies the memo page. */
export async function archiveDueMemo({ id }: Pick<MemoItem, 'id'>) {
  await messagesApi.updateMemo(id, { is_done: 1 }, { quiet: true })
  window.dispatchEvent(new CustomEvent('memo-due-archived', { detail: { id } }))
}

/**
 * Shows a reminder and resolves when the user has closed it. Both buttons mark the memo as done, and "查看"
 * also opens the memo page; closed in another way, it is shown again later.
 */
export async function memoDueReminder(memo: MemoItem, router: Router) {
  shownMemoIds.set(memo.id, memo.remind_at)
  const title = memoReminderTitle(memo)
  const moment = formatDateTimeChinese(memo.remind_at)
  const answer = await ask({
    title: `备忘提醒：${title}`,
    message: [
      ...(moment ? [`提醒时间：${moment}`] : []),
      '',
      memo.content?.trim().slice(0, 120) || title,
    ].join('\n'),
    confirm: '确定',
    cancel: '查看',
  })
  if (answer === 'dismissed') return void shownMemoIds.delete(memo.id)
  try {
    await archiveDueMemo(memo)
  } catch {
    shownMemoIds.delete(memo.id)
    return toast.fail('归档失败')
  }
  toast.success('已归档到「已完成」')
  if (answer !== 'cancel') return
  const isFactoryPage = router.currentRoute.value.path.includes('/factory')
  await router.push({ path: isFactoryPage ? '/factory/memo' : '/memo', query: { tab: 'done' } })
}

/**
 * Shows the due reminders one after another. Does nothing during another check, without a session, while a
 * form is open, or while the page is hidden.
 */
export async function checkDueMemos(router: Router) {
  if (isChecking || document.hidden || hasOpenLayer() || !currentToken()) return
  isChecking = true
  try {
    for (const memo of await listDueMemos()) {
      // While the previous reminder was open, the session may have ended or a form may have been opened.
      if (!currentToken() || hasOpenLayer()) break
      await memoDueReminder(memo, router)
    }
  } catch (failure) {
    console.warn('[memo-due] check failed', errorText(failure))
  } finally {
    isChecking = false
  }
}

/** Checks for due memos at regular intervals. */
export const watchDueMemos = (router: Router) =>
  setInterval(() => void checkDueMemos(router), DUE_MEMO_INTERVAL_MS)
