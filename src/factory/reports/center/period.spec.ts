/*
 * Checks the date arithmetic behind the report periods, and the grouping of the report tabs. The
 * dates lie around a leap-year February and the ends of weeks and months, where mistakes would
 * show.
 */
import { expect, it } from 'vitest'
import { buildReportRange, monthToRange, stepAnchor } from './period'
import { tabsOf } from './tabs'

it.each([
  ['day', '2024-05-08', '2024-05-08', '2024-05-08', '2024年5月8日'],
  // A Sunday belongs to the week that began six days before.
  ['week', '2024-05-12', '2024-05-06', '2024-05-12', '05-06 至 05-12'],
  ['week', '2024-05-13', '2024-05-13', '2024-05-19', '05-13 至 05-19'],
  ['month', '2024-02-10', '2024-02-01', '2024-02-29', '2024年2月'],
  ['custom', '2024-02-10', '2024-02-01', '2024-02-29', '2024年2月'],
] as const)('finds the %s that contains %s', (type, anchor, start, end, label) => {
  expect(buildReportRange(type, anchor)).toMatchObject({ start, end, label })
})

// Here the anchor lies in another month and must have no effect; without chosen days, as in the
// last case above, "custom" falls back to the anchor's month.
it('uses the chosen days for a custom period', () => {
  const chosen = { start: '2024-05-03', end: '2024-05-20' }
  expect(buildReportRange('custom', '2024-01-01', chosen)).toEqual({
    type: 'custom',
    ...chosen,
    label: '2024-05-03 至 2024-05-20',
  })
})

// From January 31, "2024-02-31" is compared as text with the month's last day, "2024-02-29", and
// the smaller one wins.
it.each([
  ['month', '2024-01-31', 1, '2024-02-29'],
  ['month', '2024-03-31', -1, '2024-02-29'],
  ['month', '2024-01-15', -1, '2023-12-15'],
  ['week', '2024-02-28', 1, '2024-03-06'],
  ['day', '2024-03-01', -1, '2024-02-29'],
] as const)('moves the %s of %s by %i, to %s', (type, anchor, by, next) => {
  expect(stepAnchor(type, anchor, by)).toBe(next)
})

it('returns the first and last day of a month, and no dates without a month', () => {
  expect([monthToRange('2024-02'), monthToRange('')]).toEqual([
    { start: '2024-02-01', end: '2024-02-29' },
    {},
  ])
})

it('shows the reports of a group in the order of the page, with a line between groups', () => {
  // Marks each tab that starts a group with "|". The first tab shown has none, even when its group
  // is shown alone.
  const shown = (group?: string) =>
    tabsOf(group).map(({ label, startsGroup }) => (startsGroup ? `|${label}` : label))
  expect(shown('finance')).toEqual(['利润', '财务', '库存'])
  expect(shown().join('')).toBe('产量工资|销售采购|利润财务库存|品质')
})
