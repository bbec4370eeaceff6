import { onScopeDispose, ref } from 'vue'
import { ApiError, errorText, isRejection } from '@/core/http/errors'
import { toast } from './toast'
import type { WriteKey } from './useWriteKey'

export interface Submission<T> {
  /** Each check answers what is wrong with the entry, or nothing. */
  checks?: Array<() => string | false | null | undefined>
  /** A last question to the person; false ends the attempt without a word. */
  confirm?: () => Promise<boolean>
  /** The key that `send` uses; what becomes of it follows from how the attempt ends. */
  key?: WriteKey
  send: () => Promise<T>
  /** Asked once `send` has begun: what hands the same entry to the outbox, under the same key. */
  standby?: () => () => Promise<unknown>
  /** The entry is safe, with the service or on this device: close and clear the form. */
  close?: () => void
  /** The service has it. */
  saved?: (answer: T) => void
  /** What to say when a refusal brings no words of its own. */
  failed?: string
}

export type SubmitEnd = 'saved' | 'kept' | 'refused' | 'stopped'

/** A stored write that will be sent again by itself; pressing again would book it twice. */
function isKeptForLater(failure: unknown): boolean {
  return failure instanceof ApiError && failure.outboxItem?.status === 'failed' && !failure.conflict
}

const isUnanswered = (failure: unknown) =>
  failure instanceof ApiError && (failure.isTransportError || Number(failure.httpStatus) >= 500)

const tellKept = () => toast.info('已离线保存，网络恢复后自动上传')

/**
 * Whoever leaves the page before it is clear if their entry counts comes back to an empty form, and would book it a
 * second time. The outbox finds out for them.
 */
function useUnclearEntry() {
  let toOutbox: (() => Promise<unknown>) | undefined

  function hold(next: typeof toOutbox) {
    toOutbox = next
    if (next) window.addEventListener('pagehide', handOver)
    else window.removeEventListener('pagehide', handOver)
  }
  function handOver() {
    toOutbox?.().catch((failure) => isKeptForLater(failure) && tellKept())
    hold(undefined)
  }
  return { hold, handOver }
}

/** One press, one attempt, and one of three ends: saved, kept to be sent later, or refused with the form open. */
export function useSubmit() {
  const busy = ref(false)
  /** An attempt got no proper answer, and none since then cleared it up: the service may hold the entry or not. */
  const unanswered = ref(false)
  const unclear = useUnclearEntry()
  let hasLeft = false
  onScopeDispose(() => {
    hasLeft = true
    if (!busy.value) unclear.handOver()
  }, true)

  function end<T>(failure: unknown, { key, close, failed = '网络错误' }: Submission<T>): SubmitEnd {
    if (isKeptForLater(failure)) {
      key?.renew()
      close?.()
      tellKept()
      return 'kept'
    }
    if (isUnanswered(failure)) unanswered.value = true
    if (isRejection(failure)) {
      unanswered.value = false
      key?.leaveToCorrection()
    }
    toast.fail(errorText(failure, failed))
    if (!unanswered.value) unclear.hold(undefined)
    else if (hasLeft) unclear.handOver()
    return 'refused'
  }

  async function submit<T>(entry: Submission<T>): Promise<SubmitEnd> {
    if (busy.value) return 'stopped'
    for (const check of entry.checks ?? []) {
      const wrong = check()
      if (wrong) {
        toast.fail(wrong)
        return 'stopped'
      }
    }
    busy.value = true
    // What was wrong with the last attempt must not stand there when this one is saved.
    toast.clear()
    let answer: T
    try {
      if (entry.confirm && !(await entry.confirm())) return 'stopped'
      const sending = entry.send()
      unclear.hold(entry.standby?.())
      answer = await sending
    } catch (failure) {
      return end(failure, entry)
    } finally {
      busy.value = false
    }
    // From here on the entry is saved, and nothing may call it a failure any more.
    unanswered.value = false
    unclear.hold(undefined)
    entry.key?.renew()
    entry.close?.()
    entry.saved?.(answer)
    return 'saved'
  }

  /** For whoever turns to something else, and the entry without an answer stays behind. */
  function leaveToOutbox() {
    toast.clear()
    unclear.handOver()
    unanswered.value = false
  }
  return { busy, unanswered, submit, leaveToOutbox }
}
