import { SaveError } from '@/platform/device/files'
import { toast } from '../overlays/toast'

let busy = false

/**
 * Thrown by the `save` of `exportFile` if there is no file to save. Its message is shown to the user, as an
 * error or (`info`) as a notice.
 */
export class NoFile extends Error {
  constructor(
    message: string,
    readonly kind: 'fail' | 'info' = 'fail',
  ) {
    super(message)
  }
}

const MAX_STEP_MS = 30_000

/**
 * Returns the result of a step of an export, such as loading code. Throws after 30 seconds: on a weak
 * connection the step may never end, and no other export could start.
 */
export const endsInTime = <Result>(step: Promise<Result>): Promise<Result> =>
  Promise.race([
    step,
    new Promise<never>((_, reject) => setTimeout(() => reject(new Error('导出失败，请重试')), MAX_STEP_MS)),
  ])

/**
 * Creates and saves a file, and shows the result or the error. Does nothing while another export is running.
 * `save` returns false if the user cancelled; then only `cancelledText` is shown, if there is one.
 */
export async function exportFile(
  save: () => Promise<boolean>,
  loadingText: string,
  doneText: string,
  cancelledText = '',
) {
  if (busy) return
  busy = true
  toast.loading(loadingText)
  try {
    if (await save()) toast.success(doneText)
    else if (cancelledText) toast.info(cancelledText)
    else toast.clear()
  } catch (failure) {
    if (failure instanceof NoFile) return toast[failure.kind](failure.message)
    if (failure instanceof SaveError) return toast.info(failure.message)
    console.warn('导出失败', failure)
    toast.fail('导出失败，请重试')
  } finally {
    busy = false
  }
}
