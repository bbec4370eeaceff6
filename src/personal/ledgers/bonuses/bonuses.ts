/*
 * Names the bonus types and totals a month's bonuses, filtering the records by period before
 * sumYuan adds their amounts.
 */
import { yearAndMonth } from '@/core/format/dates'
import { sumYuan } from '@/core/format/money'
import type { BonusRecord } from '@/core/model/independent'

export const BONUS_TYPES = [
  { value: 'monthly' as const, label: '月度奖金' },
  { value: 'yearly' as const, label: '年度奖金' },
]

export const bonusName = ({ bonus_type }: Pick<BonusRecord, 'bonus_type'>) =>
  bonus_type === 'monthly' ? '月度奖金' : '年度奖金'

/** The total in yuan of the bonuses that belong to the month (YYYY-MM). */
export function sumOfMonth(bonuses: BonusRecord[], month: string): number {
  const period = yearAndMonth(month)
  // Number() lets a year or month given as text match. A null month becomes 0, which equals no
  // calendar month.
  const ofMonth = bonuses.filter(
    (bonus) => Number(bonus.year) === period.year && Number(bonus.month) === period.month,
  )
  return sumYuan(ofMonth.map(({ amount }) => amount))
}
