/*
 * Turns a month's overview into five display-ready figures. `buildCoreIndicators` picks or derives
 * the raw values and passes them to the two formatters, which both convert through `read`, so a
 * missing value ends as "--" and not as zero.
 */
import { formatYuanText } from '@/core/format/money'
import { quantitiesText } from '@/core/format/quantity'
import type { ReportOverview } from '@/core/model/reports/reports'

export interface CoreIndicator {
  key: string
  label: string
  value: string
  unit?: string
  /** CSS colour. */
  color: string
}

const MISSING = '--'
const grouped = new Intl.NumberFormat('zh-CN', { maximumFractionDigits: 2 })
/**
 * `Number` would turn null and an empty string into 0; NaN keeps them apart from a real zero.
 */
const read = (value: unknown) => (value == null || value === '' ? Number.NaN : Number(value))

/** Amount in short form, such as "¥12.3万元"; "--" if it is missing or invalid. */
export function formatCompactYuan(value: unknown) {
  const yuan = read(value)
  if (!Number.isFinite(yuan)) return MISSING
  const size = Math.abs(yuan)
  // The sign is set aside so that losses are shortened by the same threshold: 9999.5 stays
  // "9,999.5", while 99999 becomes "10.0万".
  const text = size >= 10_000 ? `${(size / 10_000).toFixed(1)}万` : grouped.format(size)
  return `${formatYuanText(yuan < 0 ? `-${text}` : text)}元`
}

/** Number with grouped thousands; "--" if it is missing or invalid. */
export function formatIndicatorCount(value: unknown) {
  const count = read(value)
  return Number.isFinite(count) ? grouped.format(count) : MISSING
}

/** The five key figures of a month. Until the data is `ready`, their values are "--". */
export function buildCoreIndicators(
  overview: ReportOverview | null | undefined,
  { ready }: { ready: boolean },
): CoreIndicator[] {
  const known: ReportOverview = (ready && overview) || {}
  // Needed besides `known`: without data the profit below would still add up to 0 and appear as a
  // real amount.
  const isKnown = ready && overview !== null && typeof overview === 'object'
  const { revenue, cost_purchase, cost_labor, total_staff, total_output_unit, total_quantities = [] } = known
  // `??` keeps a reported profit of 0. Otherwise purchases and labour are subtracted from revenue,
  // with each missing part counted as 0.
  const profit =
    known.net_profit ??
    [revenue, -read(cost_purchase), -read(cost_labor)].reduce<number>(
      (sum, part) => sum + (read(part) || 0),
      0,
    )
  const money = (key: string, label: string, yuan: unknown, color: string) => ({
    key,
    label,
    value: formatCompactYuan(isKnown ? yuan : undefined),
    color,
  })
  // Needs no check of `isKnown`, because fields of the empty `known` are undefined and already
  // give "--".
  const count = (key: string, label: string, value: unknown, unit?: string) => ({
    key,
    label,
    value: formatIndicatorCount(value),
    unit,
    color: 'var(--text)',
  })
  // The order is that of the cards. Output in several units is listed by unit, since one sum would
  // mix them; with one unit or none, the single total is used.
  return [
    money('revenue', '当月营收', revenue, 'var(--primary)'),
    money('net-profit', '净利润', profit, isKnown && read(profit) < 0 ? 'var(--danger)' : 'var(--success)'),
    count('total-staff', '员工人数', total_staff),
    total_quantities.length > 1
      ? {
          key: 'total-output',
          label: '产量总计',
          value: quantitiesText(total_quantities),
          color: 'var(--text)',
        }
      : count('total-output', '产量总计', known.total_output ?? known.total_qty, total_output_unit),
    money('labor-cost', '人工成本', cost_labor, 'var(--danger)'),
  ]
}
