import { onScopeDispose, ref } from 'vue'
import { currentToken } from '@/core/http/client'
import { errorText, isRejection } from '@/core/http/errors'
import { toldAsKept } from './keptWrite'
import { toast } from './toast'
import type { WriteKey } from './useWriteKey'

export interface Submission<Body, Answer> {
  /** Each check answers what is wrong with the entry, or nothing. */
  checks?: Array<() => string | false | null | undefined>
  /** A last question to the person; false ends the attempt without a word. */
  confirm?: () => Promise<boolean>
  /** What is sent. As long as it is the same, each press sends it under the same key. */
  body: () => Body
  key: WriteKey
  send: (body: Body, idempotencyKey: string) => Promise<Answer>
  /** For an entry that is sent directly: what sends it through the outbox, should nobody wait for the answer. */
  standby?: (body: Body, idempotencyKey: string) => () => Promise<unknown>
  /** The entry is safe, with the service or on this device: close and clear the form. */
  close?: () => void
  /** The service has it. */
  saved?: (answer: Answer, body: Body) => void
  /** What to say when a refusal brings no words of its own. */
  failed?: string
}

type Form = Pick<Submission<unknown, unknown>, 'key' | 'close' | 'failed'>

export type SubmitEnd = 'saved' | 'kept' | 'refused' | 'stopped'

/** One press, one attempt, and one of three ends: saved, kept to be sent later, or refused with the form open. */
export function useSubmit() {
  const busy = ref(false)
  /** The service may hold the entry or not. It can be sent again or left to the outbox, but no longer changed. */
  const unanswered = ref(false)
  /** An entry that was sent directly, until it is clear whether it counts. */
  let unclear: { form: Form; toOutbox: () => Promise<unknown> } | undefined

  /** The entry is safe; the form is free for the next one. */
  function letGo({ key, close }: Form) {
    unclear = undefined
    busy.value = unanswered.value = false
    key.renew()
    close?.()
  }

  /**
   * Whoever turns away without an answer would come back to an empty form and book the work a second time, or never.
   * The outbox finds out for them, and the attempt under way has no say any more.
   */
  function leaveToOutbox() {
    if (!unclear) return
    unclear.toOutbox().catch(toldAsKept)
    letGo(unclear.form)
  }
  // A phone that is put away may end the page without another word.
  const onHidden = () => document.hidden && leaveToOutbox()
  document.addEventListener('visibilitychange', onHidden)
  window.addEventListener('pagehide', leaveToOutbox)
  onScopeDispose(() => {
    document.removeEventListener('visibilitychange', onHidden)
    window.removeEventListener('pagehide', leaveToOutbox)
    leaveToOutbox()
  }, true)

  function fail(failure: unknown, form: Form): SubmitEnd {
    if (toldAsKept(failure)) {
      letGo(form)
      return 'kept'
    }
    if (isRejection(failure)) {
      unclear = undefined
      form.key.leaveToCorrection()
    }
    busy.value = false
    unanswered.value = Boolean(unclear)
    toast.fail(errorText(failure, form.failed ?? '网络错误'))
    // The sign-in has expired, and the page is about to make way for another.
    if (!currentToken()) leaveToOutbox()
    return 'refused'
  }

  async function submit<Body, Answer>(entry: Submission<Body, Answer>): Promise<SubmitEnd> {
    if (busy.value) return 'stopped'
    for (const check of entry.checks ?? []) {
      const wrong = check()
      if (wrong) {
        toast.fail(wrong)
        return 'stopped'
      }
    }
    const body = entry.body()
    const key = entry.key.keyOf(body)
    busy.value = true
    // What was wrong with the last attempt must not stand there when this one is saved.
    toast.clear()
    if (entry.confirm && !(await entry.confirm())) {
      busy.value = false
      return 'stopped'
    }

    const toOutbox = entry.standby?.(body, key)
    const mine = (unclear = toOutbox && { form: entry, toOutbox })
    let answer: Answer
    try {
      answer = await entry.send(body, key)
    } catch (failure) {
      return unclear === mine ? fail(failure, entry) : 'kept'
    }
    if (unclear !== mine) return 'kept'
    letGo(entry)
    entry.saved?.(answer, body)
    return 'saved'
  }
  return { busy, unanswered, submit, leaveToOutbox }
}
