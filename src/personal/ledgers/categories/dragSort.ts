import { reactive } from 'vue'

const MIN_MOVE_PX = 8
const HOLD_MS = 200
const ROW_PX = 72

/** The index where a row is dropped after moving by `offset` pixels, rounded to a row within the list. */
export function dropIndex(from: number, offset: number, count: number): number {
  const steps = Math.round(offset / ROW_PX)
  return Math.min(count - 1, Math.max(0, from + steps))
}

/** The rows after one of them was moved to another index. */
export function moveRow<T>(rows: T[], from: number, to: number): T[] {
  const rest = rows.filter((_, place) => place !== from)
  return [...rest.slice(0, to), rows[from]!, ...rest.slice(to)]
}

const AT_REST = { place: -1, startX: 0, startY: 0, startedAt: 0, dragging: false, offset: 0 }

/**
 * Sorts rows by dragging on a touch screen, and calls `drop` if a row ends at another index. Resting a finger
 * on a row lifts it; moving at once scrolls the page.
 */
export function useDragSort(count: () => number, drop: (from: number, to: number) => unknown) {
  const drag = reactive({ ...AT_REST })
  const cancel = () => Object.assign(drag, AT_REST)
  return {
    drag,
    start(place: number, { touches, timeStamp }: TouchEvent) {
      if (touches.length === 1)
        Object.assign(drag, AT_REST, {
          place,
          startX: touches[0]!.clientX,
          startY: touches[0]!.clientY,
          startedAt: timeStamp,
        })
      else cancel()
    },
    move(place: number, event: TouchEvent) {
      if (place !== drag.place) return
      const { clientX, clientY } = event.touches[0]!
      const [dx, dy] = [Math.abs(clientX - drag.startX), clientY - drag.startY]
      const hasRested = event.timeStamp - drag.startedAt > HOLD_MS
      // This touch scrolls the page or swipes the row, until the finger is lifted.
      if (!drag.dragging && (dx > MIN_MOVE_PX || (Math.abs(dy) > MIN_MOVE_PX && !hasRested))) return cancel()
      if (Math.abs(dy) > MIN_MOVE_PX) Object.assign(drag, { dragging: true, offset: dy })
      // Keeps the page from scrolling, and the end of the drag from counting as a tap.
      if (drag.dragging && event.cancelable) event.preventDefault()
    },
    end(place: number, event: TouchEvent) {
      if (place !== drag.place) return
      const { dragging, offset } = drag
      cancel()
      if (!dragging) return
      if (event.cancelable) event.preventDefault()
      const to = dropIndex(place, offset, count())
      if (to !== place) drop(place, to)
    },
    cancel,
  }
}
