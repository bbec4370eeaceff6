import { shortDayText, todayIsoDate } from '@/core/format/dates'
import { formatMoney, formatPrice } from '@/core/format/money'
import { formatQuantity } from '@/core/format/quantity'
import type { WriteOptions } from '@/core/http/client'
import type { FormerPrice, FormerWage } from '@/core/model/pay/wages'
import { type Only, useSubmit } from '../forms/useSubmit'
import { useWriteKey } from '../forms/useWriteKey'
import { toast } from '../overlays/toast'

/** What a former price or wage still pays, and the tap that puts it right. */
export interface FormerPayLine {
  key: string
  product_id?: number
  user_id?: number
  text: string
  action: string
  replace: () => unknown
}

/** The year is told where the days are not all of this one. */
export function daysText({ from, until }: { from: string; until: string }) {
  const thisYear = todayIsoDate().slice(0, 4)
  const isTold = [from, until].some((day) => !day.startsWith(thisYear))
  const told = (day: string) => (isTold ? `${day.slice(0, 4)}年` : '') + shortDayText(day)
  return [...new Set([from, until])].map(told).join('～')
}

export const formerPriceText = (row: FormerPrice) =>
  `${daysText(row)}的 ${formatQuantity(row.quantity)}${row.unit}仍按 ${formatPrice(row.unit_price)}/${row.rate_unit}`

export function replacingText({ now_price, difference }: FormerPrice) {
  const change = Number(difference)
  return `改为 ${formatPrice(now_price)}（${change < 0 ? '少' : '补'} ${formatMoney(Math.abs(change))}）`
}

export const formerWageText = (row: FormerWage) => `${daysText(row)}仍按${row.wage}`

/** One press, one correction. */
export function useReplacing() {
  const { busy, submit } = useSubmit()
  const key = useWriteKey()
  return {
    busy,
    replace: <Body>(body: Body, send: (body: Body, options: WriteOptions) => Promise<unknown>) =>
      submit({
        body: () => body as Only<Body, Body>,
        key,
        send,
        saved: () => toast.success('已更正'),
        failed: '更正失败',
      }),
  }
}
