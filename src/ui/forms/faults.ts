import { onMounted, shallowRef, type Ref, watch } from 'vue'
import { toast } from '../overlays/toast'

type Text = string | false | null | undefined

/** What is wrong with a field that a person has to put right. Each press makes a new one, also of the same words. */
export interface Fault {
  text: string
  /** What somebody else has put there meanwhile; it stays beside what was typed. */
  now?: unknown
}

/**
 * What is wrong, by the key of the field that it is about, in the order of the form; in a document by its lines.
 *
 *     wrong: ({ name, items }) => ({
 *       name: !name.trim() && '请输入名称',
 *       items: items.map(({ quantity }) => ({ quantity: !readDecimal(quantity) && '请输入数量' })),
 *     })
 */
export type Faults<Fields> = {
  [Name in keyof Fields]?:
    Text | (Fields[Name] extends (infer Line extends object)[] ? Faults<Line>[] : Faults<Fields[Name]>)
}
/** A text alone is about no single field. */
export type Wrong<Fields = unknown> = Text | Faults<Fields>

/** Names no field that the form doesn't have: its fault would be marked nowhere. */
export type OnlyFaultsOf<Fields, Result> = Result extends readonly (infer Line)[]
  ? OnlyFaultsOf<Fields extends readonly (infer Known)[] ? Known : never, Line>[]
  : Result extends object
    ? { [Name in keyof Result]: Name extends keyof Fields ? OnlyFaultsOf<Fields[Name], Result[Name]> : never }
    : Result

/** The faults of each line by its place, and all the lines as somebody else has put them meanwhile. */
export type LineFaults<Line> = Record<number, FieldFaults<Line>> & { now?: Line[] }

/** The fault of each field, for its property `fault`; `EntryLines` takes those of the lines. */
export type FieldFaults<Fields> = {
  [Name in keyof Fields]?: Fields[Name] extends (infer Line extends object)[]
    ? LineFaults<Line>
    : Fields[Name] extends readonly unknown[]
      ? Fault
      : Fields[Name] extends object
        ? FieldFaults<Fields[Name]> & { now?: Fields[Name] }
        : Fault
}

/** The first thing that is wrong, and where the form has it. */
export function faultIn<Fields>(
  wrong: Wrong<Fields>,
): { text: string; marks: FieldFaults<Fields> } | undefined {
  if (typeof wrong === 'string') return wrong ? { text: wrong, marks: {} } : undefined
  for (const [name, told] of Object.entries(wrong || {})) {
    const fault = faultIn(told as Wrong)
    if (!fault) continue
    const mark = typeof told === 'string' ? { text: fault.text } : fault.marks
    return { text: fault.text, marks: { [name]: mark } as FieldFaults<Fields> }
  }
  return undefined
}

/** Says what can't be taken of what was typed, and holds it for the field. */
export function useFaults<Fields>() {
  const faults = shallowRef<FieldFaults<Fields>>({})
  /** Answers whether there was anything. */
  function refuse<Result extends Wrong<Fields>>(
    wrong: Result & NoInfer<OnlyFaultsOf<Fields, Result>>,
  ): boolean {
    const fault = faultIn<Fields>(wrong)
    faults.value = fault?.marks ?? {}
    if (fault) toast.fail(fault.text)
    return Boolean(fault)
  }
  return { faults, refuse }
}

/** Puts a value of a field into words. */
export type ValueText = (value: never) => string | undefined
const asText: ValueText = (value: unknown) => String(value ?? '')

/** Marks the row of a field at fault until somebody changes it, and has the keys go there. */
export function useFaultMark(
  row: Readonly<Ref<HTMLElement | null>>,
  fault: () => Fault | undefined,
  says: ValueText = asText,
) {
  let clear = () => {}
  function tellNow() {
    const told = fault()
    if (!row.value) return
    delete row.value.dataset.now
    if (!told || !('now' in told)) return
    row.value.dataset.now = `别人刚改成：${says(told.now as never) || '空'}`
    row.value.scrollIntoView({ block: 'center' })
  }
  function mark() {
    clear()
    tellNow()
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
      // The field may be put away and shown again.
      wrong.text = ''
    }
    for (const change of ['input', 'click']) row.value.addEventListener(change, settle, { once: true })
    field.focus()
    row.value.scrollIntoView({ block: 'center' })
  }
  watch(fault, mark, { flush: 'post' })
  // It may stand on a step that is shown only now.
  onMounted(mark)
}
