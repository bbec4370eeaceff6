/*
 * Checks how raw input becomes numbers, dates and texts, and which values are refused; only the
 * date test fakes the clock, which is restored after each test.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { number, text, workDay } from './fields'

afterEach(() => vi.useRealTimers())

// `toBe` compares with `Object.is`, so NaN matches NaN. `Number([5])` alone would give 5.
it.each([
  ['12', 12],
  [' 0.5 ', 0.5],
  ['Infinity', Number.NaN],
  [JSON.parse('1e999'), Number.NaN],
  ['', Number.NaN],
  [[5], Number.NaN],
  [true, Number.NaN],
])('reads %j as the number %d', (value, expected) => expect(number(value)).toBe(expected))

it('accepts the next date only in the last hour of a day', () => {
  vi.useFakeTimers({ now: new Date('2027-01-31T22:30:00'), toFake: ['Date'] })
  expect(() => workDay('2027-02-01')).toThrow('不能选择未来时间')
  // An hour after 23:30 is already 1 February; an hour after 22:30 was still 31 January.
  vi.setSystemTime(new Date('2027-01-31T23:30:00'))
  expect(workDay('2027-02-01')).toBe('2027-02-01')
  expect(() => workDay('2027-02-31')).toThrow('日期不正确')
})

it('refuses a text that is too long, and removes only invisible characters', () => {
  // These 200 characters lose their leading space, leaving 199.
  expect(text(' 漏'.repeat(100))).toBe('漏' + ' 漏'.repeat(99))
  expect(() => text('漏'.repeat(201))).toThrow('内容太长：最多 200 字，现在 201 字')
  expect(text('漏'.repeat(201), 'note')).toHaveLength(201)
  expect(text('油管\u0000\u000b漏油\r\n换过')).toBe('油管漏油\n换过')
})
