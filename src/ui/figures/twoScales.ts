const STEPS = 4
const ROUND = [1, 2, 2.5, 5, 10]

/** The smallest round step size with which `STEPS` steps reach the value. */
function stepTo(value: number) {
  const least = value / STEPS || 1
  const power = 10 ** Math.floor(Math.log10(least))
  return ROUND.find((round) => round * power >= least)! * power
}

/**
 * Returns two Chart.js scales, for the bars and for the line of one chart, with zero at the same height.
 * Otherwise a profit would seem to begin in the middle of the bars. Bars are never negative.
 */
export function scalesWithOneZero(bars: readonly number[], line: readonly number[]) {
  const steps = [stepTo(Math.max(0, ...bars)), stepTo(Math.max(0, ...line.map(Math.abs)))] as const
  const below = Math.ceil(-Math.min(0, ...line) / steps[1])
  const scale = (step: number) => ({ min: -below * step, max: STEPS * step, ticks: { stepSize: step } })
  return [scale(steps[0]), scale(steps[1])] as const
}
