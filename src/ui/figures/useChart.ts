import { onBeforeUnmount, type Ref, ref, watch } from 'vue'
import { useDarkMode } from '@/ui/look/darkMode'
import { useThemeMode } from '@/ui/look/themeMode'
import type { Chart } from './charts'
import type { Drawing } from './drawing'

/**
 * Draws a chart when its canvas first comes near the window, and again when the figures, the theme or its
 * size change. Returns whether the chart library could not be loaded.
 */
export function useChart(canvas: Readonly<Ref<HTMLCanvasElement | null>>, drawing: Drawing) {
  const { isDark } = useDarkMode()
  const { mode } = useThemeMode()
  const hasFailed = ref(false)
  let charts: typeof import('./charts') | undefined
  let chart: Chart | undefined

  function draw() {
    chart?.destroy()
    chart = canvas.value && charts ? charts.drawChart(canvas.value, drawing) : undefined
  }

  const sight = new IntersectionObserver(
    async (seen) => {
      if (!seen.at(-1)!.isIntersecting) return
      if (chart) return chart.resize()
      try {
        charts = await import('./charts')
        draw()
      } catch {
        hasFailed.value = true
      }
    },
    { rootMargin: '200px' },
  )
  watch(canvas, (now) => {
    sight.disconnect()
    draw()
    if (now) sight.observe(now)
  })
  const figures = () => JSON.stringify([drawing.kind, drawing.labels, drawing.series, drawing.span])
  watch([figures, isDark, mode], draw, { flush: 'post' })

  onBeforeUnmount(() => {
    sight.disconnect()
    chart?.destroy()
  })
  return hasFailed
}
