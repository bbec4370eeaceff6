import { copyText } from '@/platform/device/clipboard'
import { toast } from './toast'

/** Copies a text and says how that went. Without better words for a failure, the text stands there to be written down. */
export async function copyWithToast(text: string, done: string, failed = `复制失败，请手动记录：${text}`) {
  if (await copyText(text)) toast.success(done)
  else toast.fail(failed)
}
