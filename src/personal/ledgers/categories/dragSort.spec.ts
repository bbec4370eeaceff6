/*
 * Feeds made-up touch events to useDragSort and checks which drops it reports, then tests moveRow
 * by itself. Positions and time stamps are passed in, so no test has to wait for a finger to rest.
 */
import { expect, it, vi } from 'vitest'
import { moveRow, useDragSort } from './dragSort'

const touch = (clientY: number, timeStamp: number, clientX = 50) =>
  ({
    touches: [{ clientX, clientY }],
    timeStamp,
    cancelable: true,
    preventDefault: vi.fn(),
  }) as unknown as TouchEvent

// Columns: starting row, milliseconds until the move, pixels moved, expected index. With rows of
// 72 pixels, 36 is half a step and rounds up to 1, while -36 rounds to 0, so the row stays.
// Results beyond the list are limited to 0 and 3.
it.each([
  ['let go too soon', 1, 150, 300, undefined],
  ['hardly moved', 1, 400, 8, undefined],
  ['a row down', 1, 300, 80, 2],
  ['half a row down', 1, 300, 36, 2],
  ['half a row up', 1, 300, -36, undefined],
  ['beyond the first', 1, 300, -200, 0],
  ['beyond the last', 1, 300, 900, 3],
])('drops a row where the finger left it: %s', (_, from, after, by, to) => {
  const drop = vi.fn()
  const { drag, ...rows } = useDragSort(() => 4, drop)
  rows.start(from, touch(100, 0))
  rows.move(from, touch(100 + by, after))
  rows.end(from, touch(100 + by, after + 1))
  expect(drop.mock.calls).toEqual(to === undefined ? [] : [[from, to]])
  expect(drag).toMatchObject({ place: -1, dragging: false, offset: 0 })
})

it.each([
  ['scrolls the page', 50, 130],
  ['swipes the row', 80, 102],
])('does not drag a row when the finger %s from the start', (_, x, y) => {
  const drop = vi.fn()
  const rows = useDragSort(() => 4, drop)
  rows.start(1, touch(100, 0))
  rows.move(1, touch(y, 90, x))
  // By now the finger has rested long enough, but the first move has already cancelled the drag.
  const late = touch(280, 600)
  rows.move(1, late)
  expect(late.preventDefault).not.toHaveBeenCalled()
  rows.end(1, touch(280, 700))
  expect(drop).not.toHaveBeenCalled()
})

it('moves the other rows together', () => {
  expect(moveRow(['a', 'b', 'c', 'd'], 0, 2)).toEqual(['b', 'c', 'a', 'd'])
  expect(moveRow(['a', 'b', 'c', 'd'], 3, 1)).toEqual(['a', 'd', 'b', 'c'])
})
