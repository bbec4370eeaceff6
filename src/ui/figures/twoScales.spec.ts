/*
 * Checks that both scales have zero at the same share of their height: -250000 to 1000000 and
 * -200000 to 800000 both have a fifth below it.
 */
import { expect, it } from 'vitest'
import { scalesWithOneZero } from './twoScales'

it.each([
  [
    [982504, 428916],
    [553588, -24000],
    [-250000, 1000000],
    [-200000, 800000],
  ],
  [[900], [300, 120], [0, 1000], [0, 400]],
  [[0, 1200], [-1200], [-1500, 2000], [-1500, 2000]],
  [[0], [0], [0, 4], [0, 4]],
])('puts the zeros of bars %j and a line %j at the same height', (bars, line, left, right) => {
  // Adding 0 turns -0 into 0, which `toEqual` would otherwise tell apart.
  const spans = scalesWithOneZero(bars, line).map(({ min, max }) => [min + 0, max])
  expect(spans).toEqual([left, right])
})
