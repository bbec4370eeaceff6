import { onUnmounted, ref } from 'vue'

/** How far below the window's top a sticky element stays, so that the frame's bar doesn't cover it. */
export function useStickyOffset() {
  const wide = window.matchMedia('(min-width: 768px)')
  const offset = ref(0)
  const follow = () => (offset.value = wide.matches ? 64 : 46)
  follow()
  wide.addEventListener('change', follow)
  onUnmounted(() => wide.removeEventListener('change', follow))
  return offset
}
