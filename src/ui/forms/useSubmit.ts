import { ref } from 'vue'
import type { WriteOptions } from '@/core/http/client'
import { errorText, isRejection } from '@/core/http/errors'
import { dropRefused, toldAsKept } from './keptWrite'
import { toast } from '../overlays/toast'
import { typedIsSafe } from '../overlays/typedContent'
import { refuse, type Wrong } from './markFault'
import type { WriteKey } from './useWriteKey'

export interface Submission<Body, Answer> {
  /** Each check answers what is wrong with the entry, or nothing. */
  checks?: Array<() => Wrong>
  /** A last question to the person; false ends the attempt without a word. */
  confirm?: () => Promise<boolean>
  /** What is sent. As long as it is the same, each press sends it under the same key. */
  body: () => Body
  key: WriteKey
  /** The options go straight to a facade: the entry's key, and no toast beside the one that this attempt ends with. */
  send: (body: Body, options: WriteOptions) => Promise<Answer>
  /** The entry is safe, with the service or on this device: close and clear the form. */
  close?: () => void
  /** The service has it. */
  saved?: (answer: Answer, body: Body) => void
  /** There is nothing to correct in it: a refusal ends it. */
  dropsRefused?: boolean
  /** What to say when a refusal brings no words of its own. */
  failed?: string
  /** How a refusal is told, where a toast would be too little. */
  tell?: (text: string) => unknown
}

export type SubmitEnd = 'saved' | 'kept' | 'refused' | 'stopped'

/** One press, one attempt, and one of three ends: saved, kept to be sent later, or refused with the form open. */
export function useSubmit() {
  const busy = ref(false)
  /** The last attempt got no proper answer: the service may hold the entry or not. */
  const unanswered = ref(false)

  function fail<Body, Answer>(
    failure: unknown,
    sent: string,
    { key, close, dropsRefused, failed, tell = toast.fail }: Submission<Body, Answer>,
  ): SubmitEnd {
    if (toldAsKept(failure)) {
      typedIsSafe()
      key.renew(sent)
      close?.()
      return 'kept'
    }
    if (dropsRefused) dropRefused(Object(failure).outboxItem)
    unanswered.value = !isRejection(failure)
    if (!unanswered.value) key.leaveToCorrection(sent)
    void tell(errorText(failure, failed ?? '网络错误'))
    return 'refused'
  }

  async function submit<Body, Answer>(entry: Submission<Body, Answer>): Promise<SubmitEnd> {
    if (busy.value) return 'stopped'
    if (entry.checks?.some((check) => refuse(check()))) return 'stopped'
    const body = entry.body()
    const idempotencyKey = entry.key.keyOf(body)
    busy.value = true
    // What was wrong with the last attempt must not stand there when this one is saved.
    toast.clear()
    let answer: Answer
    try {
      if (entry.confirm && !(await entry.confirm())) return 'stopped'
      answer = await entry.send(body, { idempotencyKey, quiet: true })
    } catch (failure) {
      return fail(failure, idempotencyKey, entry)
    } finally {
      busy.value = false
    }
    // From here on the entry is saved, and nothing may call it a failure any more.
    unanswered.value = false
    typedIsSafe()
    entry.key.renew(idempotencyKey)
    entry.close?.()
    entry.saved?.(answer, body)
    return 'saved'
  }
  return { busy, unanswered, submit }
}
