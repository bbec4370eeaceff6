import { monthText, todayIsoDate } from '@/core/format/dates'
import { formatMoney, formatNumberGrouped, formatPrice, sumYuan } from '@/core/format/money'
import { wageOf } from '@/core/model/pay/agreedWage'
import type {
  MySalarySummary,
  SalaryPreview,
  SalaryStatement,
  TierBinding,
  LatePay,
} from '@/core/model/pay/wages'

/** The parts of a statement, such as "基本0.00 + 计件1,234.50 + 其他50.00 + 借支扣款-200.00". */
export function compositionText(row: SalaryStatement): string {
  const bonus = row.bonus_amount ?? row.bonus
  const fine = Number(row.attendance_fine) || 0
  const overpaid = Number(row.overpaid_deduct) || 0
  const advance = Number(row.borrow_deduct ?? Number(row.deduct_amount) - fine - overpaid)
  return [
    `基本${formatNumberGrouped(row.base_amount ?? row.base_salary)}`,
    `计件${formatNumberGrouped(row.production_amount ?? row.production_salary)}`,
    Number(bonus) > 0 && `其他${formatNumberGrouped(bonus)}`,
    advance > 0 && `借支扣款-${formatNumberGrouped(advance)}`,
    fine > 0 && `考勤罚款-${formatNumberGrouped(fine)}`,
    overpaid > 0 && `扣回多发-${formatNumberGrouped(overpaid)}`,
  ]
    .filter(Boolean)
    .join(' + ')
}

/**
 * The wages for work, split into piece work and time wages, without parts of 0. If both are 0, piece work
 * remains.
 */
export function wageParts({
  piece_amount,
  base_amount,
}: Pick<MySalarySummary, 'piece_amount' | 'base_amount'>) {
  const byTime = Number(base_amount) || 0
  const byPiece = sumYuan([piece_amount, -byTime])
  const parts = [
    { name: '计件', yuan: byPiece },
    { name: '计时', yuan: byTime },
  ]
  return parts.filter(({ yuan }, place) => yuan > 0 || (place === 0 && !byTime))
}

/** Whether the statement includes a time wage. Output that is paid by time has no amount of its own. */
export const isPaidForTime = (row: SalaryStatement) => Number(row.base_amount ?? row.base_salary) > 0

/** Explains that output reported after the month was approved is paid with the wages of `month`. */
export const latePayText = ({ month, amount }: LatePay) =>
  `这个月的工资已批准，之后报的 ${formatMoney(amount)} 跟${monthText(month)}工资一起发`

/** The first tier that hasn't expired, or undefined. Its last day still counts. */
export const currentTier = (bindings: TierBinding[], today = todayIsoDate()) =>
  bindings.find(({ expired_at }) => !expired_at || expired_at >= today)

/**
 * The worker's pay terms as rows of name and text: the tier, and the time wage or otherwise the piece rate.
 * Empty if nothing is agreed.
 */
export function agreedPay(tier?: TierBinding | null, preview?: SalaryPreview | null) {
  const wage = wageOf(preview ?? {})
  const pieceRate = Number(tier?.piece_rate)
  const isByPiece = preview?.salary_type === 'piece' || Number(preview?.piece_income) > 0
  const lines = [
    { name: '档位名称', text: tier?.tier_name },
    wage && { name: wage.name, text: formatNumberGrouped(wage.yuan) + wage.per },
    !wage && pieceRate > 0 && { name: '计件单价', text: `${formatPrice(pieceRate).slice(1)}元/件` },
    !wage && !(pieceRate > 0) && isByPiece && { name: '计件单价', text: '按产品单价' },
  ]
  return lines.filter((line): line is { name: string; text: string } => Boolean(line && line.text))
}

/**
 * Wages of the whole month before (`earned`) and after deductions (`net`), including salary for days to come.
 */
export function wholeMonth({ actual, salary_ahead, deduction, net_amount }: MySalarySummary) {
  if (!(Number(salary_ahead) > 0)) return { earned: actual, net: net_amount }
  const earned = sumYuan([actual, salary_ahead])
  return { earned, net: sumYuan([earned, -Number(deduction)]) }
}

/** Rows for deductions that were higher than the month's wages, and are carried over to the next month. */
export const carriedOverRows = ({ advance_carried, overpaid_carried }: MySalarySummary) =>
  [
    { name: '借支未扣完，转入下月', yuan: advance_carried },
    { name: '多发未扣完，转入下月', yuan: overpaid_carried },
  ].filter(({ yuan }) => Number(yuan) > 0)

type Fine = NonNullable<MySalarySummary['fine_items']>[number]

/** For example "迟到5分钟 / 早退3分钟"; "考勤异常" for other fines. */
export const fineReason = ({ late_minutes, early_minutes }: Fine) =>
  [late_minutes > 0 && `迟到${late_minutes}分钟`, early_minutes > 0 && `早退${early_minutes}分钟`]
    .filter(Boolean)
    .join(' / ') || '考勤异常'
