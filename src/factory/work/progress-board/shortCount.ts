/** 9999 as 10.0千, 12345 as 1.2万; what is no number is none. */
export function shortCount(value: unknown): string {
  const count = Number.parseFloat(String(value)) || 0
  if (count >= 10_000) return `${(count / 10_000).toFixed(1)}万`
  if (count >= 1000) return `${(count / 1000).toFixed(1)}千`
  return String(Math.round(count))
}
