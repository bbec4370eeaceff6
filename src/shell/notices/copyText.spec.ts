/*
 * Checks that a copy from today shows only its time, and one from yesterday its date too.
 */
import { expect, it } from 'vitest'
import { copyText } from './copyText'

it.each([
  ['2027-01-02T14:05', false, '网络不稳，这是 14:05 的数据'],
  ['2027-01-01T23:50', true, '网络不稳，这是 1月1日 23:50 的数据，之后记的还没算进来'],
])('a copy of %s says so', (moment, isOvertaken, text) =>
  expect(copyText({ at: Date.parse(moment), isOvertaken }, new Date('2027-01-02T18:00'))).toBe(text),
)
