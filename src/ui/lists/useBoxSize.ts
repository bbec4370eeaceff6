import { onScopeDispose, type Ref, watch } from 'vue'

/**
 * Calls `measure` when an element is rendered, and whenever its size changes or that of the elements that
 * `also` returns.
 */
export function useBoxSize(
  box: Readonly<Ref<HTMLElement | null>>,
  measure: () => void,
  also: (box: HTMLElement) => Iterable<Element> = () => [],
) {
  let sizes: ResizeObserver | undefined
  watch(
    box,
    (now) => {
      sizes?.disconnect()
      if (!now) return
      sizes = new ResizeObserver(measure)
      for (const each of [now, ...also(now)]) sizes.observe(each)
    },
    { flush: 'post', immediate: true },
  )
  onScopeDispose(() => sizes?.disconnect())
}
