import {
  ArcElement,
  BarController,
  BarElement,
  CategoryScale,
  Chart,
  type ChartConfiguration,
  DoughnutController,
  Filler,
  LinearScale,
  LineController,
  LineElement,
  PointElement,
  Tooltip,
} from 'chart.js'
import {
  applyChartDefaults,
  getThemeColors,
  gridLineColor,
  resolveCssColor,
  withAlpha,
} from '@/platform/page/colors'
import { colorsOf, type Drawing } from './drawing'
import { scalesWithOneZero } from './twoScales'

// Only the parts that are used. This file is loaded when the first chart becomes visible.
Chart.register(
  ArcElement,
  BarController,
  BarElement,
  CategoryScale,
  DoughnutController,
  Filler,
  LinearScale,
  LineController,
  LineElement,
  PointElement,
  Tooltip,
)
export { Chart }

const short = new Intl.NumberFormat('zh-CN', { notation: 'compact', maximumFractionDigits: 1 })

const MANY = 12
/** Bars of one group are close together if there is enough room. */
const barsOf = ({ series, labels }: Drawing) => ({
  borderRadius: 4,
  maxBarThickness: 48,
  barPercentage: 0.9,
  categoryPercentage: series.length > 1 && labels.length <= MANY ? 0.5 : 0.85,
})

function datasetOf(drawing: Drawing, index: number) {
  const { label, values, isLine } = drawing.series[index]!
  const colors = colorsOf(drawing, index).map((name) => resolveCssColor(name, 'gray'))
  const { danger, white } = getThemeColors()
  const shared = { label, data: values, backgroundColor: colors }
  if (drawing.kind === 'doughnut') return { ...shared, borderWidth: 2, borderColor: white }
  if (drawing.kind === 'bar' && !isLine) return { ...shared, ...barsOf(drawing), order: 1 }
  const [color = ''] = colors
  return {
    ...shared,
    borderColor: color,
    pointBackgroundColor: values.map((value) => (value < 0 ? danger : color)),
    // With several lines, filled areas would only hide each other.
    fill: drawing.series.length === 1,
    backgroundColor: withAlpha(color, 0.1),
    // This curve never goes below the measured values.
    cubicInterpolationMode: 'monotone' as const,
    // Doesn't cut off points at the edge.
    clip: 8,
    ...(isLine && { type: 'line', yAxisID: 'right', pointRadius: 5, pointBorderColor: white }),
  }
}

/** The axis with the names of the bars. */
const nameScale = ({ sideways }: Drawing) => ({
  grid: { display: false },
  border: { display: false },
  ticks: { maxRotation: 0, ...(sideways && { autoSkip: false }) },
})

function valueScale({ span, scales = [], axis = short.format }: Drawing) {
  return {
    ...(span && { min: span[0], max: span[1] }),
    beginAtZero: true,
    title: { display: Boolean(scales[0]), text: scales[0] },
    grid: { color: gridLineColor() },
    border: { display: false },
    ticks: { maxTicksLimit: 5, callback: (value: string | number) => axis(Number(value)) },
  }
}

/** In a bar chart, a line has its own scale on the right. Both have zero at the same height. */
function twoScales(drawing: Drawing) {
  const valuesOf = (line: boolean) =>
    drawing.series.filter(({ isLine = false }) => isLine === line).flatMap(({ values }) => values)
  const [bars, line] = scalesWithOneZero(valuesOf(false), valuesOf(true))
  const { ticks, ...scale } = valueScale(drawing)
  const { callback } = ticks
  const { scales = [] } = drawing
  return {
    y: {
      ...scale,
      ...bars,
      // Bars are never negative.
      ticks: {
        ...bars.ticks,
        callback: (value: string | number) => (Number(value) < 0 ? '' : callback(value)),
      },
    },
    right: {
      ...scale,
      ...line,
      ticks: { ...line.ticks, callback },
      position: 'right',
      grid: { display: false },
      title: { display: Boolean(scales[1]), text: scales[1] },
    },
  }
}

function scalesOf(drawing: Drawing) {
  if (drawing.sideways) return { x: valueScale(drawing), y: nameScale(drawing) }
  const hasLine = drawing.series.some(({ isLine }) => isLine)
  return { x: nameScale(drawing), ...(hasLine ? twoScales(drawing) : { y: valueScale(drawing) }) }
}

/**
 * Draws a chart with the current colours and text sizes. After a change of theme, it has to be destroyed and
 * drawn again.
 */
export function drawChart(canvas: HTMLCanvasElement, drawing: Drawing): Chart {
  const { kind, labels, series, format } = drawing
  applyChartDefaults(Chart)
  Chart.defaults.font.size = parseInt(resolveCssColor('var(--text-caption)', '12px'))
  return new Chart(canvas, {
    type: kind,
    data: { labels, datasets: series.map((_, index) => datasetOf(drawing, index)) },
    options: {
      maintainAspectRatio: false,
      animation: false,
      // A tap near a bar is enough, and shows all values at that position.
      ...(kind !== 'doughnut' && {
        interaction: { mode: 'index', intersect: false, axis: drawing.sideways ? 'y' : 'x' },
      }),
      indexAxis: drawing.sideways ? 'y' : 'x',
      ...(kind === 'doughnut' ? { cutout: '62%' } : { scales: scalesOf(drawing) }),
      plugins: {
        tooltip: {
          callbacks: {
            label: ({ datasetIndex, raw }) => {
              const { label, below } = series[datasetIndex]!
              return `${(Number(raw) < 0 && below) || label}：${format(Number(raw))}`
            },
          },
        },
      },
    },
  } as ChartConfiguration)
}
