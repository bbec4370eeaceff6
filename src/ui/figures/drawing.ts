/** The values of one series, or the slices of a doughnut. */
export interface ChartSeries {
  label: string
  values: number[]
  /** CSS colours such as "var(--danger)": one, or one for each slice. */
  colors?: string[]
  /** In a bar chart: drawn as a line, with a scale of its own on the right. */
  isLine?: boolean
  /** Replaces the label in the tooltip of a negative value: "净利润（亏损）". */
  below?: string
}

/** The figures of a chart, and how to draw them. */
export interface Drawing {
  kind: 'bar' | 'line' | 'doughnut'
  labels: string[]
  series: ChartSeries[]
  format: (value: number) => string
  /** Formats a value on the axis. By default, 12,000 is shown as "1.2万". */
  axis?: (value: number) => string
  /** Horizontal bars, each next to its full name. */
  sideways?: boolean
  /** First and last value of the scale, in place of zero and the largest value. */
  span?: readonly [from: number, to: number]
  /** The title of the scale, and of the one on the right. */
  scales?: readonly string[]
}

const COLORS = Array.from({ length: 7 }, (_, index) => `var(--chart-${index + 1})`)

/** The CSS colours of a series: one, or one for each slice. */
export function colorsOf({ kind, labels, series }: Drawing, index: number): string[] {
  const { colors = [] } = series[index]!
  if (kind === 'doughnut') return labels.map((_, slice) => colors[slice] ?? COLORS[slice % COLORS.length]!)
  return [colors[0] ?? COLORS[index % COLORS.length]!]
}
