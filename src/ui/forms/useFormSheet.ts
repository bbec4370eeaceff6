import { computed, reactive, ref, shallowRef } from 'vue'
import { toast } from '@/ui/overlays/toast'
import { useSubmit, type Submission, type SubmitEnd } from './useSubmit'
import { useWriteKey } from './useWriteKey'

interface FormRules<Subject, Fields extends object, Body, Answer> {
  /** What stands in the fields when the form opens; `subject` is what it was opened for, such as the row to edit. */
  fields: (subject: Subject) => Fields
  /** What is wrong with the entry; nothing when it may be sent. */
  wrong?: (fields: Fields, subject: Subject) => string | false | null | undefined
  /** A last question to the person. */
  confirm?: (fields: Fields, subject: Subject) => Promise<boolean>
  body: (fields: Fields, subject: Subject) => Body
  send: (
    body: Body,
    options: Parameters<Submission<Body, Answer>['send']>[1],
    subject: Subject,
  ) => Promise<Answer>
  saved?: (answer: Answer, body: Body, subject: Subject) => void
  /** The entry is safe, with the service or on this device until it can be sent. */
  closed?: (subject: Subject) => void
  /** Said once it is saved, and when a refusal brings no words of its own. */
  done?: string | ((subject: Subject) => string)
  failed?: string | ((subject: Subject) => string)
  makeKey?: () => string
}

/** What a sheet needs to know of the form in it. */
export interface OpenForm {
  isOpen: boolean
  busy?: boolean
  /** The last attempt got no answer: the service may hold the entry or not. */
  unanswered?: boolean
  submit: () => unknown
}

/**
 * One form in a sheet: its fields, its opening, its key and its submit.
 *
 * Each opening is an attempt of its own: a slow answer closes only the opening that it belongs to, never the form that
 * was opened after it. The key outlives an opening, so that an entry typed again after a lost answer is booked once.
 */
export function useFormSheet<Fields extends object, Body, Answer, Subject = void>(
  rules: FormRules<Subject, Fields, Body, Answer>,
) {
  const key = useWriteKey(rules.makeKey)
  const isOpen = ref(false)
  const begin = (subject: Subject) => ({
    subject,
    fields: reactive(rules.fields(subject)) as Fields,
    ...useSubmit(),
  })
  const opening = shallowRef<ReturnType<typeof begin>>()
  const idOf = (subject?: Subject) => (Object(subject) as { id?: unknown }).id

  /** A form that may be opened for nothing in particular, to add something, is opened without a subject. */
  function open(...[subject]: undefined extends Subject ? [subject?: Subject] : [subject: Subject]) {
    if (idOf(subject) !== idOf(opening.value?.subject)) key.renew()
    key.endCorrection()
    opening.value = begin(subject as Subject)
    isOpen.value = true
  }

  async function submit(): Promise<SubmitEnd> {
    const mine = opening.value
    if (!mine) return 'stopped'
    const { subject, fields } = mine
    const said = (text?: string | ((subject: Subject) => string)) =>
      typeof text === 'function' ? text(subject) : text
    return mine.submit({
      checks: [() => rules.wrong?.(fields, subject)],
      confirm: rules.confirm && (() => rules.confirm!(fields, subject)),
      body: () => rules.body(fields, subject),
      key,
      send: (body, options) => rules.send(body, options, subject),
      close: () => {
        if (opening.value === mine) isOpen.value = false
        rules.closed?.(subject)
      },
      saved(answer, body) {
        toast.success(said(rules.done) ?? '')
        rules.saved?.(answer, body, subject)
      },
      failed: said(rules.failed),
    })
  }

  return reactive({
    isOpen,
    /** Only a form that has been opened has fields. */
    fields: computed(() => opening.value?.fields as Fields),
    subject: computed(() => opening.value?.subject as Subject),
    busy: computed(() => opening.value?.busy.value ?? false),
    unanswered: computed(() => opening.value?.unanswered.value ?? false),
    open,
    submit,
  })
}
