import type { Directive } from 'vue'

const units: Record<string, string> = { year: '年', month: '月', day: '日', hour: '时', minute: '分' }

/** Formatter for date and time pickers that adds the column's unit to each option, such as "3月". */
export const withUnit = (type: string, option: { text?: number | string }) => ({
  ...option,
  text: `${option.text}${units[type]}`,
})

const COLUMN = '.van-picker-column'
const optionsOf = (column: Element) => [...column.querySelectorAll<HTMLElement>('.van-picker-column__item')]
const isChosen = ({ className }: Element) => className.includes('--selected')

/** Makes each column a listbox with one tab stop, and marks its selected option. */
function describe(picker: HTMLElement) {
  for (const column of picker.querySelectorAll(COLUMN)) {
    const isHidden = column.closest('.van-tab__panel-wrapper--inactive')
    const list = column.firstElementChild!
    list.setAttribute('role', 'listbox')
    for (const option of optionsOf(column)) {
      const chosen = isChosen(option)
      if (chosen) list.setAttribute('aria-label', option.textContent!.slice(-1))
      option.setAttribute('role', 'option')
      option.setAttribute('aria-selected', String(chosen))
      option.tabIndex = chosen && !isHidden ? 0 : -1
    }
  }
  // "下一步" has hidden the focused column: moves the focus to the next page.
  if (document.activeElement?.closest('.van-tab__panel-wrapper--inactive'))
    picker.querySelector<HTMLElement>('[role="option"][tabindex="0"]')?.focus({ preventScroll: true })
}

/** Moves a column by some options, for the wheel and arrow keys. */
function turn(target: EventTarget | null, by: number) {
  const options = optionsOf((target as Element).closest(COLUMN) ?? document.createElement('i'))
  const next = options[options.findIndex(isChosen) + by]
  next?.click()
  next?.focus({ preventScroll: true })
}

function press(event: KeyboardEvent) {
  const by = { ArrowUp: -1, ArrowDown: 1 }[event.key]
  const isInColumn = (event.target as Element).closest(COLUMN)
  if (!isInColumn || (!by && event.key !== 'Enter')) return
  event.preventDefault()
  if (by) turn(event.target, by)
  else (event.currentTarget as Element).querySelector<HTMLElement>('.van-picker__confirm')?.click()
}

const observers = new WeakMap<HTMLElement, MutationObserver>()

/** Makes a picker's columns usable with keyboard, wheel and screen reader: `<VanDatePicker v-columns />`. */
export const vColumns: Directive<HTMLElement> = {
  mounted(picker) {
    const observer = new MutationObserver(() => describe(picker))
    observer.observe(picker, { subtree: true, childList: true, attributeFilter: ['class'] })
    observers.set(picker, observer)
    describe(picker)
    picker.addEventListener('keydown', press)
    picker.addEventListener('wheel', (event) => {
      event.preventDefault()
      turn(event.target, Math.sign(event.deltaY))
    })
  },
  unmounted: (picker) => observers.get(picker)?.disconnect(),
}
