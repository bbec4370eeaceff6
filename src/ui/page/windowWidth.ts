import { onScopeDispose, ref } from 'vue'

/**
 * Calls `onChange` now and at each change with whether the window is wide. Returns a function that stops
 * this.
 */
function followWidth(onChange: (isWide: boolean) => void, least = 768): () => void {
  const wide = window.matchMedia(`(min-width: ${least}px)`)
  const follow = () => onChange(wide.matches)
  follow()
  wide.addEventListener('change', follow)
  return () => wide.removeEventListener('change', follow)
}

/**
 * Whether the window is at least this many pixels wide, by default as wide as the desktop layout needs.
 * Updated while the component exists.
 */
export function useWideWindow(least?: number) {
  const isWide = ref(false)
  onScopeDispose(followWidth((wide) => (isWide.value = wide), least))
  return isWide
}

/**
 * Keeps a class for the desktop or mobile layout on the page's body. Returns a function that stops the
 * updates.
 */
export const markWindowWidth = () =>
  followWidth((isWide) => {
    document.body.classList.toggle('desktop-mode', isWide)
    document.body.classList.toggle('mobile-mode', !isWide)
  })
