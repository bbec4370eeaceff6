import { onScopeDispose, ref } from 'vue'

/** Tells now and at every change whether the window is wide; returns what ends it. */
function followWidth(tell: (isWide: boolean) => void, least = 768): () => void {
  const wide = window.matchMedia(`(min-width: ${least}px)`)
  const follow = () => tell(wide.matches)
  follow()
  wide.addEventListener('change', follow)
  return () => wide.removeEventListener('change', follow)
}

/** Whether the window is wide enough, for the desktop form unless told otherwise, for as long as the component lives. */
export function useWideWindow(least?: number) {
  const isWide = ref(false)
  onScopeDispose(followWidth((wide) => (isWide.value = wide), least))
  return isWide
}

/** The page's mark for the wide or the narrow form; returns what ends it. */
export const markWindowWidth = () =>
  followWidth((isWide) => {
    document.body.classList.toggle('desktop-mode', isWide)
    document.body.classList.toggle('mobile-mode', !isWide)
  })
