import { ref } from 'vue'

/** Where the on-screen keyboard leaves the window free, as the edges of what must fit in there. */
export const visibleArea = ref({ top: '0', bottom: '0' })

/** Some phones lay the keyboard over the page and tell it only here; others make the whole window smaller. */
function follow() {
  const { offsetTop, height, scale } = window.visualViewport!
  const covered = document.documentElement.clientHeight - offsetTop - height
  const isCovered = scale === 1 && covered > 1
  visibleArea.value = { top: isCovered ? `${offsetTop}px` : '0', bottom: isCovered ? `${covered}px` : '0' }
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
