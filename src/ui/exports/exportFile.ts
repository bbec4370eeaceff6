import { toast } from '../overlays/toast'

let busy = false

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
    console.warn('导出失败', failure)
    toast.fail('导出失败，请重试')
  } finally {
    busy = false
  }
}
