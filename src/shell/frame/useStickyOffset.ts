import { onUnmounted, ref } from 'vue'
import { followWidth } from '@/ui/page/windowWidth'

/** How far below the window's top a sticky element stays, so that the frame's bar doesn't cover it. */
export function useStickyOffset() {
  const offset = ref(0)
  onUnmounted(followWidth((isWide) => (offset.value = isWide ? 64 : 46)))
  return offset
}
