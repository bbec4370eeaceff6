import { formerPayApi } from '@/core/api/factory/pay'
import type { FormerPay, FormerPayQuery, PayRuleKind } from '@/core/model/pay/wages'
import { useUserStore } from '@/core/stores/user'
import { useFormerPay } from '@/ui/former/formerPay'

/**
 * Finds work that is still paid by a former price, wage or rule. Users who may not manage wages get an empty
 * list.
 */
function useFactoryFormerPay(
  of: PayRuleKind,
  query: () => FormerPayQuery | undefined,
  about?: (row: FormerPay) => string,
) {
  const user = useUserStore()
  return useFormerPay({
    of,
    query: () => (user.hasPermission('salary.rate.manage') ? query() : undefined),
    load: formerPayApi.list,
    send: formerPayApi.replace,
    shows: ['salary', 'product', 'record', 'staff', 'hr', 'settings'],
    about,
  })
}

/**
 * Finds output that is still paid at an earlier price, for one product, one tier or all. Each line has a
 * `replace` that applies the new price. Empty for users who may not manage wages.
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
 * Finds days that are still paid at an earlier wage, for one person or all. Each line has a `replace` that
 * applies the new wage. Empty for users who may not manage wages.
 */
export const useFormerWages = (person: () => { user_id?: number } | undefined) =>
  useFactoryFormerPay('wages', person)

/**
 * Finds days to which earlier fines, allowances or full-attendance bonuses still apply. Empty for everyone
 * but the boss.
 */
export function useFormerRules(of: 'fines' | 'allowances' | 'attendance') {
  const user = useUserStore()
  return useFactoryFormerPay(of, () => (user.isBoss ? {} : undefined))
}
