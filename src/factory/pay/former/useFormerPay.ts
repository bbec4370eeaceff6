import { computed, reactive } from 'vue'
import { formerPayApi } from '@/core/api/factory/pay'
import { formatMoney } from '@/core/format/money'
import type { FormerPrice, FormerWage } from '@/core/model/pay/wages'
import { useUserStore } from '@/core/stores/user'
import {
  daysText,
  type FormerPayLine,
  formerPriceText,
  formerWageText,
  replacingText,
  useReplacing,
} from '@/ui/former/formerPay'
import { useRows } from '@/ui/lists/useLatest'

/** Who manages wages is offered to put them right; others are told nothing. */
function useOffer() {
  const user = useUserStore()
  return () => user.hasPermission('salary.rate.manage')
}

/** Work of a product, or of a tier's people, that was told before the price became what it is. */
export function useFormerPrices(of: () => { product_id?: number; tier_id?: number } | undefined) {
  const isOffered = useOffer()
  const { busy, replace } = useReplacing()
  const rows = useRows(() => (isOffered() ? of() : undefined), formerPayApi.prices, [
    'salary',
    'product',
    'record',
  ])
  /** What the place doesn't say by itself. */
  function about({ product_name, tier_name }: FormerPrice) {
    const { product_id, tier_id } = of() ?? {}
    const told = [!product_id && !tier_id && product_name, !tier_id && (tier_name ?? '未定级')].filter(
      Boolean,
    )
    return told.length ? `${told.join(' ')}：` : ''
  }
  const lines = computed(() =>
    (rows.data ?? []).map((row): FormerPayLine => {
      const { product_id, tier_id, unit_price, rate_unit, now_price } = row
      return {
        key: [product_id, tier_id, unit_price, rate_unit].join(' '),
        product_id,
        text: about(row) + formerPriceText(row),
        action: replacingText(row),
        replace: () =>
          replace({ product_id, tier_id, unit_price, rate_unit, now_price }, formerPayApi.replacePrice),
      }
    }),
  )
  return reactive({ lines, busy })
}
export type FormerPrices = ReturnType<typeof useFormerPrices>

/** Days for which somebody still gets another wage than the one that was agreed on since. */
export function useFormerWages(whose: () => { user_id?: number } | undefined) {
  const isOffered = useOffer()
  const { busy, replace } = useReplacing()
  const rows = useRows(() => (isOffered() ? whose() : undefined), formerPayApi.wages, ['salary', 'staff'])
  const lines = computed(() =>
    (rows.data ?? []).map((row: FormerWage): FormerPayLine => {
      const { user_id, from, now_wage } = row
      return {
        key: `${user_id} ${from}`,
        user_id,
        text: formerWageText(row),
        action: `改为${now_wage}`,
        replace: () => replace({ user_id, from, now_wage }, formerPayApi.replaceWage),
      }
    }),
  )
  return reactive({ lines, busy })
}
export type FormerWages = ReturnType<typeof useFormerWages>

/** Days for which a fine or an allowance still counts as it was before it was changed. */
export function useFormerRules(of: 'fines' | 'allowances') {
  const user = useUserStore()
  const { busy, replace } = useReplacing()
  const rows = useRows(() => (user.isBoss ? { of } : undefined), formerPayApi.rules, [
    'salary',
    'hr',
    'settings',
  ])
  const lines = computed(() =>
    (rows.data ?? []).map((row): FormerPayLine => {
      const { key, name, amount, now_amount } = row
      return {
        key,
        text: `${daysText(row)}的${name}仍按 ${formatMoney(amount)}`,
        action: `改为 ${formatMoney(now_amount)}`,
        replace: () => replace({ of, key, now_amount }, formerPayApi.replaceRule),
      }
    }),
  )
  return reactive({ lines, busy })
}
