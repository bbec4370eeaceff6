import type { BookkeepingTrendPoint, CategorySpending } from '@/core/model/books/cash'

/**
 * Charts as plain geometry: what is drawn where, in the units of the drawing's own box. The page turns it into vector
 * graphics.
 */

export interface TrendRow {
  label: string
  income: number
  expense: number
}
const figure = (value: unknown) => Number(value) || 0

export const trendRow = ({ date, label, income, expense }: BookkeepingTrendPoint): TrendRow => ({
  label: date || label || '',
  income: figure(income),
  expense: figure(expense),
})

export const shareRow = ({ name, category_name, total, amount }: CategorySpending) => ({
  name: name || category_name || '',
  total: figure(total ?? amount),
})

export const TREND_BOX = { width: 340, height: 200 }
const [LEFT, RIGHT, TOP, BOTTOM] = [40, 328, 16, 180]
const GRID_LINES = 5

const oneDecimal = (value: number, unit: number) => (Math.round((value * 10) / unit) / 10).toFixed(1)

/** An amount beside the chart, as short as it can be told. */
function axisText(value: number): string {
  if (value >= 10_000) return `${oneDecimal(value, 10_000)}万`
  return value >= 1000 ? `${oneDecimal(value, 1000)}千` : String(Math.round(value))
}

const KINDS = ['expense', 'income'] as const

/** Income and spending as two lines. Where many days stand side by side, only some of them are named. */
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
    /** Spending first, so that income lies above it. */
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

export const PIE_BOX = 220
const [CENTRE, RADIUS] = [PIE_BOX / 2, 90]
const COLORS = 15
/** The slice and the legend of a row have the same. */
export const sliceColor = (place: number) => `var(--chart-${(place % COLORS) + 1})`

/** The point on the circle at that share of the way round, clockwise from twelve o'clock. */
function pointAt(share: number): string {
  const angle = share * 2 * Math.PI
  const [x, y] = [CENTRE + RADIUS * Math.sin(angle), CENTRE - RADIUS * Math.cos(angle)]
  return `${Number(x.toFixed(3))} ${Number(y.toFixed(3))}`
}

function slicePath(from: number, share: number): string {
  const arc = `A ${RADIUS} ${RADIUS} 0`
  // An arc that ends where it begins is none: the whole disc is drawn in halves.
  if (share >= 1) return `M ${pointAt(0)} ${arc} 1 1 ${pointAt(0.5)} ${arc} 1 1 ${pointAt(0)} Z`
  return `M ${CENTRE} ${CENTRE} L ${pointAt(from)} ${arc} ${share > 0.5 ? 1 : 0} 1 ${pointAt(from + share)} Z`
}

interface Slice {
  /** Of the row that it shows. */
  place: number
  path: string
  /** In per cent, with one decimal. */
  share: string
}

/** The rows' shares of what they come to, clockwise; nothing while that is nothing. */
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
