import { yuanText } from '@/core/format/money'
import type { AnnualIncome } from '@/core/model/independentReports'

/** What no way of pay takes up, or what they take up too much. */
export function unallocatedText({ unallocated }: AnnualIncome): string {
  const rest = Number(unallocated)
  return rest ? `${rest < 0 ? '超分配' : '未分配'} ${yuanText(rest)}（奖金/考勤引擎等）` : ''
}

/** What each way of pay brought; piece work and marked days only where there are any. */
export function waysOfPay({ by_engine: ways = {} }: AnnualIncome) {
  return [
    { name: '计件/计重', yuan: ways.piece, isOptional: true },
    { name: '日工', yuan: ways.daily },
    { name: '小时工', yuan: ways.hourly },
    { name: '月薪', yuan: ways.monthly },
    { name: '打卡工资', yuan: ways.attendance, isOptional: true },
  ].filter(({ yuan, isOptional }) => !isOptional || Number(yuan) > 0)
}
