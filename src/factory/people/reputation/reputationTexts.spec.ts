/*
 * Checks the texts and tones of reputation at their limits, 40 and 80, and for missing values.
 */
import { expect, it } from 'vitest'
import { changeText, levelCode, logTimeText, shownScore, scoreTone } from './reputationTexts'

// A score of 0 counts as unrated: it shows as 60 but keeps the tone `low`.
it.each([
  [undefined, 60, 'low'],
  [0, 60, 'low'],
  [39, 39, 'low'],
  [40, 40, undefined],
  [79, 79, undefined],
  [80, 80, 'high'],
])('a score of %s shows as %i', (score, shown, tone) => {
  expect([shownScore(score), scoreTone(score)]).toEqual([shown, tone])
})

it('formats changes, times and levels', () => {
  expect([5, 0, -3].map(changeText)).toEqual(['+5', '0', '-3'])
  expect([logTimeText('2027-01-05 08:05:00'), logTimeText()]).toEqual(['1/5 08:05', ''])
  expect(['gold', 'diamond', null].map(levelCode)).toEqual(['gold', 'bronze', 'bronze'])
})
