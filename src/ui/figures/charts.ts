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

// Only what is drawn somewhere. This file is loaded when the first chart comes into sight.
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

/** Bars that belong together stand close. */
const barsOf = ({ series }: Drawing) => ({
  borderRadius: 4,
  maxBarThickness: 48,
  barPercentage: 0.9,
  categoryPercentage: series.length > 1 ? 0.5 : 0.85,
})

function datasetOf(drawing: Drawing, place: number) {
  const { label, values } = drawing.series[place]!
  const colors = colorsOf(drawing, place).map((name) => resolveCssColor(name, 'gray'))
  const shared = { label, data: values, backgroundColor: colors }
  if (drawing.kind === 'doughnut') return { ...shared, borderWidth: 0 }
  if (drawing.kind === 'bar') return { ...shared, ...barsOf(drawing) }
  const [color = ''] = colors
  return {
    ...shared,
    borderColor: color,
    pointBackgroundColor: color,
    // The area under two lines would only blur them.
    fill: drawing.series.length === 1,
    backgroundColor: withAlpha(color, 0.1),
    // Such a curve never dips below what was measured.
    cubicInterpolationMode: 'monotone' as const,
  }
}

const LABEL_WIDTH = 44

/** The marked label is always written, and from there on as many as have room. */
const labelsFrom = (marked: number) => ({
  autoSkip: false,
  callback(this: CategoryScale, value: string | number) {
    const step = Math.ceil((this.getLabels().length * LABEL_WIDTH) / this.chart.width)
    return (Number(value) - marked) % step ? '' : this.getLabelForValue(Number(value))
  },
})

function scalesOf({ highlight, series, axis = short.format }: Drawing) {
  const { text, textSecondary } = getThemeColors()
  const isMarked = ({ tick }: { tick: { value: number } }) => tick.value === highlight
  return {
    x: {
      grid: { display: false },
      border: { display: false },
      ticks: {
        maxRotation: 0,
        ...(highlight !== undefined && labelsFrom(highlight)),
        color: (at: { tick: { value: number } }) => (isMarked(at) ? text : textSecondary),
        font: (at: { tick: { value: number } }) => ({ weight: isMarked(at) ? 700 : 400 }),
      },
    },
    y: {
      // Beside one marked bar the others only show how it compares.
      ...(highlight !== undefined && {
        display: false,
        max: Math.max(...series.flatMap(({ values }) => values)),
      }),
      beginAtZero: true,
      grid: { color: gridLineColor() },
      border: { display: false },
      ticks: { maxTicksLimit: 5, callback: (value: string | number) => axis(Number(value)) },
    },
  }
}

/** Draws with the colours and sizes of this moment: after a change of theme, draw anew. */
export function drawChart(canvas: HTMLCanvasElement, drawing: Drawing): Chart {
  const { kind, labels, series, format } = drawing
  applyChartDefaults(Chart)
  Chart.defaults.font.size = parseInt(resolveCssColor('var(--text-caption)', '12px'))
  return new Chart(canvas, {
    type: kind,
    data: { labels, datasets: series.map((_, place) => datasetOf(drawing, place)) },
    options: {
      maintainAspectRatio: false,
      animation: false,
      ...(kind === 'doughnut' ? { cutout: '62%' } : { scales: scalesOf(drawing) }),
      plugins: {
        tooltip: { callbacks: { label: ({ dataset, raw }) => `${dataset.label}：${format(Number(raw))}` } },
      },
    },
  } as ChartConfiguration)
}
