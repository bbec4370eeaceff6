/*
 * Turns a product's former prices into lines of text, each with an action that replaces that
 * price. `useRows` supplies the rows and `useReplacing` the action and its busy state; `reactive`
 * unwraps both refs, so callers read `lines` and `busy` without `.value`.
 */
import { computed, reactive } from 'vue'
import { independentApi } from '@/core/api/independent'
import { type FormerPayLine, formerPriceText, replacingText, useReplacing } from '@/ui/former/formerPay'
import { useRows } from '@/ui/lists/useLatest'

/** Own work that was told before the product's price became what it is. */
export function useFormerOwnPrices(of: () => { product_id: number } | undefined) {
  const { busy, replace } = useReplacing()
  const rows = useRows(of, independentApi.formerPrices, ['product', 'record'])
  const lines = computed(() =>
    (rows.data ?? []).map((row): FormerPayLine => {
      const { product_id, unit_price, now_price } = row
      // The old price is the key, so it must be unique among the rows.
      return {
        key: String(unit_price),
        text: formerPriceText(row),
        action: replacingText(row),
        replace: () => replace({ product_id, unit_price, now_price }, independentApi.replaceFormerPrice),
      }
    }),
  )
  return reactive({ lines, busy })
}
