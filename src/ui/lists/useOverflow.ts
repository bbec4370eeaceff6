import { onScopeDispose, type Ref, ref, watch } from 'vue'

/** Whether a box holds more than it shows: then the keys have to get there, too, to scroll it. */
export function useOverflow(box: Readonly<Ref<HTMLElement | null>>) {
  const overflows = ref(false)
  let sizes: ResizeObserver | undefined

  function measure() {
    const { scrollWidth = 0, clientWidth = 0, scrollHeight = 0, clientHeight = 0 } = box.value ?? {}
    overflows.value = scrollWidth > clientWidth || scrollHeight > clientHeight
  }
  watch(
    box,
    (now) => {
      sizes?.disconnect()
      if (!now) return
      sizes = new ResizeObserver(measure)
      for (const each of [now, ...now.children]) sizes.observe(each)
    },
    { flush: 'post', immediate: true },
  )
  onScopeDispose(() => sizes?.disconnect())
  return overflows
}
