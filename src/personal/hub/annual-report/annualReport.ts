import { yuanText } from '@/core/format/money'
import type { AnnualIncome } from '@/core/model/independentReports'

/**
 * Text for work income that belongs to no way of pay, or for the excess if these add up to more. Empty if
 * they match.
 */
export function unallocatedText({ unallocated }: AnnualIncome): string {
  const rest = Number(unallocated)
  return rest ? `${rest < 0 ? '超分配' : '未分配'} ${yuanText(rest)}（奖金/考勤引擎等）` : ''
}

/** Income for each way of pay. Piece work and attendance wages are left out if there are none. */
export function waysOfPay({ by_engine: ways = {} }: AnnualIncome) {
  return [
    { name: '计件/计重', yuan: ways.piece, isOptional: true },
    { name: '日工', yuan: ways.daily },
    { name: '小时工', yuan: ways.hourly },
    { name: '月薪', yuan: ways.monthly },
    { name: '打卡工资', yuan: ways.attendance, isOptional: true },
  ].filter(({ yuan, isOptional }) => !isOptional || Number(yuan) > 0)
}
