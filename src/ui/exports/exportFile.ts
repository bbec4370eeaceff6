import { NotSaved } from '@/platform/device/files'
import { toast } from '../overlays/toast'

let busy = false

/** Why there is no file, in the words that are shown. */
export class NoFile extends Error {
  constructor(
    message: string,
    readonly kind: 'fail' | 'info' = 'fail',
  ) {
    super(message)
  }
}

/**
 * Makes and saves a file for a person, one at a time, and says how that went. `save` answers whether it was really saved:
 * whoever gives up hears nothing, or `givenUp`.
 */
export async function exportFile(save: () => Promise<boolean>, making: string, done: string, givenUp = '') {
  if (busy) return
  busy = true
  toast.loading(making)
  try {
    if (await save()) toast.success(done)
    else if (givenUp) toast.info(givenUp)
    else toast.clear()
  } catch (failure) {
    if (failure instanceof NoFile) return toast[failure.kind](failure.message)
    if (failure instanceof NotSaved) return toast.info(failure.message)
    console.warn('导出失败', failure)
    toast.fail('导出失败，请重试')
  } finally {
    busy = false
  }
}
