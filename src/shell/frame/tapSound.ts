import { useFeedback } from '@/ui/look/feedback'

/** Inputs that are clicked, not typed into. */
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

/**
 * Whether the element or a close ancestor has a pointer cursor, the only sign that some rows are clickable.
 */
function hasPointer(target: Element): boolean {
  let element: Element | null = target
  for (let depth = 0; element && element !== document.body && depth < 5; depth++) {
    if (getComputedStyle(element).cursor === 'pointer') return true
    element = element.parentElement
  }
  return false
}

/** Whether a tap on this element makes the tap sound. */
export function soundsOnTap(target: Element): boolean {
  // A busy button ignores the tap.
  if (target.closest('button[aria-busy="true"]')) return false
  // The browser repeats the tap as a click on the label's checkbox, which makes the sound.
  if (!target.matches(TICK) && target.closest('label')?.control?.matches(TICK)) return false
  if (target.closest(TEXT_ENTRY)) return false
  return Boolean(target.closest(CONTROL)) || hasPointer(target) || Boolean(target.closest(PRESSABLE_LOOK))
}

/** Plays the tap sound at every tap on a control. Returns a function that stops this. */
export function soundTaps(): () => void {
  const { playTap } = useFeedback()
  const onClick = ({ target }: MouseEvent) => {
    if (target instanceof Element && soundsOnTap(target)) playTap()
  }
  // In the capture phase, because buttons in rows stop their clicks from bubbling.
  document.addEventListener('click', onClick, { capture: true, passive: true })
  return () => document.removeEventListener('click', onClick, { capture: true })
}
