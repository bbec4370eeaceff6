import { computed, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import {
  changedFields,
  type Edit,
  editOf,
  isSame,
  pick,
  withoutOwnConflict,
  withoutOwnValues,
} from '@/core/edits'
import type { WriteOptions } from '@/core/http/client'
import { ApiError, isRejection } from '@/core/http/errors'
import { waitingChanges } from '@/core/outbox/waitingChanges'
import { hasOpenLayer } from '@/ui/overlays/layers'
import { toast } from '@/ui/overlays/toast'
import { type Fault, faultIn, type FieldFaults, type OnlyFaultsOf, type ValidationResult } from './faults'
import { useSubmit, type OnlyKnownFields, type SubmitEnd } from './useSubmit'
import { useWriteKey } from './useWriteKey'

interface FormRules<
  Subject,
  Fields extends object,
  Body,
  Reply,
  Sent = Body,
  Changes = Edit<Body>,
  Result = ValidationResult<Fields>,
> {
  /**
   * Unique name of a form that adds something, such as an order. By this name and its content, an entry
   * whose response was lost is recognised when the user enters it again. Leave it out if sending the form
   * twice does no harm, as for a new password.
   */
  name?: string
  /** Initial values of the fields. `subject` is what the form was opened for, such as the row to edit. */
  fields: (subject: Subject) => Fields
  /** Validation errors by field; nothing if the entry may be sent. */
  wrong?: (fields: Fields, subject: Subject) => Result & NoInfer<OnlyFaultsOf<Fields, Result>>
  /** Asks for confirmation before sending. */
  confirm?: (fields: Fields, subject: Subject) => Promise<boolean>
  /** The whole request body, built from the fields. */
  body: (fields: Fields, subject: Subject) => OnlyKnownFields<Body, Sent> & OnlyKnownFields<Body, Changes>
  /** Sends a new entry. */
  send?: (body: Sent, options: WriteOptions, subject: Subject) => Promise<Reply>
  /**
   * Sends an edit of the subject: the whole body, with the former values of the changed fields
   * (`expected_snapshot`). The service writes only the changed fields, and refuses them if another user has
   * changed them meanwhile.
   */
  change?: (edit: Changes, options: WriteOptions, subject: NonNullable<Subject>) => Promise<Reply>
  /** Outbox domain of these edits. The form shows edits that still wait there as if they were saved. */
  outboxDomain?: string
  /**
   * For a new entry that is based on existing data: updates the fields when that data has changed, but not
   * what was typed.
   */
  catchUp?: (now: object, fields: Fields) => void
  /**
   * Fields of which only one is filled, such as the ways of being paid. Once the user has changed one of
   * them, newer data from the service changes none.
   */
  exclusiveFields?: (keyof Fields)[]
  saved?: (response: Reply, body: Body, subject: Subject) => void
  /** Called once the entry is saved, or queued on this device. */
  closed?: (subject: Subject) => void
  /** Toast after saving, and (`failed`) after a failure without a message of its own. */
  done?: string | ((subject: Subject) => string)
  failed?: string | ((subject: Subject) => string)
  /** Shows the error message, if a toast isn't enough. */
  showError?: (text: string) => unknown
  makeKey?: () => string
}

/** What `FormSheet` needs to know about its form. */
export interface OpenForm {
  isOpen: boolean
  busy?: boolean
  /** The last submit got no response: the entry may be saved or not. */
  noResponse?: boolean
  /**
   * Another user has changed the same data meanwhile. The fields show the new values; where the user has
   * typed, the new value is shown next to the field.
   */
  changedElsewhere?: boolean
  submit: () => unknown
}

/**
 * A form in a sheet: its fields, validation, idempotency key and submit.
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
 * Each opening has its own idempotency key. A late response closes only the opening that it belongs to, never
 * one that was opened later. If the sheet is closed while sending and the entry can't be saved, it opens
 * again. Submitting an edit without changes only closes the sheet.
 */
export function useFormSheet<
  Fields extends object,
  Body extends Sent,
  Reply,
  Subject = void,
  Sent = Body,
  Changes = Edit<Body>,
  Result extends ValidationResult<Fields> = ValidationResult<Fields>,
>(rules: FormRules<Subject, Fields, Body, Reply, Sent, Changes, Result>) {
  const isOpen = ref(false)
  let isScreenLeft = false
  onScopeDispose(() => (isScreenLeft = true), true)

  function begin(opened: Subject, listed: Subject, tried: Edit<object>[]) {
    const isEdit = Boolean(rules.change && opened)
    const fields = reactive(rules.fields(opened)) as Fields
    /** The subject as saved by the service, and (`before`) the fields with its values. */
    const stored = shallowRef(opened)
    let before = isEdit ? rules.fields(opened) : fields
    /** New values from the service for fields in which the user has typed. */
    const newerValues = shallowRef<Partial<Fields>>()
    /** Edits of this form that may be saved, because their responses were lost. */
    let unclear = tried
    /** The fields when they were last sent. */
    let sent = before

    /**
     * Fills in the subject's values, except where the user has typed. Returns the new values of those fields.
     */
    function show(subject: Subject) {
      const typed = changedFields(before, fields)
      const group = rules.exclusiveFields ?? []
      if (group.some((name) => name in typed)) Object.assign(typed, pick(fields, group as string[]))
      const former = before
      before = rules.fields(subject)
      Object.assign(fields, rules.fields(subject), typed)
      return pick(
        changedFields(former, before),
        Object.keys(changedFields(before, fields)),
      ) as Partial<Fields>
    }
    const { outboxDomain } = rules
    if (isEdit && outboxDomain)
      void waitingChanges(outboxDomain, idOf(opened)).then(
        (waiting) => Object.keys(waiting).length && show({ ...opened, ...waiting }),
        (failure) => console.warn('[form] waiting edits not read:', String(failure)),
      )
    return {
      listed,
      stored,
      fields,
      isEdit,
      newerValues,
      // Repeating an edit does no harm; repeating a new entry could create a second one.
      key: useWriteKey(rules.makeKey, isEdit ? undefined : rules.name && `${rules.name} ${idOf(opened)}`),
      ...useSubmit<Fields>(),
      /** Shows newer data of the subject, but not what this form's own edits may have saved. */
      follow(now: object) {
        if (isEdit) now = withoutOwnValues(now, unclear)
        stored.value = { ...stored.value, ...now }
        if (isEdit) return show(stored.value)
        rules.catchUp?.(now, fields)
        return {}
      },
      /**
       * The edit to send; undefined if the user has changed nothing. After an edit without a response, it
       * includes the fields of that one.
       */
      edit() {
        const body = rules.body(fields, stored.value)
        const edit = editOf(rules.body(before, stored.value), body, stored.value)
        if (!unclear.length || isSame(edit, unclear.at(-1))) return edit
        const former = [...unclear, edit].map((each) => each?.expected_snapshot)
        return { ...body, expected_snapshot: Object.assign({}, ...former) as object }
      },
      /** Sends an edit; again with the current values if it conflicts only with this form's own edits. */
      async change(edit: Edit<object>, options: WriteOptions): Promise<Reply> {
        sent = { ...fields }
        const send = (body: unknown) => rules.change!(body as Changes, options, stored.value!)
        try {
          return await send(edit).catch((failure: ApiError) => {
            const adjusted = withoutOwnConflict(edit, failure.conflict?.server, unclear)
            if (!adjusted) throw failure
            return send(adjusted)
          })
        } catch (failure) {
          const { conflict, outboxItem } = failure as ApiError
          if (!conflict && !outboxItem && !isRejection(failure)) {
            unclear = [...unclear, edit]
            lastUnclear = { listed, edits: unclear }
          }
          throw failure
        }
      },
      /** Called once an edit is saved. */
      settle() {
        unclear = []
        before = sent
      },
    }
  }
  const opening = shallowRef<ReturnType<typeof begin>>()
  const idOf = (subject?: unknown) => (Object(subject) as { id?: unknown }).id

  /** Edits without a response, and their row as the list showed it. The list may not have loaded since. */
  let lastUnclear: { listed: Subject; edits: Edit<object>[] } | undefined
  /** The row that was last edited, as the list showed it and as it was saved. */
  let lastEdited: { listed: Subject; saved: Subject } | undefined

  /** Opens the form for a subject. Forms that can also add something new are opened without one for that. */
  function open(...[subject]: undefined extends Subject ? [subject?: Subject] : [subject: Subject]) {
    const listed = subject as Subject
    // The list may not have loaded again since the row was saved.
    if (!isSame(lastEdited?.listed, listed)) lastEdited = undefined
    const tried = lastUnclear && isSame(lastUnclear.listed, listed) ? lastUnclear.edits : []
    opening.value = begin(lastEdited ? lastEdited.saved : listed, listed, tried)
    isOpen.value = true
  }

  async function submit(): Promise<SubmitEnd> {
    const submitted = opening.value
    if (!submitted) return 'stopped'
    const { fields } = submitted
    const subject = submitted.stored.value
    let hasConflict = false
    const textOf = (text?: string | ((subject: Subject) => string)) =>
      typeof text === 'function' ? text(subject) : text
    const close = () => {
      if (opening.value === submitted) isOpen.value = false
    }
    const wrong = () => rules.wrong?.(fields, subject)
    if (submitted.isEdit && !submitted.busy.value && !faultIn<Fields>(wrong()) && !submitted.edit()) {
      toast.info('内容没有改动')
      close()
      return 'stopped'
    }
    let whole: Body
    return submitted.submit({
      wrong: () => wrong() as never,
      confirm: rules.confirm && (() => rules.confirm!(fields, subject)),
      body() {
        whole = rules.body(fields, subject)
        return (submitted.isEdit ? submitted.edit() : whole) as OnlyKnownFields<Body, Body>
      },
      key: submitted.key,
      async send(body, options) {
        lastEdited = undefined
        try {
          return await (submitted.isEdit
            ? submitted.change(body as never, options)
            : rules.send!(body, options, subject))
        } catch (failure) {
          const { conflict } = failure instanceof ApiError ? failure : {}
          if (conflict?.server && (submitted.isEdit || rules.catchUp)) {
            submitted.newerValues.value = submitted.follow(conflict.server)
            hasConflict = true
          }
          throw failure
        }
      },
      close: () => {
        close()
        rules.closed?.(subject)
      },
      saved(response) {
        submitted.newerValues.value = undefined
        submitted.settle()
        lastUnclear = undefined
        if (submitted.isEdit) {
          // Some responses hold another record, such as the person's new wage tier.
          const row = idOf(response) === idOf(subject) ? Object(response) : {}
          lastEdited = { listed: submitted.listed, saved: { ...subject, ...whole, ...row } }
        }
        toast.success(textOf(rules.done) ?? '')
        rules.saved?.(response, whole, subject)
      },
      reopen() {
        if (isScreenLeft || opening.value !== submitted) return false
        if (!hasOpenLayer()) isOpen.value = true
        return isOpen.value
      },
      failed: textOf(rules.failed),
      // While the form is open, it explains the conflict itself.
      showError: (text) => (hasConflict && isOpen.value) || (rules.showError ?? toast.fail)(text),
    })
  }

  return reactive({
    isOpen,
    /** Undefined until the form is first opened. */
    fields: computed(() => opening.value?.fields as Fields),
    /** Faults by field, for the field's property `fault`. */
    faults: computed((): FieldFaults<Fields> => {
      const { faults, newerValues } = opening.value ?? {}
      const marks = { ...faults?.value } as Record<string, Fault>
      for (const [name, now] of Object.entries(newerValues?.value ?? {}))
        marks[name] = { ...marks[name], text: marks[name]?.text ?? '', now }
      return marks as FieldFaults<Fields>
    }),
    subject: computed(() => opening.value?.stored.value as Subject),
    busy: computed(() => opening.value?.busy.value ?? false),
    noResponse: computed(() => opening.value?.noResponse.value ?? false),
    changedElsewhere: computed(() => Boolean(opening.value?.newerValues.value)),
    /** Shows newly loaded data of the subject, except where the user has typed. */
    follow: (now: object) => opening.value?.follow(now),
    /**
     * Shows errors that prevent a step other than submitting, such as requesting a code. Returns whether
     * there are any.
     */
    refuse: <Result extends ValidationResult<Fields>>(
      wrong: Result & NoInfer<OnlyFaultsOf<Fields, Result>>,
    ) => Boolean(opening.value?.refuse(wrong as never)),
    open,
    submit,
  })
}
