import { createApp, h, ref } from 'vue'
import FormDialog from './FormDialog.vue'
import { showFailure } from './keptWrite'
import { toast } from '../overlays/toast'

export interface Question {
  title: string
  message?: string
  confirm?: string
  /** Empty for a message that only wants to be read. */
  cancel?: string
  danger?: boolean
  /** Whether mask, Escape and the back key close the dialog; only the buttons do if false. */
  dismissible?: boolean
}

export type Answer = 'confirm' | 'cancel' | 'dismissed'

/** Asks and always answers: a cancel and a closing by "back" are answers too, never a failure. */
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

export const confirmed = async (question: Question) => (await ask(question)) === 'confirm'

/** Asks for a few words, in the web view's own prompt; undefined when the person gives up. */
export const askInWords = (question: string) => window.prompt(question)?.trim()

/**
 * Asks, acts, says how it ended and reloads; whoever cancels hears nothing. For what does no harm when it is done twice:
 * money goes through `useSubmit`, which asks as well (`confirm`) and sends each entry under one key.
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
