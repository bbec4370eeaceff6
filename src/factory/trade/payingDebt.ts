import { computed, reactive } from 'vue'
import { todayIsoDate } from '@/core/format/dates'
import { sumFen, yuanText } from '@/core/format/money'
import { readFen } from '@/core/format/typedNumber'
import type { WriteOptions } from '@/core/http/client'
import { readList } from '@/core/http/readList'
import type { DebtPayment } from '@/core/model/trade/trade'
import { useLatest } from '@/ui/lists/useLatest'
import { useWaitingWrites } from '@/ui/lists/useWaitingWrites'
import { CUSTOMERS, type PartnerKind, SUPPLIERS } from './partners/partnerKinds'

/**
 * Loads the payments of one sale or purchase (`booked`). Those still queued on this device are in `waiting`;
 * callers subtract them from the unpaid amount.
 */
export function useDebtPayments(debt: () => { of: PartnerKind; id: number } | undefined) {
  const queuedByKind = new Map(
    [CUSTOMERS, SUPPLIERS].map(({ paysAs }) => [paysAs, useWaitingWrites<{ amount: number }>(paysAs)]),
  )
  const booked = useLatest(
    // Sales and purchases have separate ids, so the id alone doesn't identify the debt.
    () => {
      const { of, id } = debt() ?? {}
      return of && { verb: of.verb, id }
    },
    async () => {
      const { of, id } = debt()!
      return readList<DebtPayment>(await of.api.payments(id))
    },
    ['sales', 'purchase'],
  )
  const waiting = computed(() => {
    const { of, id } = debt() ?? {}
    const keys = new Set(booked.data?.map(({ idempotency_key }) => idempotency_key))
    const all = of ? queuedByKind.get(of.paysAs)!.value : []
    // If only the response was lost, the payment is already among the loaded ones.
    return all.filter(({ url, key }) => url.includes(`/${id}/`) && !keys.has(key))
  })
  return reactive({
    booked,
    waiting,
    waitingFen: computed(() => sumFen(waiting.value.map(({ amount }) => amount))),
  })
}

/** Error message for a payment that is invalid or higher than the unpaid amount; otherwise undefined. */
export function paymentError(typed: string, openFen: number): string | undefined {
  const fen = readFen(typed) ?? 0
  if (!(fen > 0)) return '请输入有效金额'
  return fen > openFen ? `金额超过未结的 ${yuanText(openFen / 100)}` : undefined
}

/** Records a payment in yuan for a sale or a purchase; without a connection it is queued. */
export const payDebt = (
  of: PartnerKind,
  { id, party }: { id: number; party: string },
  { amount, method }: { amount: number; method?: string | null },
  options: WriteOptions,
) =>
  of.api.pay(id, of.bodyOfPayment(amount, todayIsoDate(), method), {
    ...options,
    summary: `${of.verb}款 ${party} ${yuanText(amount)}`,
  })
