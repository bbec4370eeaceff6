import { formatMoney, yuanText } from '@/core/format/money'
import { incomeTotal, isPenalty, itemLabel, type MonthItem } from './monthlyReport'

/** The data of a month's wage statement. */
export interface WageCard {
  summary: readonly MonthItem[]
  /** Whether the month was paid by time rather than by the piece. */
  isFixed: boolean
  /** 2027年1月 */
  monthText: string
  username: string
}

/** Shown next to a penalty, because the total doesn't include it. */
export const NOTED_ONLY = '只做记录'

/** An amount with a plus sign; penalties, which are negative, are shown without a sign. */
export const signedAmount = (yuan: number) => `${yuan < 0 ? '' : '+'}${formatMoney(Math.abs(yuan))}元`

const line = (character: string, length: number) => character.repeat(length)

/** The statement as text for a chat, in columns that align in a monospaced font. */
export function buildWageCardText({ summary, isFixed, monthText, username }: WageCard): string {
  const rows = summary.map((item) => {
    const { cnt, total_quantity: quantity, unit, total_amount: amount } = item
    const count = cnt ? `  ×${cnt}次` : ''
    const done = !isFixed && quantity ? `  ${quantity}${unit ?? ''}` : ''
    return `${itemLabel(item, isFixed).padEnd(8)}  ${signedAmount(amount).padEnd(14)}${count}${done}${isPenalty(item) ? `  ${NOTED_ONLY}` : ''}`
  })
  return [
    line('═', 27),
    `Kelvra · ${monthText}`,
    `   工资结算单 - ${username}`,
    line('═', 27),
    '',
    ...rows,
    line('─', 35),
    `本月合计${line(' ', 16)}${yuanText(incomeTotal(summary))}`,
    line('═', 27),
    'Kelvra · 工人自己的记账本',
    '',
  ].join('\n')
}
