/*
 * Pins the exact coordinates, labels and paths that the chart functions compute from plain
 * numbers. Expected trend positions follow from a drawing area with x from 40 to 328 and y from 16
 * to 180, where a smaller y is higher up. The row readers are checked with fields under either
 * name and with amounts given as strings.
 */
import { expect, it } from 'vitest'
import { pieChart, shareRow, trendChart, trendRow } from './charts'

const day = (place: number, income = 0, expense = 0) => ({ label: String(place), income, expense })
const days = (count: number) => Array.from({ length: count }, (_, place) => day(place))
const gridTexts = (most: number) => trendChart([day(0, most)]).grid.map(({ text }) => text)

it('draws income and spending between the axes, the largest at the top', () => {
  // Three rows are 288 / 2 = 144 apart. The scale ends at 100, the largest value of either kind,
  // so 25 lies at 180 - 0.25 * 164 = 139.
  const { grid, lines, dots, labels } = trendChart([day(0, 100, 50), day(1), day(2, 25, 100)])
  expect(grid.map(({ y }) => y)).toEqual([16, 57, 98, 139, 180])
  expect(lines).toEqual([
    { kind: 'expense', points: '40,98 184,180 328,16' },
    { kind: 'income', points: '40,16 184,180 328,139' },
  ])
  // The middle day has no dots because both its values are 0, though the lines still pass through
  // it.
  expect(dots.map(({ kind, x, y }) => [kind, x, y])).toEqual([
    ['expense', 40, 98],
    ['income', 40, 16],
    ['expense', 328, 16],
    ['income', 328, 139],
  ])
  expect(labels.map(({ x, isLast }) => [x, isLast])).toEqual([
    [40, false],
    [184, false],
    [328, true],
  ])
})

it.each([
  [0, ['1', '1', '1', '0', '0']],
  [25_000, ['2.5万', '1.9万', '1.3万', '6.3千', '0']],
  [11_500, ['1.2万', '8.6千', '5.8千', '2.9千', '0']],
  [800, ['800', '600', '400', '200', '0']],
])('labels a scale up to %d', (most, texts) => {
  expect(gridTexts(most)).toEqual(texts)
})

// Beyond eight days the interval is a sixth of the count, rounded up: 2 for 9 days, 5 for 30.
it.each([
  [1, ['0']],
  [8, ['0', '1', '2', '3', '4', '5', '6', '7']],
  [9, ['0', '2', '4', '6', '8']],
  [30, ['0', '5', '10', '15', '20', '25']],
])('labels only some of %d days if there are more than eight', (count, names) => {
  expect(trendChart(days(count)).labels.map(({ text }) => text)).toEqual(names)
})

it('draws a single day at the left, with its label at the right', () => {
  const { lines, labels } = trendChart([day(0, 10)])
  expect(lines[1]!.points).toBe('40,16')
  expect(labels).toEqual([{ text: '0', x: 328, isLast: true }])
})

it('draws the slices clockwise from the top', () => {
  // Three of four parts end at 270°, the point 20 110, and need the large-arc flag. The skipped 0
  // still counts, so the second slice keeps place 2.
  expect(pieChart([3, 0, 1])).toEqual([
    { place: 0, share: '75.0', path: 'M 110 110 L 110 20 A 90 90 0 1 1 20 110 Z' },
    { place: 2, share: '25.0', path: 'M 110 110 L 20 110 A 90 90 0 0 1 110 20 Z' },
  ])
  expect(pieChart([0, 5])).toEqual([
    { place: 1, share: '100.0', path: 'M 110 20 A 90 90 0 1 1 110 200 A 90 90 0 1 1 110 20 Z' },
  ])
  expect(pieChart([0, 0])).toEqual([])
})

it('reads rows by either field name', () => {
  expect(trendRow({ label: '1月', income: '3.5', expense: 0 })).toEqual({
    label: '1月',
    income: 3.5,
    expense: 0,
  })
  expect(shareRow({ category_name: '餐饮', amount: '12.5' })).toEqual({ name: '餐饮', total: 12.5 })
  // A total of 0 is a value, so `amount` is only read if `total` is null or undefined.
  expect(shareRow({ name: '交通', total: 0, amount: 9 })).toEqual({ name: '交通', total: 0 })
})
