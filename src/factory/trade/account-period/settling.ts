import { accountPeriodApi, customerApi, supplierApi } from '@/core/api/factory/trade'
import { todayIsoDate } from '@/core/format/dates'
import { formatNumberGrouped } from '@/core/format/money'
import { readFen, wholeFen } from '@/core/format/typedNumber'
import type { WriteOptions } from '@/core/http/client'
import type { AccountPeriodItem } from '@/core/model/trade/accountPeriod'

const fenOf = (yuan: unknown) => wholeFen((Number(yuan) || 0) * 100)

/** What is still open of an item, in fen. */
export const openFenOf = ({ total_amount, paid_amount }: AccountPeriodItem) =>
  fenOf(total_amount) - fenOf(paid_amount)

export const amountText = (yuan: unknown) => `${formatNumberGrouped(yuan)}元`
export const partyOf = ({ counterparty }: AccountPeriodItem) => counterparty || '未指定'

const isTrade = ({ origin }: AccountPeriodItem) => origin === 'trade'
/** The number of what was noted by hand, or nothing when there is none. */
const notedId = ({ id }: AccountPeriodItem) => /^(?:manual:)?(\d+)$/.exec(String(id))?.[1]

interface Waiting {
  url: string
  amount: number
}
/** What was entered on this device for an item and is still to be booked. */
export const waitingFenOf = (item: AccountPeriodItem, waiting: Waiting[]) =>
  waiting
    .filter(({ url }) => isTrade(item) && url.includes(`/${item.trade_id}/`))
    .reduce((fen, { amount }) => fen + fenOf(amount), 0)

/** What keeps an amount from being booked on an item. */
export function faultInAmount(typed: string, item: AccountPeriodItem, waiting: Waiting[]) {
  const fen = readFen(typed) ?? 0
  if (!(fen > 0)) return { 本次金额: '请输入有效金额' }
  const open = openFenOf(item) - waitingFenOf(item, waiting)
  if (fen > open) return { 本次金额: `金额超过未结的 ${amountText(open / 100)}` }
  return !isTrade(item) && !notedId(item) && '操作失败：手工挂账记录标识异常，请刷新后重试'
}

/** Books money for a sale or purchase through the outbox, for what was noted by hand at once. */
export function settle(item: AccountPeriodItem, amount: number, options: WriteOptions) {
  if (!isTrade(item)) return accountPeriodApi.markPaid(notedId(item)!, { amount: String(amount) }, options)
  const kept = (verb: string) => ({ ...options, summary: `${verb} ${partyOf(item)} ${amountText(amount)}` })
  return item.type === 'receivable'
    ? customerApi.receive(item.trade_id!, { amount, receipt_date: todayIsoDate() }, kept('收款'))
    : supplierApi.pay(item.trade_id!, { amount, payment_date: todayIsoDate() }, kept('付款'))
}
