import { computed, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import type { WriteOptions } from '@/core/http/client'
import { ApiError } from '@/core/http/errors'
import { waitingChanges } from '@/core/outbox/waitingChanges'
import { toast } from '@/ui/overlays/toast'
import { isPageFree } from '@/ui/overlays/typedContent'
import { changedIn, pick } from './changes'
import { faultIn, type Marks, type OnlyFaultsOf, type Wrong } from './faults'
import { useSubmit, type Only, type SubmitEnd } from './useSubmit'
import { useWriteKey } from './useWriteKey'

interface FormRules<
  Subject,
  Fields extends object,
  Body,
  Answer,
  Sent = Body,
  Changes = Partial<Body>,
  Told = Wrong<Fields>,
> {
  /** By this it knows again what it sent without an answer before it was left; no other form has it. */
  name: string
  /** What stands in the fields when the form opens; `subject` is what it was opened for, such as the row to edit. */
  fields: (subject: Subject) => Fields
  /** What is wrong with the entry, by the key of each field; nothing when it may be sent. */
  wrong?: (fields: Fields, subject: Subject) => Told & NoInfer<OnlyFaultsOf<Fields, Told>>
  /** A last question to the person. */
  confirm?: (fields: Fields, subject: Subject) => Promise<boolean>
  /** All that the fields say, in the service's words. */
  body: (fields: Fields, subject: Subject) => Only<Body, Sent> & Only<Body, Changes>
  /** Sends something new. */
  send?: (body: Sent, options: WriteOptions, subject: Subject) => Promise<Answer>
  /**
   * Sends an edit of what the form was opened for: only what the person has changed, so that two windows never undo each
   * other.
   */
  change?: (changes: Changes, options: WriteOptions, subject: NonNullable<Subject>) => Promise<Answer>
  /** The name under which the outbox keeps these edits: what waits there is shown as if it had arrived. */
  keptAs?: string
  /** The edit also tells what stood in the changed fields (`expected_snapshot`); the service writes over nothing else. */
  expects?: boolean
  /** Something new starts from what stood there, and that is another by now: the fields take it in, what was typed stays. */
  catchUp?: (now: object, fields: Fields) => void
  /** What only goes along with a change, such as its reason. */
  beside?: (keyof Body)[]
  saved?: (answer: Answer, body: Body, subject: Subject) => void
  /** The entry is safe, with the service or on this device until it can be sent. */
  closed?: (subject: Subject) => void
  /** Said once it is saved, and when a refusal brings no words of its own. */
  done?: string | ((subject: Subject) => string)
  failed?: string | ((subject: Subject) => string)
  /** How a refusal is told, where its own words are not enough. */
  tell?: (text: string) => unknown
  makeKey?: () => string
}

/** What a sheet needs to know of the form in it. */
export interface OpenForm {
  isOpen: boolean
  busy?: boolean
  /** The last attempt got no answer: the service may hold the entry or not. */
  unanswered?: boolean
  /** Somebody else has changed the same meanwhile; the fields show it, but for what was typed here. */
  overtaken?: boolean
  submit: () => unknown
}

/**
 * One form in a sheet: its fields, its opening, its key and its submit.
 *
 *     const form = useFormSheet({
 *       name: 'work place',
 *       fields: (place?: WorkPlace) => ({ name: place?.name ?? '' }),
 *       wrong: ({ name }) => ({ name: !name.trim() && '请输入名称' }),
 *       body: ({ name }) => ({ name: name.trim() }),
 *       send: independentApi.createWorkPlace,
 *       change: (changes, options, { id }) => independentApi.updateWorkPlace(id, changes, options),
 *     })
 *     form.open() // something new; form.open(place) edits
 *     <TextField v-model="form.fields.name" label="名称" :fault="form.faults.name" />
 *
 * Each opening is an attempt of its own, with its own key: a slow answer closes only the opening that it belongs to, never
 * the form that was opened after it. What was closed while it was sent comes back if it can't be saved.
 */
export function useFormSheet<
  Fields extends object,
  Body extends Sent,
  Answer,
  Subject = void,
  Sent = Body,
  Changes = Partial<Body>,
  Told extends Wrong<Fields> = Wrong<Fields>,
>(rules: FormRules<Subject, Fields, Body, Answer, Sent, Changes, Told>) {
  const isOpen = ref(false)
  let isScreenLeft = false
  onScopeDispose(() => (isScreenLeft = true), true)

  function begin(subject: Subject) {
    const isEdit = Boolean(rules.change && subject)
    const fields = reactive(rules.fields(subject)) as Fields
    /** What stands with the service, as far as it is known here, and the fields that would say so. */
    let stored = subject
    let before = isEdit ? rules.fields(subject) : fields
    const overtaken = ref(false)

    /** What the person has typed stays; the rest follows. */
    function show(subject: Subject) {
      const typed = changedIn(before, fields)
      before = rules.fields(subject)
      Object.assign(fields, rules.fields(subject), typed)
    }
    const { keptAs } = rules
    if (isEdit && keptAs)
      void waitingChanges(keptAs, idOf(subject)).then(
        (waiting) => Object.keys(waiting).length && show({ ...subject, ...waiting }),
        (failure) => console.warn('[form] waiting edits not read:', String(failure)),
      )
    return {
      subject,
      fields,
      isEdit,
      overtaken,
      // To change something to the same once more does no harm; something new is perhaps a second one.
      key: useWriteKey(rules.makeKey, isEdit ? undefined : `${rules.name} ${idOf(subject)}`),
      ...useSubmit<Fields>(),
      follow(now: object) {
        if (!isEdit) return rules.catchUp?.(now, fields)
        stored = { ...stored, ...now }
        show(stored)
      },
      changes() {
        const changes = changedIn(
          rules.body(before, subject) as object,
          rules.body(fields, subject) as object,
        )
        const names = Object.keys(changes)
        if (names.every((name) => rules.beside?.includes(name as keyof Body))) return undefined
        return rules.expects ? { ...changes, expected_snapshot: pick(stored, names) } : changes
      },
    }
  }
  const opening = shallowRef<ReturnType<typeof begin>>()
  const idOf = (subject?: Subject) => (Object(subject) as { id?: unknown }).id

  /** A form that may be opened for nothing in particular, to add something, is opened without a subject. */
  function open(...[subject]: undefined extends Subject ? [subject?: Subject] : [subject: Subject]) {
    opening.value = begin(subject as Subject)
    isOpen.value = true
  }

  async function submit(): Promise<SubmitEnd> {
    const mine = opening.value
    if (!mine) return 'stopped'
    const { subject, fields } = mine
    const said = (text?: string | ((subject: Subject) => string)) =>
      typeof text === 'function' ? text(subject) : text
    const close = () => {
      if (opening.value === mine) isOpen.value = false
    }
    const wrong = () => rules.wrong?.(fields, subject)
    if (mine.isEdit && !mine.busy.value && !faultIn<Fields>(wrong()) && !mine.changes()) {
      toast.info('内容没有改动')
      close()
      return 'stopped'
    }
    let whole: Body
    return mine.submit({
      wrong: () => wrong() as never,
      confirm: rules.confirm && (() => rules.confirm!(fields, subject)),
      body() {
        whole = rules.body(fields, subject)
        return (mine.isEdit ? mine.changes() : whole) as Only<Body, Body>
      },
      key: mine.key,
      async send(body, options) {
        try {
          return await (mine.isEdit
            ? rules.change!(body as never, options, subject!)
            : rules.send!(body, options, subject))
        } catch (failure) {
          const { conflict } = failure instanceof ApiError ? failure : {}
          if (conflict?.server && (mine.isEdit || rules.catchUp)) {
            mine.follow(conflict.server)
            mine.overtaken.value = true
          }
          throw failure
        }
      },
      close: () => {
        close()
        rules.closed?.(subject)
      },
      saved(answer) {
        toast.success(said(rules.done) ?? '')
        rules.saved?.(answer, whole, subject)
      },
      reopen() {
        if (isScreenLeft || opening.value !== mine) return false
        if (isPageFree()) isOpen.value = true
        return isOpen.value
      },
      failed: said(rules.failed),
      tell: rules.tell,
    })
  }

  return reactive({
    isOpen,
    /** Only a form that has been opened has fields. */
    fields: computed(() => opening.value?.fields as Fields),
    /** What is wrong with each of them, for its field's property `fault`. */
    faults: computed((): Marks<Fields> => opening.value?.faults.value ?? {}),
    subject: computed(() => opening.value?.subject as Subject),
    busy: computed(() => opening.value?.busy.value ?? false),
    unanswered: computed(() => opening.value?.unanswered.value ?? false),
    overtaken: computed(() => opening.value?.overtaken.value ?? false),
    /** What it was opened for has been read again: the fields follow, but for what was typed. */
    follow: (now: object) => opening.value?.follow(now),
    /** Says what keeps a step of its own from being taken, such as asking for a code. */
    refuse: <Told extends Wrong<Fields>>(wrong: Told & NoInfer<OnlyFaultsOf<Fields, Told>>) =>
      Boolean(opening.value?.refuse(wrong as never)),
    open,
    submit,
  })
}
