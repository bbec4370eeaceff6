import { onMounted, shallowRef, type Ref, watch } from 'vue'
import { toast } from '../overlays/toast'

type Text = string | false | null | undefined

/**
 * An error in a field. Each submit creates a new object, even for the same text, so that the field is marked
 * again.
 */
export interface Fault {
  text: string
  /** The value that another user has saved meanwhile; shown next to what was typed. */
  now?: unknown
}

/**
 * Validation errors by field, in the order of the form; for the lines of a document, by line.
 *
 *     wrong: ({ name, items }) => ({
 *       name: !name.trim() && '请输入名称',
 *       items: items.map(({ quantity }) => ({ quantity: !readDecimal(quantity) && '请输入数量' })),
 *     })
 */
export type ValidationErrors<Fields> = {
  [Name in keyof Fields]?:
    | Text
    | (Fields[Name] extends (infer Line extends object)[]
        ? ValidationErrors<Line>[]
        : ValidationErrors<Fields[Name]>)
}
/**
 * The result of a validation: errors by field, or a text that concerns no single field. Empty if all is
 * valid.
 */
export type ValidationResult<Fields = unknown> = Text | ValidationErrors<Fields>

/** Type check: a validation may only name fields that the form has. Other errors would be shown nowhere. */
export type OnlyFaultsOf<Fields, Result> = Result extends readonly (infer Line)[]
  ? OnlyFaultsOf<Fields extends readonly (infer Known)[] ? Known : never, Line>[]
  : Result extends object
    ? { [Name in keyof Result]: Name extends keyof Fields ? OnlyFaultsOf<Fields[Name], Result[Name]> : never }
    : Result

/** Faults of each line by its index. `now` holds the lines as another user has saved them meanwhile. */
export type LineFaults<Line> = Record<number, FieldFaults<Line>> & { now?: Line[] }

/** The fault of each field, for the field's property `fault`; those of lines are for `EntryLines`. */
export type FieldFaults<Fields> = {
  [Name in keyof Fields]?: Fields[Name] extends (infer Line extends object)[]
    ? LineFaults<Line>
    : Fields[Name] extends readonly unknown[]
      ? Fault
      : Fields[Name] extends object
        ? FieldFaults<Fields[Name]> & { now?: Fields[Name] }
        : Fault
}

/**
 * Returns the first error of a validation, as a text and (`marks`) as the fault of its field; undefined if
 * all is valid.
 */
export function faultIn<Fields>(
  wrong: ValidationResult<Fields>,
): { text: string; marks: FieldFaults<Fields> } | undefined {
  if (typeof wrong === 'string') return wrong ? { text: wrong, marks: {} } : undefined
  for (const [name, value] of Object.entries(wrong || {})) {
    const fault = faultIn(value as ValidationResult)
    if (!fault) continue
    const mark = typeof value === 'string' ? { text: fault.text } : fault.marks
    return { text: fault.text, marks: { [name]: mark } as FieldFaults<Fields> }
  }
  return undefined
}

/**
 * `refuse` shows the first error of a validation as a toast, keeps it in `faults` for its field, and returns
 * whether there was one.
 */
export function useFaults<Fields>() {
  const faults = shallowRef<FieldFaults<Fields>>({})
  function refuse<Result extends ValidationResult<Fields>>(
    wrong: Result & NoInfer<OnlyFaultsOf<Fields, Result>>,
  ): boolean {
    const fault = faultIn<Fields>(wrong)
    faults.value = fault?.marks ?? {}
    if (fault) toast.fail(fault.text)
    return Boolean(fault)
  }
  return { faults, refuse }
}

/** Formats a field's value as text. */
export type ValueText = (value: never) => string | undefined
const asText: ValueText = (value: unknown) => String(value ?? '')

/**
 * Marks a field as faulty until the user changes it, and moves the focus there. Also shows the value that
 * another user has saved meanwhile.
 */
export function useFaultMark(
  row: Readonly<Ref<HTMLElement | null>>,
  fault: () => Fault | undefined,
  formatValue: ValueText = asText,
) {
  let clear = () => {}
  function showNewerValue() {
    const current = fault()
    if (!row.value) return
    delete row.value.dataset.now
    if (!current || !('now' in current)) return
    row.value.dataset.now = `别人刚改成：${formatValue(current.now as never) || '空'}`
    row.value.scrollIntoView({ block: 'center' })
  }
  function mark() {
    clear()
    showNewerValue()
    const field =
      row.value?.querySelector('label')?.control ?? row.value?.querySelector('input, textarea, button')
    const wrong = fault()
    if (!wrong?.text || !row.value || !(field instanceof HTMLElement)) return
    const { dataset } = row.value
    dataset.faulty = wrong.text
    field.setAttribute('aria-invalid', 'true')
    clear = () => {
      delete dataset.faulty
      field.removeAttribute('aria-invalid')
    }
    const settle = () => {
      clear()
      // Otherwise the field would be marked again if it is hidden and shown.
      wrong.text = ''
    }
    for (const change of ['input', 'click']) row.value.addEventListener(change, settle, { once: true })
    field.focus()
    row.value.scrollIntoView({ block: 'center' })
  }
  watch(fault, mark, { flush: 'post' })
  // The field may be on a wizard step that is only shown now.
  onMounted(mark)
}
