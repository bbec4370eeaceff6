import { formatMoney } from '../../format/money'
import type { SalaryType } from '../user'
import type { AmountYuan } from '../independent'

/** What somebody may be paid by for his time, whatever he makes. */
export const TIME_WAGES = {
  monthly_salary: { type: 'monthly', name: '月薪', per: '元/月' },
  daily_salary: { type: 'daily', name: '日薪', per: '元/天' },
  hourly_rate: { type: 'hourly', name: '时薪', per: '元/小时' },
} as const
export type Wage = keyof typeof TIME_WAGES
export const WAGE_FIELDS = Object.keys(TIME_WAGES) as Wage[]

/** How somebody is paid: one of the three, or by the piece. */
export type AgreedPay = { salary_type?: SalaryType | null } & { [Field in Wage]?: AmountYuan | null }

/** The one wage that is in force; none for whoever is paid by the piece. */
export function wageOf(agreed: AgreedPay) {
  const field = WAGE_FIELDS.find((each) => TIME_WAGES[each].type === agreed.salary_type)
  const yuan = Number(field && agreed[field]) || 0
  return field && yuan ? { field, yuan, ...TIME_WAGES[field] } : undefined
}

/** What a day in a tier pays that has no price for anything; 0 where its people are paid by the piece. */
export const dayWageIn = (tier: { daily_wage?: AmountYuan | null; pricing_coverage?: number }) =>
  tier.pricing_coverage ? 0 : Number(tier.daily_wage) || 0

/** Behind a monthly salary from which days of unpaid leave were taken off. */
export const leaveText = (days: unknown) => (Number(days) > 0 ? `（请假 ${Number(days)} 天已扣）` : '')

/** "月薪 ¥4,800.00", "计件" */
export function wageText(agreed: AgreedPay): string {
  const wage = wageOf(agreed)
  return wage ? `${wage.name} ${formatMoney(wage.yuan)}` : '计件'
}
