import { formatMoney, sumYuan } from '@/core/format/money'
import type { IndependentStats } from '@/core/model/independent'

const INCOME = {
  attendance: '打卡工资',
  piece: '计件工资',
  dailyHourly: '日工 / 小时工',
  overtime: '加班',
  fixed: '固定工资',
  monthlyReported: '上报月薪',
  bonus: '奖金',
} as const

const numberOf = (value: unknown) => Number(value ?? 0) || 0

/**
 * The month's wages by source; undefined if there are none. The total includes wages from factories, which have
 * no row, but not side income, which has one.
 */
export function incomeRows(breakdown: IndependentStats['breakdown']) {
  const rows = (Object.keys(INCOME) as Array<keyof typeof INCOME>)
    .map((kind) => ({ label: INCOME[kind] as string, yuan: numberOf(breakdown?.[kind]) }))
    .filter(({ yuan }) => yuan !== 0)
  const factory = numberOf(breakdown?.factory)
  if (!rows.length && !factory) return undefined
  const total =
    breakdown?.total == null ? sumYuan([factory, ...rows.map(({ yuan }) => yuan)]) : numberOf(breakdown.total)
  const sideIncome = numberOf(breakdown?.side_income)
  if (sideIncome > 0) rows.push({ label: '兼职收入（非工资）', yuan: sideIncome })
  return { total, rows, factory }
}

/** The label for a type of pay on the home page; 日工 for all but piecework and hourly pay. */
export function payTypeText(salaryType: string): string {
  if (salaryType === 'piece' || salaryType === 'per_piece') return '计件·按件'
  return salaryType === 'hourly' ? '小时工' : '日工'
}

/** Today's output and wages in one line, such as 轴套精车 20件 · 52.00元. Without records, both are 0. */
export function todayLine(stats: IndependentStats): string {
  const quantity = stats.today_qty ?? stats.today_quantity
  const output =
    quantity == null
      ? `${stats.today_count ?? stats.today_records ?? 0}笔`
      : `${quantity}${stats.today_unit || '件'}`
  const work = [stats.today_products, output].filter(Boolean).join(' ')
  return `${work} · ${formatMoney(stats.today_amount)}元`
}
