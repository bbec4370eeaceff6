import { toast } from '@/ui/overlays/toast'

/**
 * Rejects a pasted text that is too long for its field, and says so. The browser would cut it off silently.
 */
export function refuseTooLong(event: ClipboardEvent) {
  const field = event.target as HTMLInputElement | HTMLTextAreaElement
  const lineEnd = field instanceof HTMLTextAreaElement ? '\n' : ''
  const pasted = (event.clipboardData?.getData('text') ?? '').replace(/\r\n?|\n/g, lineEnd)
  const replaced = (field.selectionEnd ?? 0) - (field.selectionStart ?? 0)
  const length = field.value.length - replaced + pasted.length
  if (length <= field.maxLength) return
  event.preventDefault()
  toast.fail(`没有粘贴：这里最多 ${field.maxLength} 字，粘贴后有 ${length} 字`)
}
