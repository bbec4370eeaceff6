/** A row of values under one name, or the slices of a doughnut. */
export interface ChartSeries {
  label: string
  values: number[]
  /** Names of the style sheet such as "var(--danger)": one, or one for each slice. */
  colors?: string[]
  /** Among bars: a line above them, measured by a scale of its own on the right. */
  isLine?: boolean
  /** What one of its values is called that lies below zero. */
  below?: string
}

export interface Drawing {
  kind: 'bar' | 'line' | 'doughnut'
  labels: string[]
  series: ChartSeries[]
  format: (value: number) => string
  /** A figure beside the axis, where thousands are usually told in 万. */
  axis?: (value: number) => string
  /** Bars from left to right, each beside its whole name. */
  sideways?: boolean
  /** Where the scale begins and ends, in place of zero and the largest value. */
  span?: readonly [from: number, to: number]
  /** What the scale measures, and the one on the right. */
  scales?: readonly string[]
}

const COLORS = Array.from({ length: 7 }, (_, place) => `var(--chart-${place + 1})`)

/** The colour names of a series: one, or one for each slice. */
export function colorsOf({ kind, labels, series }: Drawing, place: number): string[] {
  const { colors = [] } = series[place]!
  if (kind === 'doughnut') return labels.map((_, slice) => colors[slice] ?? COLORS[slice % COLORS.length]!)
  return [colors[0] ?? COLORS[place % COLORS.length]!]
}
