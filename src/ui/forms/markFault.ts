import { toast } from '../overlays/toast'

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
 * A form says in words what is missing ("请输入数量"). The field that they name is marked until somebody changes it, and the
 * keys go there.
 */
export function markFault(text: string) {
  const sheets = document.querySelectorAll('[role="dialog"]')
  const form = sheets[sheets.length - 1] ?? document.getElementById('main-content')
  const words = text.replace(VERBS, '')
  const [named] = [...(form?.querySelectorAll<HTMLLabelElement>('label[for]') ?? [])]
    .map((label) => ({
      row: label.parentElement!,
      field: label.control!,
      like: likeness(words, label.firstChild?.textContent?.trim() ?? ''),
    }))
    .filter(({ field, like }) => field && like)
    .sort((one, other) => other.like - one.like || Number(isEmpty(other.field)) - Number(isEmpty(one.field)))
  if (!named) return
  const { row, field } = named
  row.dataset.faulty = ''
  field.setAttribute('aria-invalid', 'true')
  const clear = () => {
    delete row.dataset.faulty
    field.removeAttribute('aria-invalid')
  }
  for (const change of ['input', 'click']) field.addEventListener(change, clear, { once: true })
  field.focus()
}

/** What was typed can't be taken: says why, and where. */
export function refuse(text: string) {
  toast.fail(text)
  markFault(text)
}
