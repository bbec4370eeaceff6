import { accountPeriodApi } from '@/core/api/factory/trade'
import { fenOfYuan, formatNumberGrouped, yuanText } from '@/core/format/money'
import type { WriteOptions } from '@/core/http/client'
import type { AccountPeriodItem } from '@/core/model/trade/accountPeriod'
import type { ValidationResult } from '@/ui/forms/faults'
import { CUSTOMERS, SUPPLIERS } from '../partners/partnerKinds'
import { paymentError, payDebt } from '../payingDebt'

/** Unpaid amount of an item, in fen. */
export const unpaidFenOf = ({ total_amount, paid_amount }: AccountPeriodItem) =>
  fenOfYuan(total_amount) - fenOfYuan(paid_amount)

/** Amount with its unit, such as "1,234.50元". */
export const amountText = (yuan: unknown) => `${formatNumberGrouped(yuan)}元`
/** Name of the customer or supplier; "未指定" if it is missing. */
export const partyOf = ({ counterparty }: AccountPeriodItem) => counterparty || '未指定'

/** Partner kind and id of the sale or purchase behind an item; undefined if the item was entered by hand. */
export const tradeOf = ({ origin, type, trade_id }: AccountPeriodItem) =>
  origin === 'trade' ? { of: type === 'receivable' ? CUSTOMERS : SUPPLIERS, id: trade_id! } : undefined
/**
 * Id of a manually entered item without its prefix, such as "12" for "manual:12"; undefined if it is invalid.
 */
export const manualItemId = ({ id }: AccountPeriodItem) => /^(?:manual:)?(\d+)$/.exec(String(id))?.[1]

/**
 * Error for a payment that is invalid, or higher than the unpaid amount less the queued payments. An item
 * that was entered by hand also needs a valid id.
 */
export function wrongAmount(
  typed: string,
  item: AccountPeriodItem,
  waitingFen: number,
): ValidationResult<{ amount: string }> {
  const amount = paymentError(typed, unpaidFenOf(item) - waitingFen)
  if (amount) return { amount }
  return !tradeOf(item) && !manualItemId(item) && '操作失败：手工挂账记录标识异常，请刷新后重试'
}

/** Records a payment in yuan for an item; without a connection it is queued. */
export function settle(item: AccountPeriodItem, amount: number, options: WriteOptions): Promise<unknown> {
  const trade = tradeOf(item)
  return trade
    ? payDebt(trade.of, { id: trade.id, party: partyOf(item) }, { amount }, options)
    : accountPeriodApi.markPaid(
        manualItemId(item)!,
        { amount: String(amount) },
        {
          ...options,
          summary: `${item.type === 'receivable' ? '收' : '付'}款 ${partyOf(item)} ${yuanText(amount)}`,
        },
      )
}
