/*
 * Checks the text and tone for changes on both sides of 5, and that input which isn't a number
 * counts as no change.
 */
import { expect, it } from 'vitest'
import { changeOfRate } from './scrapRate'

it.each([
  [3.5, '↑ 3.5%', undefined],
  ['6', '↑ 6%', 'bad'],
  [-7.25, '↓ 7.25%', 'good'],
  ['', '持平', undefined],
  ['无', '持平', undefined],
])('shows a change of %j as %s', (change, text, tone) => {
  expect(changeOfRate(change)).toEqual({ text, tone })
})
