import { type Ref, ref } from 'vue'
import { useBoxSize } from './useBoxSize'

/**
 * Whether an element has more content than it shows. It must then be focusable, for scrolling with the
 * keyboard.
 */
export function useOverflow(box: Readonly<Ref<HTMLElement | null>>) {
  const overflows = ref(false)
  function measure() {
    const { scrollWidth = 0, clientWidth = 0, scrollHeight = 0, clientHeight = 0 } = box.value ?? {}
    overflows.value = scrollWidth > clientWidth || scrollHeight > clientHeight
  }
  useBoxSize(box, measure, ({ children }) => children)
  return overflows
}
