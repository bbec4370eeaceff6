import { formatMoney } from '../../format/money'
import type { SalaryType } from '../user'
import type { AmountYuan } from '../independent'

/** The wages that are paid for time, not for output, by the field that holds their amount. */
export const TIME_WAGES = {
  monthly_salary: { type: 'monthly', name: '月薪', per: '元/月' },
  daily_salary: { type: 'daily', name: '日薪', per: '元/天' },
  hourly_rate: { type: 'hourly', name: '时薪', per: '元/小时' },
} as const
/** The field that holds the amount of a time wage. */
export type WageField = keyof typeof TIME_WAGES
export const WAGE_FIELDS = Object.keys(TIME_WAGES) as WageField[]

/** How a person is paid: by one of the time wages, or by the piece. */
export type AgreedPay = { salary_type?: SalaryType | null } & { [Field in WageField]?: AmountYuan | null }

/** Values of a row without time wages. Some services leave them out. */
export const NO_TIME_WAGES = { monthly_salary: null, daily_salary: null, hourly_rate: null }

/** The agreed time wage with its field and amount; undefined for piece work, or without an amount. */
export function wageOf(agreed: AgreedPay) {
  const field = WAGE_FIELDS.find((each) => TIME_WAGES[each].type === agreed.salary_type)
  const yuan = Number(field && agreed[field]) || 0
  return field && yuan ? { field, yuan, ...TIME_WAGES[field] } : undefined
}

/**
 * A note about the days of unpaid leave that were deducted from a monthly salary; empty if there were none.
 */
export const leaveText = (days: unknown) => (Number(days) > 0 ? `（请假 ${Number(days)} 天已扣）` : '')

/** How a person is paid, as text: "月薪 ¥4,800.00", "计件". */
export function wageText(agreed: AgreedPay): string {
  const wage = wageOf(agreed)
  return wage ? `${wage.name} ${formatMoney(wage.yuan)}` : '计件'
}
