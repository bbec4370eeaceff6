/** The page's mark for the wide or the narrow form; returns what ends it. */
export function markWindowWidth(): () => void {
  const wide = window.matchMedia('(min-width: 768px)')
  const mark = () => {
    document.body.classList.toggle('desktop-mode', wide.matches)
    document.body.classList.toggle('mobile-mode', !wide.matches)
  }
  mark()
  wide.addEventListener('change', mark)
  return () => wide.removeEventListener('change', mark)
}
