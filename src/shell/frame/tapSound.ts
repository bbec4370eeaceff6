import { useFeedback } from '@/ui/look/feedback'

/** Inputs that are pressed, not typed into. */
const TICK = 'input[type="checkbox"], input[type="radio"]'
const TYPED_INTO = 'input:not([type="checkbox"]):not([type="radio"])'
const TEXT_ENTRY = [
  TYPED_INTO,
  'textarea',
  'select',
  '[contenteditable]:not([contenteditable="false"])',
].join()
const CONTROL = [
  TICK,
  'button',
  'a',
  'summary',
  'label',
  '[role="button"]',
  '[role="link"]',
  '[role="tab"]',
  '[role="menuitem"]',
  '[role="switch"]',
  '[role="checkbox"]',
  '[role="radio"]',
  '[tabindex="0"]',
  '[onclick]',
].join()
const PRESSABLE_LOOK = '[class*="click"]'

/** Some rows only say by their cursor that they can be pressed. */
function hasPointer(target: Element): boolean {
  let element: Element | null = target
  for (let looked = 0; element && element !== document.body && looked < 5; looked++) {
    if (getComputedStyle(element).cursor === 'pointer') return true
    element = element.parentElement
  }
  return false
}

export function soundsOnTap(target: Element): boolean {
  // It swallows the press.
  if (target.closest('button[aria-busy="true"]')) return false
  // The browser presses a label's tick box itself, and that press is heard.
  if (!target.matches(TICK) && target.closest('label')?.control?.matches(TICK)) return false
  if (target.closest(TEXT_ENTRY)) return false
  return Boolean(target.closest(CONTROL)) || hasPointer(target) || Boolean(target.closest(PRESSABLE_LOOK))
}

/** A tap on anything that can be pressed is heard and felt; returns what ends it. */
export function soundTaps(): () => void {
  const { playTap } = useFeedback()
  const onClick = ({ target }: MouseEvent) => {
    if (target instanceof Element && soundsOnTap(target)) playTap()
  }
  // From the top down: a button in a row keeps its press from the row, and so from the page.
  document.addEventListener('click', onClick, { capture: true, passive: true })
  return () => document.removeEventListener('click', onClick, { capture: true })
}
