import { ref } from 'vue'

/** Where the on-screen keyboard leaves the window free, as the `inset` of what must fit in there. */
export const visibleArea = ref('0')

/** Some phones lay the keyboard over the page and tell it only here; others make the whole window smaller. */
function follow() {
  const { offsetTop, height, scale } = window.visualViewport!
  const covered = document.documentElement.clientHeight - offsetTop - height
  visibleArea.value = scale === 1 && covered > 1 ? `${offsetTop}px 0 ${covered}px` : '0'
}

/** The field that the keyboard came for stays in sight, also inside a sheet. */
function showField() {
  const field = document.activeElement
  if (field?.closest('[role="dialog"]')) field.scrollIntoView({ block: 'nearest' })
}

window.visualViewport?.addEventListener('scroll', follow)
window.visualViewport?.addEventListener('resize', () => {
  follow()
  requestAnimationFrame(showField)
})
