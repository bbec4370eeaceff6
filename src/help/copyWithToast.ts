import { copyText } from '@/platform/device/clipboard'
import { toast } from '@/ui/overlays/toast'

/** Copies a text; where that fails it stands in the message, to be written down. */
export async function copyWithToast(text: string, done: string) {
  if (await copyText(text)) toast.success(done)
  else toast.fail(`复制失败，请手动记录：${text}`)
}
