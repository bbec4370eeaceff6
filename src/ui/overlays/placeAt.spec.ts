/*
 * Checks the side on which an overlay opens and that its full height fits the window.
 */
import { expect, it } from 'vitest'
import { placeAt } from './placeAt'

const window = { width: 1280, height: 860 }

it.each([
  ['below a field', { left: 400, right: 880, top: 200, bottom: 252 }, { top: '256px', right: '400px' }],
  ['above one at the lower edge', { left: 400, right: 880, top: 700, bottom: 752 }, { bottom: '164px' }],
  [
    'towards the middle from a button at the window’s edge',
    { left: 1240, right: 1278, top: 90, bottom: 120 },
    { right: '8px' },
  ],
])('opens %s, inside the window', (_, field, place) => {
  const opened = placeAt(field, window)
  expect(opened).toMatchObject(place)
  // Distance from the anchored edge plus the greatest height: above the field at 700 that is 164 +
  // 688 = 852, under 860.
  const start = parseInt(opened.top ?? opened.bottom!)
  expect(start + parseInt(opened.maxHeight!)).toBeLessThan(window.height)
})
