import { onBeforeUnmount, ref, type Ref, watch } from 'vue'

/** Whether an element, such as the end of a list, is in the window or close to it. */
export function useNear(element: Readonly<Ref<HTMLElement | null | undefined>>) {
  const isNear = ref(false)
  let observer: IntersectionObserver | undefined
  watch(element, (now) => {
    observer?.disconnect()
    isNear.value = false
    if (!now) return
    observer = new IntersectionObserver((seen) => (isNear.value = seen.at(-1)!.isIntersecting), {
      rootMargin: '400px',
    })
    observer.observe(now)
  })
  onBeforeUnmount(() => observer?.disconnect())
  return isNear
}
