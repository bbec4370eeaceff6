import type { BookkeepingTrendPoint, CategorySpending } from '@/core/model/books/cash'

/** Geometry of the charts, in the units of their SVG view boxes. */

/** A point of the trend: income and expenses of one day or month, in yuan. */
export interface TrendRow {
  label: string
  income: number
  expense: number
}
const figure = (value: unknown) => Number(value) || 0

/** Reads a point of the trend, whose fields have different names in some responses. */
export const trendRow = ({ date, label, income, expense }: BookkeepingTrendPoint): TrendRow => ({
  label: date || label || '',
  income: figure(income),
  expense: figure(expense),
})

/** Reads the total of a category, whose fields have different names in some responses. */
export const shareRow = ({ name, category_name, total, amount }: CategorySpending) => ({
  name: name || category_name || '',
  total: figure(total ?? amount),
})

/** Size of the line chart's SVG view box, which its coordinates refer to. */
export const TREND_BOX = { width: 340, height: 200 }
const [LEFT, RIGHT, TOP, BOTTOM] = [40, 328, 16, 180]
const GRID_LINES = 5

const oneDecimal = (value: number, unit: number) => (Math.round((value * 10) / unit) / 10).toFixed(1)

/** Short label for the axis, such as "1.2万". */
function axisText(value: number): string {
  if (value >= 10_000) return `${oneDecimal(value, 10_000)}万`
  return value >= 1000 ? `${oneDecimal(value, 1000)}千` : String(Math.round(value))
}

const KINDS = ['expense', 'income'] as const

/** Line chart of income and expenses. With more than eight rows, only some of them have a label. */
export function trendChart(rows: TrendRow[]) {
  const most = Math.max(0, ...rows.flatMap(({ income, expense }) => [income, expense])) || 1
  const step = (RIGHT - LEFT) / Math.max(1, rows.length - 1)
  const xOf = (place: number) => LEFT + place * step
  const yOf = (value: number) => BOTTOM - (value / most) * (BOTTOM - TOP)
  const every = rows.length > 8 ? Math.ceil(rows.length / 6) : 1
  const isLast = (place: number) => place === rows.length - 1
  return {
    left: LEFT,
    right: RIGHT,
    grid: Array.from({ length: GRID_LINES }, (_, line) => ({
      y: TOP + (line * (BOTTOM - TOP)) / (GRID_LINES - 1),
      text: axisText((most * (GRID_LINES - 1 - line)) / (GRID_LINES - 1)),
    })),
    /** Expenses first, so that income is drawn on top. */
    lines: KINDS.map((kind) => ({
      kind,
      points: rows.map((row, place) => `${xOf(place)},${yOf(row[kind])}`).join(' '),
    })),
    dots: rows.flatMap((row, place) =>
      KINDS.filter((kind) => row[kind] > 0).map((kind) => ({ kind, x: xOf(place), y: yOf(row[kind]) })),
    ),
    labels: rows.flatMap(({ label }, place) =>
      place % every ? [] : [{ text: label, x: isLast(place) ? RIGHT : xOf(place), isLast: isLast(place) }],
    ),
  }
}

/** Width and height of the pie chart's SVG view box. */
export const PIE_BOX = 220
const [CENTRE, RADIUS] = [PIE_BOX / 2, 90]
const COLORS = 15
/** Colour of a row, in the chart and in the legend. */
export const sliceColor = (place: number) => `var(--chart-${(place % COLORS) + 1})`

/** Point on the circle for a share from 0 to 1, clockwise from the top. */
function pointAt(share: number): string {
  const angle = share * 2 * Math.PI
  const [x, y] = [CENTRE + RADIUS * Math.sin(angle), CENTRE - RADIUS * Math.cos(angle)]
  return `${Number(x.toFixed(3))} ${Number(y.toFixed(3))}`
}

function slicePath(from: number, share: number): string {
  const arc = `A ${RADIUS} ${RADIUS} 0`
  // SVG doesn't draw an arc that ends at its own start, so a full circle consists of two halves.
  if (share >= 1) return `M ${pointAt(0)} ${arc} 1 1 ${pointAt(0.5)} ${arc} 1 1 ${pointAt(0)} Z`
  return `M ${CENTRE} ${CENTRE} L ${pointAt(from)} ${arc} ${share > 0.5 ? 1 : 0} 1 ${pointAt(from + share)} Z`
}

interface Slice {
  /** Index of its row. */
  place: number
  path: string
  /** In percent, with one decimal. */
  share: string
}

/** Slices for the given values, clockwise. Values of 0 have none. */
export function pieChart(values: number[]): Slice[] {
  const total = values.reduce((sum, value) => sum + value, 0)
  let before = 0
  return values.flatMap((value, place) => {
    if (!(total > 0) || value <= 0) return []
    const [from, share] = [before / total, value / total]
    before += value
    return [{ place, path: slicePath(from, share), share: (Math.round(share * 1000) / 10).toFixed(1) }]
  })
}
