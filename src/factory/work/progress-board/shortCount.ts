/** Short text for a number: "10.0千" for 9999, "1.2万" for 12345, and "0" if it isn't a number. */
export function shortCount(value: unknown): string {
  const count = Number.parseFloat(String(value)) || 0
  if (count >= 10_000) return `${(count / 10_000).toFixed(1)}万`
  if (count >= 1000) return `${(count / 1000).toFixed(1)}千`
  return String(Math.round(count))
}
