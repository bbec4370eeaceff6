import { computed, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import { changedFields, type Edit, editOf, pick } from '@/core/edits'
import type { WriteOptions } from '@/core/http/client'
import { ApiError } from '@/core/http/errors'
import { waitingChanges } from '@/core/outbox/waitingChanges'
import { hasOpenLayer } from '@/ui/overlays/layers'
import { toast } from '@/ui/overlays/toast'
import { type Fault, faultIn, type FieldFaults, type OnlyFaultsOf, type Wrong } from './faults'
import { useSubmit, type Only, type SubmitEnd } from './useSubmit'
import { useWriteKey } from './useWriteKey'

interface FormRules<
  Subject,
  Fields extends object,
  Body,
  Answer,
  Sent = Body,
  Changes = Edit<Body>,
  Result = Wrong<Fields>,
> {
  /** By this it knows again what it sent without an answer before it was left; no other form has it. */
  name: string
  /** What stands in the fields when the form opens; `subject` is what it was opened for, such as the row to edit. */
  fields: (subject: Subject) => Fields
  /** What is wrong with the entry, by the key of each field; nothing when it may be sent. */
  wrong?: (fields: Fields, subject: Subject) => Result & NoInfer<OnlyFaultsOf<Fields, Result>>
  /** A last question to the person. */
  confirm?: (fields: Fields, subject: Subject) => Promise<boolean>
  /** All that the fields say, in the service's words. */
  body: (fields: Fields, subject: Subject) => Only<Body, Sent> & Only<Body, Changes>
  /** Sends something new. */
  send?: (body: Sent, options: WriteOptions, subject: Subject) => Promise<Answer>
  /**
   * Sends an edit of what the form was opened for: the whole body, with the former values of the changed fields
   * (`expected_snapshot`). The service writes only those and refuses what somebody else has changed meanwhile.
   */
  change?: (edit: Changes, options: WriteOptions, subject: NonNullable<Subject>) => Promise<Answer>
  /** The name under which the outbox keeps these edits: what waits there is shown as if it had arrived. */
  keptAs?: string
  /** Something new starts from what stood there, and that is another by now: the fields take it in, what was typed stays. */
  catchUp?: (now: object, fields: Fields) => void
  /** Of these fields only one is filled, as of the ways to be paid: whoever typed in one has said all of them. */
  together?: (keyof Fields)[]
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
  /** Somebody else has changed the same meanwhile; the fields show it, and beside what was typed what stands there now. */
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
 *       change: (edit, options, { id }) => independentApi.updateWorkPlace(id, edit, options),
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
  Changes = Edit<Body>,
  Result extends Wrong<Fields> = Wrong<Fields>,
>(rules: FormRules<Subject, Fields, Body, Answer, Sent, Changes, Result>) {
  const isOpen = ref(false)
  let isScreenLeft = false
  onScopeDispose(() => (isScreenLeft = true), true)

  function begin(opened: Subject) {
    const isEdit = Boolean(rules.change && opened)
    const fields = reactive(rules.fields(opened)) as Fields
    /** What stands with the service, as far as it is known here, and the fields that would say so. */
    const stored = shallowRef(opened)
    let before = isEdit ? rules.fields(opened) : fields
    /** What somebody else has put meanwhile where something was typed here. */
    const standing = shallowRef<Partial<Fields>>()

    /** What the person has typed stays; the rest follows. */
    function show(subject: Subject) {
      const typed = changedFields(before, fields)
      const group = rules.together ?? []
      if (group.some((name) => name in typed)) Object.assign(typed, pick(fields, group as string[]))
      const former = before
      before = rules.fields(subject)
      Object.assign(fields, rules.fields(subject), typed)
      return pick(
        changedFields(former, before),
        Object.keys(changedFields(before, fields)),
      ) as Partial<Fields>
    }
    const { keptAs } = rules
    if (isEdit && keptAs)
      void waitingChanges(keptAs, idOf(opened)).then(
        (waiting) => Object.keys(waiting).length && show({ ...opened, ...waiting }),
        (failure) => console.warn('[form] waiting edits not read:', String(failure)),
      )
    return {
      stored,
      fields,
      isEdit,
      standing,
      // To change something to the same once more does no harm; something new is perhaps a second one.
      key: useWriteKey(rules.makeKey, isEdit ? undefined : `${rules.name} ${idOf(opened)}`),
      ...useSubmit<Fields>(),
      follow(now: object) {
        stored.value = { ...stored.value, ...now }
        if (isEdit) return show(stored.value)
        rules.catchUp?.(now, fields)
        return {}
      },
      /** Nothing when the person has changed nothing. */
      edit: () => editOf(rules.body(before, stored.value), rules.body(fields, stored.value), stored.value),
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
    const { fields } = mine
    const subject = mine.stored.value
    let isOvertaken = false
    const said = (text?: string | ((subject: Subject) => string)) =>
      typeof text === 'function' ? text(subject) : text
    const close = () => {
      if (opening.value === mine) isOpen.value = false
    }
    const wrong = () => rules.wrong?.(fields, subject)
    if (mine.isEdit && !mine.busy.value && !faultIn<Fields>(wrong()) && !mine.edit()) {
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
        return (mine.isEdit ? mine.edit() : whole) as Only<Body, Body>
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
            mine.standing.value = mine.follow(conflict.server)
            isOvertaken = true
          }
          throw failure
        }
      },
      close: () => {
        close()
        rules.closed?.(subject)
      },
      saved(answer) {
        mine.standing.value = undefined
        toast.success(said(rules.done) ?? '')
        rules.saved?.(answer, whole, subject)
      },
      reopen() {
        if (isScreenLeft || opening.value !== mine) return false
        if (!hasOpenLayer()) isOpen.value = true
        return isOpen.value
      },
      failed: said(rules.failed),
      // The form says it better, as long as it stands there.
      tell: (text) => (isOvertaken && isOpen.value) || (rules.tell ?? toast.fail)(text),
    })
  }

  return reactive({
    isOpen,
    /** Only a form that has been opened has fields. */
    fields: computed(() => opening.value?.fields as Fields),
    /** What is wrong with each of them, for its field's property `fault`. */
    faults: computed((): FieldFaults<Fields> => {
      const { faults, standing } = opening.value ?? {}
      const marks = { ...faults?.value } as Record<string, Fault>
      for (const [name, now] of Object.entries(standing?.value ?? {}))
        marks[name] = { ...marks[name], text: marks[name]?.text ?? '', now }
      return marks as FieldFaults<Fields>
    }),
    subject: computed(() => opening.value?.stored.value as Subject),
    busy: computed(() => opening.value?.busy.value ?? false),
    unanswered: computed(() => opening.value?.unanswered.value ?? false),
    overtaken: computed(() => Boolean(opening.value?.standing.value)),
    /** What it was opened for has been read again: the fields follow, but for what was typed. */
    follow: (now: object) => opening.value?.follow(now),
    /** Says what keeps a step of its own from being taken, such as asking for a code. */
    refuse: <Result extends Wrong<Fields>>(wrong: Result & NoInfer<OnlyFaultsOf<Fields, Result>>) =>
      Boolean(opening.value?.refuse(wrong as never)),
    open,
    submit,
  })
}
