import { onScopeDispose, ref } from 'vue'
import type { WriteOptions } from '@/core/http/client'
import { errorText, isNotFactoryUserMessage, isRejection, SIGN_IN_EXPIRED } from '@/core/http/errors'
import { momentText } from '@/core/format/dates'
import { dropRefused, showIfKept } from './keptWrite'
import { toast } from '../overlays/toast'
import { sendTyped } from '../overlays/typedContent'
import { ask } from './ask'
import { type OnlyFaultsOf, useFaults, type Wrong } from './faults'
import { useWriteKey, type WriteKey } from './useWriteKey'

type NamesOf<Known> = Known extends unknown ? keyof Known : never
/** What is sent holds no field that its receiver doesn't know: a misspelt one would get lost without a word. */
export type Only<Body, Known> = Body & {
  [Name in keyof Body as string extends Name ? never : Exclude<Name, NamesOf<Known>>]: never
}

export interface Submission<Body, Answer, Sent = Body, Fields = unknown, Told = Wrong<Fields>> {
  /** What is wrong with the entry, by the key of each field; nothing when it may be sent. */
  wrong?: () => Told & NoInfer<OnlyFaultsOf<Fields, Told>>
  /** A last question to the person; false ends the attempt without a word. */
  confirm?: () => Promise<boolean>
  body: () => Only<Body, Sent>
  /**
   * As long as the body is the same, each press sends it under the same key. What only says how something is to be needs
   * none: said again later, it counts again, whatever has come between.
   */
  key?: WriteKey
  /** The options go straight to a facade: the entry's key, and no toast beside the one that this attempt ends with. */
  send: (body: Sent, options: WriteOptions) => Promise<Answer>
  /** The entry is safe, with the service or on this device: close the form. */
  close?: () => void
  /** What is empty then, where the form stays for the next entry. What has been typed meanwhile is that one, and stays. */
  clears?: [fields: object, empty: object]
  /** The service has it. */
  saved?: (answer: Answer, body: Body) => void
  /** Somebody may have closed the form while it was sending: shows it again, and answers whether it stands there. */
  reopen?: () => boolean
  /** What to say when a refusal brings no words of its own. */
  failed?: string
  /** How a refusal is told, where a toast would be too little. */
  tell?: (text: string) => unknown
}

export type SubmitEnd = 'saved' | 'kept' | 'refused' | 'stopped'

/** Only the person knows whether what looks the same is the same. */
const askIfNewEntry = (before: Date) =>
  ask({
    title: '这是新的一笔吗？',
    message: `${momentText(before)} 提交过一模一样的内容，当时没收到回音，可能已经记上了。`,
    cancel: '还是那一笔',
    confirm: '是新的一笔',
  })

/**
 * One press, one attempt, and one of three ends: saved, kept to be sent later, or refused with the form open.
 *
 *     const entry = reactive({ amount: '' })
 *     const { busy, faults, submit } = useSubmit<typeof entry>()
 *     submit({ wrong: () => ({ amount: !readFen(entry.amount) && '请输入有效金额' }), ... })
 *     <TextField v-model="entry.amount" label="金额" :fault="faults.amount" />
 */
export function useSubmit<Fields = unknown>() {
  const { faults, refuse } = useFaults<Fields>()
  const busy = ref(false)
  /** The last attempt got no proper answer: the service may hold the entry or not. */
  const unanswered = ref(false)
  let isPageLeft = false
  onScopeDispose(() => (isPageLeft = true), true)

  async function submit<Body extends Sent, Answer, Sent = Body, Told extends Wrong<Fields> = Wrong<Fields>>(
    entry: Submission<Body, Answer, Sent, Fields, Told>,
  ): Promise<SubmitEnd> {
    if (busy.value) return 'stopped'
    if (entry.wrong && refuse(entry.wrong() as never)) return 'stopped'
    const { key = useWriteKey(), failed, tell = toast.fail } = entry
    const body = entry.body()
    const [fields, empty] = (entry.clears ?? [{}, {}]) as Record<string, unknown>[]
    const sent = { ...fields }
    busy.value = true
    // What was wrong with the last attempt must not stand there when this one is saved.
    toast.clear()
    const typed = sendTyped()
    let idempotencyKey = ''

    function close() {
      typed.isSafe()
      key.renew(idempotencyKey)
      for (const name in empty) if (fields![name] === sent[name]) fields![name] = empty[name]
      entry.close?.()
    }

    async function fail(failure: unknown): Promise<SubmitEnd> {
      if (showIfKept(failure)) {
        close()
        return 'kept'
      }
      // What the device can't keep would only hold back the way to the sign-in page.
      if (errorText(failure) === SIGN_IN_EXPIRED) typed.isLost()
      unanswered.value = !isRejection(failure)
      if (unanswered.value) {
        typed.isUnclear()
        key.noteUnclear(body, idempotencyKey)
      }
      // Refused out of sight, it waits in the outbox for a person.
      if (!isPageLeft && (entry.reopen?.() ?? !typed.isLeft())) await dropRefused(failure)
      const text = errorText(failure, failed ?? '网络错误')
      void tell(isNotFactoryUserMessage(text) ? '您已不在工厂，这笔没有保存' : text)
      return 'refused'
    }

    let answer: Answer
    try {
      if (entry.confirm && !(await entry.confirm())) return 'stopped'
      const before = key.sentBefore(body)
      const said = before && (await askIfNewEntry(before.at))
      if (said === 'dismissed') return 'stopped'
      if (before) key.settle(body, before, said === 'cancel')
      idempotencyKey = key.keyOf(body)
      answer = await entry.send(body, { idempotencyKey, quiet: true })
    } catch (failure) {
      return await fail(failure)
    } finally {
      typed.end()
      busy.value = false
    }
    // From here on the entry is saved, and nothing may call it a failure any more.
    unanswered.value = false
    close()
    entry.saved?.(answer, body)
    return 'saved'
  }
  return { busy, unanswered, faults, refuse, submit }
}
