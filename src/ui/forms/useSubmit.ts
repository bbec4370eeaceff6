import { onScopeDispose, ref } from 'vue'
import type { WriteOptions } from '@/core/http/client'
import { errorText, isNotFactoryUserMessage, isRejection, SIGN_IN_EXPIRED } from '@/core/http/errors'
import { momentText } from '@/core/format/dates'
import { dropRefused, showIfKept } from './keptWrite'
import { toast } from '../overlays/toast'
import { trackSubmit } from '../overlays/typedContent'
import { ask } from './ask'
import { type OnlyFaultsOf, useFaults, type ValidationResult } from './faults'
import { type Attempt, useWriteKey, type WriteKey } from './useWriteKey'

type NamesOf<Known> = Known extends unknown ? keyof Known : never
/**
 * Type check: a body may only have fields that its receiver knows. A misspelt one would be ignored silently.
 */
export type OnlyKnownFields<Body, Known> = Body & {
  [Name in keyof Body as string extends Name ? never : Exclude<Name, NamesOf<Known>>]: never
}

/** One entry to submit: how to validate, build and send it, and what to do afterwards. */
export interface Submission<Body, Reply, Sent = Body, Fields = unknown, Result = ValidationResult<Fields>> {
  /** Validation errors by field; nothing if the entry may be sent. */
  wrong?: () => Result & NoInfer<OnlyFaultsOf<Fields, Result>>
  /** Asks for confirmation; false ends the attempt silently. */
  confirm?: () => Promise<boolean>
  body: () => OnlyKnownFields<Body, Sent>
  /**
   * Makes repeated submits of the same body use the same idempotency key. Leave it out for writes that only
   * set a state, such as a role: repeated later, they have to take effect again.
   */
  key?: WriteKey
  /**
   * Sends the body. Pass the options on to the API: they hold the idempotency key, and suppress the HTTP
   * client's own error toast.
   */
  send: (body: Sent, options: WriteOptions) => Promise<Reply>
  /** Called once the entry is saved, or queued on this device: closes the form. */
  close?: () => void
  /**
   * For a form that stays open for the next entry: resets these fields once the entry is safe. Fields that
   * were changed while sending belong to the next entry and are kept.
   */
  clears?: [fields: object, empty: object]
  /** Called once the service has saved the entry. */
  saved?: (response: Reply, body: Body) => void
  /** Opens the form again if it was closed while sending, and returns whether it is visible. */
  reopen?: () => boolean
  /** Error message if the service gives none. */
  failed?: string
  /** Shows the error message, if a toast isn't enough. */
  showError?: (text: string) => unknown
}

/** How an attempt to submit ended; `useSubmit` explains the values. */
export type SubmitEnd = 'saved' | 'kept' | 'refused' | 'stopped'

/** Asks about an earlier attempt that may be saved already. Returns whether to send the entry now. */
async function maySendAfter(before: Attempt, key: WriteKey): Promise<boolean> {
  const sent = `${momentText(before.at)} 提交过`
  const answer = await ask(
    before.isChanged
      ? {
          title: '改之前的那笔可能已经记上了',
          message: `${sent}，没收到回音。现在提交会另记一笔，两笔都算。请先关掉这里，在列表里核对。`,
          cancel: '先去核对',
          confirm: '没记上，提交',
        }
      : {
          title: '这是新的一笔吗？',
          message: `${sent}一模一样的内容，没收到回音，可能已经记上了。`,
          cancel: '还是那一笔',
          confirm: '是新的一笔',
        },
  )
  if (answer === 'confirm') key.forget(before.key)
  else if (answer === 'cancel' && !before.isChanged) key.repeat(before)
  else return false
  return true
}

/**
 * Submits an entry. Each attempt ends as `saved`, `kept` (queued to be sent later), `refused` (refused or
 * without a response; the form stays open) or `stopped` (not sent).
 *
 *     const entry = reactive({ amount: '' })
 *     const { busy, faults, submit } = useSubmit<typeof entry>()
 *     submit({ wrong: () => ({ amount: !readFen(entry.amount) && '请输入有效金额' }), ... })
 *     <TextField v-model="entry.amount" label="金额" :fault="faults.amount" />
 */
export function useSubmit<Fields = unknown>() {
  const { faults, refuse } = useFaults<Fields>()
  const busy = ref(false)
  /** The last submit got no valid response: the entry may be saved or not. */
  const noResponse = ref(false)
  let isPageLeft = false
  onScopeDispose(() => (isPageLeft = true), true)

  async function submit<
    Body extends Sent,
    Reply,
    Sent = Body,
    Result extends ValidationResult<Fields> = ValidationResult<Fields>,
  >(entry: Submission<Body, Reply, Sent, Fields, Result>): Promise<SubmitEnd> {
    if (busy.value) return 'stopped'
    if (entry.wrong && refuse(entry.wrong() as never)) return 'stopped'
    const { key = useWriteKey(), failed, showError = toast.fail } = entry
    const body = entry.body()
    const [fields, empty] = (entry.clears ?? [{}, {}]) as Record<string, unknown>[]
    const sent = { ...fields }
    busy.value = true
    // Removes the last attempt's error message, which would be wrong once this one is saved.
    toast.clear()
    const typed = trackSubmit()
    let idempotencyKey = ''

    function close() {
      typed.markSafe()
      key.renew(idempotencyKey)
      for (const name in empty) if (fields![name] === sent[name]) fields![name] = empty[name]
      entry.close?.()
    }

    async function fail(failure: unknown): Promise<SubmitEnd> {
      if (showIfKept(failure)) {
        close()
        return 'kept'
      }
      const isExpired = errorText(failure) === SIGN_IN_EXPIRED
      // The sign-in page opens next. Typed content that can't be saved must not hold that up.
      if (isExpired) typed.forget()
      // A 401 without an expired session means that a code or password was wrong.
      const isRefused = isExpired || isRejection(failure) || Object(failure).httpStatus === 401
      if (isRefused) key.forget(idempotencyKey)
      noResponse.value = !isRefused
      // If the form is no longer open, the refused write stays in the outbox for the user to see.
      if (!isPageLeft && (entry.reopen?.() ?? !typed.isClosed())) await dropRefused(failure)
      const text = errorText(failure, failed ?? '网络错误')
      void showError(isNotFactoryUserMessage(text) ? '您已不在工厂，这笔没有保存' : text)
      return 'refused'
    }

    let response: Reply
    try {
      if (entry.confirm && !(await entry.confirm())) return 'stopped'
      for (let before; (before = key.sentBefore(body));)
        if (!(await maySendAfter(before, key))) return 'stopped'
      idempotencyKey = key.keyOf(body)
      response = await entry.send(body, { idempotencyKey, quiet: true })
      noResponse.value = false
    } catch (failure) {
      return await fail(failure)
    } finally {
      if (noResponse.value) typed.markUnclear()
      typed.end()
      busy.value = false
    }
    // The entry is saved, so errors from here on must not count as a failed submit.
    close()
    entry.saved?.(response, body)
    return 'saved'
  }
  return { busy, noResponse, faults, refuse, submit }
}
