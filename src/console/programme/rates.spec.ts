/*
 * Tests the conversion of rates to percentages and back, the refusal of invalid percentages, the
 * programme's state at a fixed time and the shortening of stored moments.
 */
import { expect, it } from 'vitest'
import { fractionOf, inputMoment, percentText, programmeState, percentError } from './rates'

it('converts a rate to a percentage and back without rounding errors', () => {
  // In floating point, 0.29 * 100 is 28.999999999999996, so these rates fail without rounding.
  for (const rate of [0, 0.07, 0.29, 0.3, 0.3333, 1]) expect(fractionOf(percentText(rate))).toBe(rate)
  expect(percentText(0.29)).toBe('29')
  expect(fractionOf('')).toBe(0)
})

it.each(['300', '-1', '1e1', 'x'])('refuses %s as a percentage', (typed) => {
  expect(percentError(typed)).toBeTruthy()
})

it.each([
  [false, '', '', 'off'],
  [true, '', '', 'on'],
  [true, '2027-01-02T08:01', '', 'ahead'],
  [true, '2027-01-02T08:00', '2027-01-02T08:00', 'on'],
  [true, '', '2027-01-02T07:59', 'over'],
] as const)(
  'finds the state of the programme when switched on is %s, from "%s" to "%s": %s',
  (isOn, start, end, state) => {
    const terms = { activity_active: isOn, activity_start_at: start, activity_end_at: end }
    // The 30 seconds matter: a programme that starts and ends at 08:00 is still on, as its last
    // minute counts in full.
    expect(programmeState(terms, new Date('2027-01-02T08:00:30'))).toBe(state)
  },
)

it('shortens a stored moment to the minute', () => {
  expect(inputMoment('2027-01-02 08:00:30')).toBe('2027-01-02T08:00')
  expect(inputMoment(null)).toBe('')
})
