import { type Ref, watch } from 'vue'

/** A form that its page shows and hides by a flag. */
export function useShown(show: Ref<boolean | undefined>, form: { isOpen: boolean }, open: () => void) {
  watch(show, (shown) => (shown ? open() : (form.isOpen = false)), { immediate: true })
  watch(
    () => form.isOpen,
    (isOpen) => (show.value = isOpen),
  )
}
