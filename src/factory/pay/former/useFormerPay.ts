import { formerPayApi } from '@/core/api/factory/pay'
import type { FormerPay, FormerPayQuery, PayRuleKind } from '@/core/model/pay/wages'
import { useUserStore } from '@/core/stores/user'
import { useFormerPay } from '@/ui/former/formerPay'

/**
 * Work still paid by a rule that was changed since, which users who manage wages can correct. Others get an
 * empty list.
 */
function useFactoryFormerPay(
  of: PayRuleKind,
  asked: () => FormerPayQuery | undefined,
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

/**
 * Finds output that is still paid at an earlier price, for one product, one tier or all; `replace` corrects
 * it. Empty for users who may not correct it.
 */
export const useFormerPrices = (of: () => { product_id?: number; tier_id?: number } | undefined) =>
  useFactoryFormerPay('prices', of, ({ product_name, tier_name }) => {
    const { product_id, tier_id } = of() ?? {}
    const names = [!product_id && !tier_id && product_name, !tier_id && (tier_name ?? '未定级')].filter(
      Boolean,
    )
    return names.length ? `${names.join(' ')}：` : ''
  })

/**
 * Finds days that are still paid at an earlier wage, for one person or all; `replace` corrects them. Empty
 * for users who may not correct them.
 */
export const useFormerWages = (whose: () => { user_id?: number } | undefined) =>
  useFactoryFormerPay('wages', whose)

/**
 * Days to which earlier fines, allowances or full-attendance bonuses still apply. Only the boss gets them.
 */
export function useFormerRules(of: 'fines' | 'allowances' | 'attendance') {
  const user = useUserStore()
  return useFactoryFormerPay(of, () => (user.isBoss ? {} : undefined))
}
