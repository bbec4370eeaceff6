/*
 * Checks how typed numbers are read and rounded to fen, and that `readFen` and `yuanToCents` agree
 * on the same text.
 */
import { describe, expect, it } from 'vitest'
import { yuanToCents } from './money'
import { readDecimal, readFen, wholeFen } from './typedNumber'

describe('a typed number', () => {
  it.each([
    [' 12.5 ', 12.5],
    ['.5', 0.5],
    ['0', 0],
    ['１２．５', 12.5],
    ['1,000', 1000],
    ['12，345，678.5', 12_345_678.5],
  ])('%j reads as %j', (text, number) => expect(readDecimal(text)).toBe(number))

  // Commas must separate groups of exactly three digits, so "1,00" and "10,0000" fail, and "2，5"
  // isn't taken for 2.5.
  it.each(['', '1.', '1.2.3', '-1', '1e3', '0x10', '12件', 'Infinity', '1,00', '10,0000', '2，5', '2。5'])(
    '%j is no number',
    (text) => expect(readDecimal(text)).toBeUndefined(),
  )

  it('is an amount from one fen up to the largest exact integer', () => {
    // 0.004 yuan rounds to 0 fen, and twenty nines exceed the safe integers; both are refused like
    // an empty text.
    expect(['88.8', '0.01', '0.004', '0', '', '9'.repeat(20)].map(readFen)).toEqual([
      8880,
      1,
      undefined,
      undefined,
      undefined,
      undefined,
    ])
  })

  it.each([
    ['280', 28000],
    ['２８０', 28000],
    ['1e3', undefined],
    ['1.005', 101],
  ])('both functions read the same amount from %j', (text, fen) => {
    expect([readFen(text), yuanToCents(text)]).toEqual([fen, fen ?? 'invalid'])
  })
})

it('rounds half a fen up despite binary fractions', () => {
  // 1.005 * 100 is slightly below 100.5 in binary. Rounding to 13 digits first restores the half,
  // but leaves 2.4999 below it.
  expect([0.015 * 100, 1.005 * 100, 8.165 * 100, 2.4999 * 1].map(wholeFen)).toEqual([2, 101, 817, 2])
})
