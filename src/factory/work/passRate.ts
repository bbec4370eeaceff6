import type { StatusTable } from '@/ui/lists/StatusTag.vue'

/** Labels of the types of inspections. */
export const CHECK_TYPES: Record<string, string> = {
  incoming: '来料检验',
  in_process: '过程检验',
  outgoing: '出货检验',
}
/** Label of a type of inspection. An unknown code stays as it is; a missing one is "—". */
export const checkTypeLabel = (type?: string | null) => (type ? (CHECK_TYPES[type] ?? type) : '—')

/** Labels and colours for the results of inspections. */
export const RESULTS: StatusTable = {
  pending: ['待检验', 'warn'],
  pass: ['合格', 'good'],
  fail: ['不合格', 'bad'],
}
/** Code of an inspection's result for `RESULTS`: "pending" unless it passed or failed. */
export const resultOf = (result?: string | null) =>
  result === 'pass' || result === 'fail' ? result : 'pending'

const readRate = (rate: unknown) => (rate == null || rate === '' ? Number.NaN : Number(rate))
/** Percentage such as "98.5%"; "—" if it is missing or invalid. */
export function rateText(rate: unknown) {
  const percent = readRate(rate)
  return Number.isFinite(percent) ? `${percent.toFixed(1)}%` : '—'
}
/** Colour for a pass rate in percent: a warning below 95, and red below 80 or if it is missing. */
export function rateColour(rate: unknown) {
  const percent = readRate(rate)
  if (percent >= 95) return 'var(--primary)'
  return percent >= 80 ? 'var(--warning)' : 'var(--danger)'
}
