/*
 * Draws twelve monthly bars with axes and labels on a canvas, scaled to its current size and
 * coloured by the theme.
 */
import { getThemeColors, withAlpha } from '@/platform/page/colors'

/** Draws a bar for each month of a year, January first. */
export function drawYearBars(canvas: HTMLCanvasElement, values: readonly number[]) {
  const pen = canvas.getContext('2d')
  if (!pen) return
  const { width, height } = canvas
  const { border, primary, textSecondary } = getThemeColors()
  const base = height - 30
  const barWidth = (width - 60) / 12 - 8
  // At least 1, so a year of zeros doesn't divide by zero.
  const top = Math.max(1, ...values)

  pen.clearRect(0, 0, width, height)
  pen.strokeStyle = border
  pen.beginPath()
  pen.moveTo(40, 20)
  pen.lineTo(40, base)
  pen.lineTo(width - 20, base)
  pen.stroke()

  pen.font = '10px sans-serif'
  pen.textAlign = 'center'
  for (let month = 0; month < 12; month++) {
    // The best month gets `height - 80`; as the base is at `height - 30`, 50 pixels stay free
    // above it.
    const barHeight = ((values[month] ?? 0) / top) * (height - 80)
    const left = 50 + month * (barWidth + 8)
    pen.fillStyle = withAlpha(primary, 0.85)
    pen.fillRect(left, base - barHeight, barWidth, barHeight)
    pen.fillStyle = textSecondary
    pen.fillText(`${month + 1}月`, left + barWidth / 2, height - 12)
  }
}
