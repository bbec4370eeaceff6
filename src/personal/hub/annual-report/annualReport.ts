import { yuanText } from '@/core/format/money'
import type { AnnualIncome } from '@/core/model/independentReports'

/**
 * Text for work income that belongs to no type of pay, or for the excess if all types add up to more. Empty
 * if they match.
 */
export function unallocatedText({ unallocated }: AnnualIncome): string {
  const rest = Number(unallocated)
  return rest ? `${rest < 0 ? '超分配' : '未分配'} ${yuanText(rest)}（奖金/考勤引擎等）` : ''
}

/** Income in yuan for each type of pay. Piece work and attendance wages are left out if there are none. */
export function incomeByPayType({ by_engine: amounts = {} }: AnnualIncome) {
  return [
    { name: '计件/计重', yuan: amounts.piece, isOptional: true },
    { name: '日工', yuan: amounts.daily },
    { name: '小时工', yuan: amounts.hourly },
    { name: '月薪', yuan: amounts.monthly },
    { name: '打卡工资', yuan: amounts.attendance, isOptional: true },
  ].filter(({ yuan, isOptional }) => !isOptional || Number(yuan) > 0)
}
