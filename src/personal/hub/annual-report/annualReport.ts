import { formatNumberGrouped, yuanText } from '@/core/format/money'
import type { AnnualIncome, AnnualReport } from '@/core/model/independentReports'

const known = (value: unknown) =>
  value != null && Number.isFinite(Number(value)) ? Number(value) : undefined

/** The year against the one before it. */
export function growthOf(yoy: AnnualReport['yoy'], year: number) {
  const change = known(yoy?.delta_pct)
  if (change === undefined) return { text: `暂无 ${year - 1} 年同期数据` }
  const percent = formatNumberGrouped(change, { decimals: 1, grouped: false })
  const text = `较 ${year - 1} 年同期 ${change > 0 ? '+' : ''}${percent}%`
  return { text, tone: change > 0 ? 'good' : change < 0 ? 'bad' : undefined } as const
}

/** What no way of pay takes up, or what they take up too much. */
export function unallocatedText({ unallocated }: AnnualIncome): string {
  const rest = known(unallocated)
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
