/**
 * Text for a change of the scrap rate in percent, such as "↑ 3%". It only has a colour (`tone`) if the rate
 * has risen or fallen by more than 5.
 */
export function changeOfRate(change: unknown): { text: string; tone?: 'good' | 'bad' } {
  const percent = Number(change) || 0
  if (!percent) return { text: '持平' }
  return {
    text: `${percent > 0 ? '↑' : '↓'} ${Math.abs(percent)}%`,
    tone: percent > 5 ? 'bad' : percent < -5 ? 'good' : undefined,
  }
}
