/*
 * Types key sequences into the keypad and checks both the display and the amount to save, which
 * differ while a calculation is incomplete.
 */
import { expect, it } from 'vitest'
import { amountOf, displayOf, EMPTY, type Key, press, quickAmount } from './keypad'

/**
 * One character stands for each key, so a sequence can be written as a string.
 */
const KEYS: Record<string, Key> = { '<': 'back', C: 'clear' }
const typed = (text: string, from = EMPTY) =>
  [...text].reduce((keypad, key) => press(keypad, KEYS[key] ?? (key as Key)), from)

// In the long number the eleventh digit is refused, but the point still fits, and then the 3 is
// refused. A second operator replaces nothing while the second number is empty.
it.each([
  ['05', '5', 5],
  ['.5', '0.5', 0.5],
  ['1234.5', '1,234.5', 1234.5],
  ['12..', '12.', 12],
  ['123456789012.3', '1,234,567,890.', 1234567890],
  ['50+30', '50 + 30', 80],
  ['50+', '50 + 0', 0],
  ['50++', '50 + 0', 0],
  ['50+<', '50 + 0', 0],
  ['5-8', '5 - 8', 0],
  ['1.25+1.25+', '2.5 + 0', 0],
  ['0.1+0.2', '0.1 + 0.2', 0.3],
  ['12.345', '12.345', 12.345],
  ['50+C', '0', 0],
  ['+-', '0', 0],
])('after the keys %s, shows %s and saves %d', (keys, display, amount) => {
  expect([displayOf(typed(keys)), amountOf(typed(keys))]).toEqual([display, amount])
})

it('replaces the whole input with a quick amount', () => {
  expect(displayOf(quickAmount(2000))).toBe('2,000')
  expect(displayOf(typed('5', quickAmount(2000)))).toBe('20,005')
})
