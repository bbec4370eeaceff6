import { flushOutbox, isOpen, listOutboxItems } from '@/core/outbox/outbox'
import { toast } from '@/ui/overlays/toast'

/** What waits on this phone belongs to the book of now, and nobody could send it from inside a factory. */
export async function isBookSent(): Promise<boolean> {
  await flushOutbox()
  const isWaiting = (await listOutboxItems()).some(isOpen)
  if (isWaiting) toast.fail('还有记录没有上传，请等信号好了再进厂')
  return !isWaiting
}
