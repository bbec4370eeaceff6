import { formerPayApi } from '@/core/api/factory/pay'
import type { FormerPay, FormerPayAsked, PayRuleKind } from '@/core/model/pay/wages'
import { useUserStore } from '@/core/stores/user'
import { useFormerPay } from '@/ui/former/formerPay'

/** Who manages wages is offered to put them right; others are told nothing. */
function useFactorysFormer(
  of: PayRuleKind,
  asked: () => FormerPayAsked | undefined,
  about?: (row: FormerPay) => string,
) {
  const user = useUserStore()
  return useFormerPay({
    of,
    asked: () => (user.hasPermission('salary.rate.manage') ? asked() : undefined),
    load: formerPayApi.list,
    send: formerPayApi.replace,
    kinds: ['salary', 'product', 'record', 'staff', 'hr', 'settings'],
    about,
  })
}

/** Work of a product, or of a tier's people, that was told before the price became what it is. */
export const useFormerPrices = (of: () => { product_id?: number; tier_id?: number } | undefined) =>
  useFactorysFormer('prices', of, ({ product_name, tier_name }) => {
    const { product_id, tier_id } = of() ?? {}
    const told = [!product_id && !tier_id && product_name, !tier_id && (tier_name ?? '未定级')].filter(
      Boolean,
    )
    return told.length ? `${told.join(' ')}：` : ''
  })

/** Days for which somebody still gets another wage than the one that was agreed on since. */
export const useFormerWages = (whose: () => { user_id?: number } | undefined) =>
  useFactorysFormer('wages', whose)

/** Days for which a fine, an allowance or the bonus for coming every day still counts as it was before it was changed. */
export function useFormerRules(of: 'fines' | 'allowances' | 'attendance') {
  const user = useUserStore()
  return useFactorysFormer(of, () => (user.isBoss ? {} : undefined))
}
