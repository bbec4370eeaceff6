import { formatNumberGrouped } from '@/core/format/money'
import type { AnnualReport } from '@/core/model/independentReports'

/**
 * Compares a year with the one before it: a text, and its tone. If there are no figures to compare, the text
 * says so.
 */
export function growthOf(yoy: AnnualReport['yoy'], year: number) {
  const change = Number(yoy?.delta_pct ?? NaN)
  if (!Number.isFinite(change)) return { text: `暂无 ${year - 1} 年同期数据` }
  const percent = formatNumberGrouped(change, { decimals: 1, grouped: false })
  const text = `较 ${year - 1} 年同期 ${change > 0 ? '+' : ''}${percent}%`
  return { text, tone: change > 0 ? 'good' : change < 0 ? 'bad' : undefined } as const
}
