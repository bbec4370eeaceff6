/*
 * Gives feedback for clicks anywhere in the document that land on something pressable. A single
 * listener on the document passes the clicked element to `soundsOnTap`, which decides by selectors
 * and by the cursor.
 */
import { useFeedback } from '@/ui/feedback'

const TEXT_ENTRY = [
  'input',
  'textarea',
  'select',
  '[contenteditable]:not([contenteditable="false"])',
  '.van-field',
  '.van-search',
  '.van-slider',
].join()
const CONTROL = [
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
  '.van-field__right-icon',
  '.van-uploader__preview',
].join()
const PRESSABLE_LOOK =
  '[class*="click"], .van-cell, .van-contact-card, .van-card, .van-tag, .van-icon, .van-notice-bar, .van-calendar__day, .van-tree-select__item'

/** Some rows only say by their cursor that they can be pressed. */
function hasPointer(target: Element): boolean {
  let element: Element | null = target
  // Looks at the element itself and at most four ancestors, and stops before the body.
  for (let looked = 0; element && element !== document.body && looked < 5; looked++) {
    if (getComputedStyle(element).cursor === 'pointer') return true
    element = element.parentElement
  }
  return false
}

/**
 * The icon in a field is checked first, because the field around it counts as text entry and would
 * silence it. Text entry also wins over a control around it: an input inside a label stays silent.
 */
export const soundsOnTap = (target: Element) =>
  Boolean(target.closest('.van-field__right-icon')) ||
  (!target.closest(TEXT_ENTRY) &&
    (Boolean(target.closest(CONTROL)) || hasPointer(target) || Boolean(target.closest(PRESSABLE_LOOK))))

/** A tap on anything that can be pressed is heard and felt; returns what ends it. */
export function soundTaps(): () => void {
  const { playTap } = useFeedback()
  const onClick = ({ target }: MouseEvent) => {
    if (target instanceof Element && soundsOnTap(target)) playTap()
  }
  document.addEventListener('click', onClick, { passive: true })
  return () => document.removeEventListener('click', onClick)
}
