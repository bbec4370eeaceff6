import { copyText } from '@/platform/device/clipboard'
import { toast } from './toast'

/**
 * Copies a text and shows whether that worked. By default, the message for a failure contains the text, so
 * that it can be written down.
 */
export async function copyWithToast(text: string, done: string, failed = `复制失败，请手动记录：${text}`) {
  if (await copyText(text)) toast.success(done)
  else toast.fail(failed)
}
