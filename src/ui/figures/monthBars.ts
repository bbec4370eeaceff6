import type { AmountYuan } from '@/core/model/independent'

interface MonthAmount {
  /** "YYYY-MM" */
  month: string
  amount?: AmountYuan
}

/** One row for each month: its name, its amount in yuan, and its percentage of the largest amount. */
export function monthBars(months: readonly MonthAmount[] = []) {
  const yuanOf = ({ amount }: MonthAmount) => Number(amount) || 0
  const best = Math.max(0, ...months.map(yuanOf))
  return months
    .filter(({ month }) => month)
    .map((row) => {
      const [, number] = /^\d+-(\d+)/.exec(row.month) ?? []
      const share = best ? Math.min(1, Math.max(0, yuanOf(row) / best)) : 0
      return {
        name: number ? `${Number(number)}月` : row.month,
        yuan: row.amount,
        percent: Math.round(share * 100),
      }
    })
}
