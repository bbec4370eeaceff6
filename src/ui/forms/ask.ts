import { createApp, h, ref } from 'vue'
import FormDialog from './FormDialog.vue'
import { showFailure } from './keptWrite'
import { toast } from '../overlays/toast'

export interface Question {
  title: string
  message?: string
  confirm?: string
  /** Empty for a message that only informs. */
  cancel?: string
  danger?: boolean
  /** Whether mask, Escape and the back key close the dialog; only the buttons do if false. */
  dismissible?: boolean
}

/** "dismissed": closed by mask, Escape or "back". */
export type Answer = 'confirm' | 'cancel' | 'dismissed'

/**
 * Shows a question and resolves with the answer. Never rejects: closing the dialog by "back" is an answer
 * too.
 */
export function ask({ message, ...question }: Question): Promise<Answer> {
  return new Promise((resolve) => {
    const host = document.createElement('div')
    const open = ref(true)
    const end = (answer: Answer) => {
      open.value = false
      resolve(answer)
      setTimeout(() => app.unmount(), 300)
    }
    const lines = () => (message ?? '').split('\n').map((line) => h('p', line || '\u00a0'))
    const app = createApp({
      render: () =>
        h(
          FormDialog,
          {
            ...question,
            modelValue: open.value,
            'onUpdate:modelValue': (value: boolean) => (open.value = value),
            onConfirm: () => end('confirm'),
            onCancel: () => end('cancel'),
            onDismissed: () => end('dismissed'),
          },
          lines,
        ),
    })
    app.mount(host)
  })
}

/** Shows a question and returns whether the user confirmed it. */
export const confirmed = async (question: Question) => (await ask(question)) === 'confirm'

/**
 * Asks for a short text in the browser's own prompt. Undefined if the user cancels, empty if nothing was
 * typed.
 */
export const askForText = (question: string) => window.prompt(question)?.trim()

/**
 * Asks for confirmation, runs the action and shows the result. Then reloads, unless the write was only
 * queued. Returns whether the action succeeded or was queued. Only for actions that do no harm when run
 * twice: payments use `useSubmit`, which can ask too (`confirm`) and sends each entry under one idempotency
 * key.
 */
export async function confirmThen(
  question: Question,
  act: () => Promise<unknown>,
  { done, failed, reload }: { done?: string; failed?: string; reload?: () => unknown } = {},
): Promise<boolean> {
  if (!(await confirmed(question))) return false
  try {
    await act()
  } catch (failure) {
    return showFailure(failure, failed)
  }
  if (done) toast.success(done)
  await reload?.()
  return true
}
