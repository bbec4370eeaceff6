import { type Ref, watch } from 'vue'

/** Opens or closes a form when `show` changes, and updates `show` when the form is opened or closed. */
export function useOpenedByFlag(show: Ref<boolean | undefined>, form: { isOpen: boolean }, open: () => void) {
  watch(show, (shown) => (shown ? open() : (form.isOpen = false)), { immediate: true })
  watch(
    () => form.isOpen,
    (isOpen) => (show.value = isOpen),
  )
}
