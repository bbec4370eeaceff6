/**
 * Touch listeners for `v-bind` that call `step` after a horizontal swipe: 1 (next) to the left, -1 (previous)
 * to the right. Vertical scrolling is ignored.
 */
export function swipes(step: (by: 1 | -1) => void) {
  let from = { x: 0, y: 0 }
  const at = (event: TouchEvent) => {
    const { clientX: x, clientY: y } = event.changedTouches[0]!
    return { x, y }
  }
  return {
    onTouchstart: (event: TouchEvent) => (from = at(event)),
    onTouchend(event: TouchEvent) {
      const { x, y } = at(event)
      const [across, down] = [x - from.x, Math.abs(y - from.y)]
      if (Math.abs(across) > 60 && Math.abs(across) > 2 * down) step(across < 0 ? 1 : -1)
    },
  }
}
