import { toast } from '../overlays/toast'

/**
 * What is wrong with an entry: a text, or the same by the name of the field that it is about, in the order of the form.
 *
 *     { 产品名: !name.trim() && '请输入产品名称', 单价: !readDecimal(price) && '请输入有效单价' }
 */
export type Wrong = string | false | null | undefined | Faults
export type Faults = Record<string, string | false | null | undefined>

interface Fault {
  text: string
  /** The label of its field, for a line of a document behind that line's name: "用料 2 › 数量". */
  field?: string
}

const IN_LINE = ' › '

/** The first thing that is wrong. */
export function faultIn(wrong: Wrong): Fault | undefined {
  if (typeof wrong === 'string') return wrong ? { text: wrong } : undefined
  const [field, text] = Object.entries(wrong || {}).find(([, text]) => text) ?? []
  return text ? { text, field } : undefined
}

/** What is wrong in the lines of a document (`EntryLines`, of the same noun), each checked whole before the next. */
export const faultsInLines = <Line>(
  noun: string,
  lines: Line[],
  wrong: (line: Line, number: number) => Faults,
) =>
  Object.fromEntries(
    lines.flatMap((line, place) =>
      Object.entries(wrong(line, place + 1)).map(([label, text]) => [
        `${noun} ${place + 1}${IN_LINE}${label}`,
        text,
      ]),
    ),
  ) as Faults

const VERBS = /请?(先|重新)?(输入|填写|选择|设置|添加)|不能为空|必须|有效的?|正确的?/g

/** How much of a field's name the words have in common with it, from two signs on. */
function likeness(words: string, name: string): number {
  for (let length = name.length; length >= 2; length--)
    for (let at = 0; at + length <= name.length; at++)
      if (words.includes(name.slice(at, at + length))) return length / name.length + length
  return 0
}

const isEmpty = (field: HTMLElement) =>
  field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement
    ? !field.value
    : Boolean(field.querySelector('.placeholder'))

/**
 * The field at fault is marked until somebody changes it, and the keys go there. Where a form says only in words what is
 * missing ("请输入数量"), it is the field that they name.
 */
export function markFault({ text, field: path }: Fault) {
  const sheets = document.querySelectorAll('[role="dialog"]')
  const form = sheets[sheets.length - 1] ?? document.getElementById('main-content')
  const [own, line] = path?.split(IN_LINE).reverse() ?? []
  const part = line ? form?.querySelector(`section[aria-label="${line}"]`) : form
  const words = text.replace(VERBS, '')
  const likenessOf = (name: string) => (own === undefined ? likeness(words, name) : Number(name === own))
  const [named] = [...(part?.querySelectorAll<HTMLLabelElement>('label[for]') ?? [])]
    .map((label) => ({
      row: label.parentElement!,
      field: label.control!,
      like: likenessOf(label.firstChild?.textContent?.trim() ?? ''),
    }))
    .filter(({ field, like }) => field && like)
    .sort((one, other) => other.like - one.like || Number(isEmpty(other.field)) - Number(isEmpty(one.field)))
  if (!named) return
  const { row, field } = named
  row.dataset.faulty = text
  field.setAttribute('aria-invalid', 'true')
  const clear = () => {
    delete row.dataset.faulty
    field.removeAttribute('aria-invalid')
  }
  for (const change of ['input', 'click']) field.addEventListener(change, clear, { once: true })
  field.focus()
  row.scrollIntoView({ block: 'center' })
}

/** Says what can't be taken of what was typed, and marks it; answers whether there was anything. */
export function refuse(wrong: Wrong): boolean {
  const fault = faultIn(wrong)
  if (!fault) return false
  toast.fail(fault.text)
  markFault(fault)
  return true
}
