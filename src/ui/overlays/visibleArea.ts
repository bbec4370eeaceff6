import { ref } from 'vue'

/**
 * The part of the window that the on-screen keyboard leaves free: its distances from the top and bottom, as
 * CSS lengths.
 */
export const visibleArea = ref({ top: '0', bottom: '0' })

/**
 * Some phones show the keyboard over the page and only report it here; others make the whole window smaller.
 */
function follow() {
  const { offsetTop, height, scale } = window.visualViewport!
  const covered = document.documentElement.clientHeight - offsetTop - height
  const isCovered = scale === 1 && covered > 1
  visibleArea.value = { top: isCovered ? `${offsetTop}px` : '0', bottom: isCovered ? `${covered}px` : '0' }
}

/** Scrolls the focused field of a sheet into view when the keyboard opens. */
function showField() {
  const field = document.activeElement
  if (field?.closest('[role="dialog"]')) field.scrollIntoView({ block: 'nearest' })
}

window.visualViewport?.addEventListener('scroll', follow)
window.visualViewport?.addEventListener('resize', () => {
  follow()
  requestAnimationFrame(showField)
})
