/*
 * Runs the formatters for money, quantities, dates and finance through one table of function name,
 * arguments and expected result. Each row finds its function by name in an object merged from the
 * four modules, so a further case needs only a further row. A separate test sets the device's
 * clock years back and teaches the clock module another time, to see that the current year and
 * month follow the service. It changes state that is shared through `learnServiceTime`, so it sets
 * that back at its end.
 */
import { describe, expect, it, vi } from 'vitest'
import { learnServiceTime } from '../clock'
import * as dates from './dates'
import * as finance from './finance'
import * as money from './money'
import * as quantity from './quantity'

/**
 * If two of these modules exported the same name, the later one would silently win here and its
 * rows would test the wrong function.
 */
const formatters = { ...money, ...quantity, ...dates, ...finance } as Record<string, unknown>

describe('formatters', () => {
  // Prices show how decimals are chosen: 1.5 has one digit after the point, which is raised to the
  // minimum of two, while "0.4256" keeps its four. The date with a Z moves eight hours ahead, from
  // 23:08 on 5 May to 07:08 on 6 May; texts without a zone keep their hours.
  it.each([
    ['formatNumberGrouped', [1234567.891], '1,234,567.89'],
    ['formatNumberGrouped', [-1234.5], '-1,234.50'],
    ['formatNumberGrouped', [-123456, { decimals: 0 }], '-123,456'],
    ['formatMoney', [1234], '¥1,234.00'],
    ['formatMoney', [-1234.5], '-¥1,234.50'],
    ['formatMoney', ['not a number'], '¥0.00'],
    ['formatMoney', [0.005], '¥0.01'],
    ['formatMoney', [-0.001], '-¥0.00'],
    ['formatMoney', [1234.4, { decimals: 0 }], '¥1,234'],
    ['formatMoney', [1234, { grouped: false }], '¥1234.00'],
    ['formatPrice', [1.5], '¥1.50'],
    ['formatPrice', ['0.4256'], '¥0.4256'],
    ['formatYuanText', ['-5.00'], '-¥5.00'],
    ['formatYuanText', [], '¥'],
    ['formatYuanText', [5], '¥5'],
    ['formatAmount2', [null], '0.00'],
    ['centsToYuan', ['x'], 0],
    ['centsToYuanText', [150], '1.5'],
    ['centsToYuanText', [100], '1'],
    ['centsToYuanText', [0], ''],
    ['centsToYuanText', [-5], ''],
    ['yuanToCents', [' 12.34 '], 1234],
    ['yuanToCents', ['100000'], 10_000_000],
    ['yuanToCents', ['100000.01'], 'invalid'],
    ['yuanToCents', ['0'], 'invalid'],
    ['yuanToCents', ['0.004'], 'invalid'],
    ['yuanToCents', ['1.2.3'], 'invalid'],
    ['yuanToCents', [' '], null],
    ['formatQuantity', [12.5], '12.5'],
    ['formatQuantity', ['2.50'], '2.5'],
    ['formatQuantity', [1.23456], '1.235'],
    ['formatQuantity', [-0.0004], '0'],
    ['formatQuantity', [16663], '16,663'],
    ['formatQuantity', ['-1234567.5'], '-1,234,567.5'],
    ['formatQuantity', [], '0'],
    ['formatSignedQuantity', [3], '+3'],
    ['formatSignedQuantity', [-3], '-3'],
    ['formatSignedQuantity', [undefined], '0'],
    ['formatDate', ['2024-05-06 23:30'], '2024-05-06'],
    ['formatDate', ['no date'], ''],
    ['formatDate', [null], ''],
    ['formatDateTime', ['2024-05-06 07:08:09'], '2024-05-06 07:08'],
    ['formatDateTime', ['2024-05-05T23:08:09Z'], '2024-05-06 07:08'],
    ['formatDateTime', ['2024-05-06'], '2024-05-06 00:00'],
    ['formatDateTime', ['2024-13-40T99:00:00'], '2024-13-40 99:00'],
    ['formatDateTimeShort', ['2024-05-06'], '2024-05-06'],
    ['formatDateTimeShort', ['2024-05-06 00:00:00'], '2024-05-06'],
    ['formatDateTimeShort', ['2024-05-06T08:00'], '2024-05-06 08:00'],
    ['formatDateTimeShort', ['soon'], 'soon'],
    ['formatDateTimeChinese', ['2024-05-06 07:08'], '2024年5月6日 07:08'],
    ['formatDateTimeChinese', [''], ''],
    ['recentPeriods', [3, new Date(2025, 0, 31)], ['2025-01', '2024-12', '2024-11']],
    ['voucherStatusLabel', ['POSTED'], '已过账'],
    ['voucherStatusLabel', ['archived'], 'archived'],
    ['voucherStatusLabel', [], '未知'],
    ['formatCents', [-123456], '-1,234.56'],
    ['formatCentsYuan', [-500], '-¥5.00'],
    ['formatCentsYuan', [0], '¥0.00'],
    ['formatCentsYuan', [null], '—'],
    ['unwrapList', [{ items: [1] }], [1]],
    ['unwrapList', [{ data: { list: [1] } }], [1]],
    ['unwrapList', [{ total: 3 }], []],
  ])('%s(%j) is %j', (name, args, expected) => {
    // Because of the cast, a misspelt name compiles and fails only when the missing function is
    // called.
    const format = formatters[name] as (...args: unknown[]) => unknown
    expect(format(...args)).toEqual(expected)
  })
})

it('takes the current year and month from the service on a phone whose clock was reset', () => {
  // Only `Date` is faked, so timers keep running normally. Months count from 0, so month 2 below
  // is March.
  vi.useFakeTimers({ now: new Date(2020, 0, 1), toFake: ['Date'] })
  learnServiceTime(String(new Date(2027, 2, 15).getTime()))
  expect([finance.currentFinanceYear(), finance.currentFinancePeriod()]).toEqual([2027, '2027-03'])
  expect(finance.recentPeriods(1)).toEqual(['2027-03'])
  // Teaches the device's own time, so that the difference of seven years doesn't reach later
  // tests.
  learnServiceTime(String(Date.now()))
  vi.useRealTimers()
})
