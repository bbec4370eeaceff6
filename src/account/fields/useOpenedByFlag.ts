import { type Ref, watch } from 'vue'

/** Opens and closes a form by a flag of its page, and keeps both in step. */
export function useOpenedByFlag(show: Ref<boolean | undefined>, form: { isOpen: boolean }, open: () => void) {
  watch(show, (shown) => (shown ? open() : (form.isOpen = false)), { immediate: true })
  watch(
    () => form.isOpen,
    (isOpen) => (show.value = isOpen),
  )
}
