/*
 * Lays the prices typed here over those loaded from the service. `save` puts a price in `typed` at
 * once, so `rows` shows it before the service answers. When the loaded list changes, `typed` is
 * rebuilt from the tier's unfinished writes in the outbox, which drops prices that no longer wait.
 */
import { computed, reactive, ref, watch } from 'vue'
import { factoryApi } from '@/core/api/factory'
import type { PriceInTier } from '@/core/model/pay/wages'
import { isUnfinished, listOutboxItems } from '@/core/outbox/outbox'
import { useFactoryStore } from '@/core/stores/factory'
import { showFailure } from '@/ui/forms/keptWrite'
import { useRows } from '@/ui/lists/useLatest'
import { useFormerPrices } from '../former/useFormerPay'
import type { Tiers } from './useTiers'

/** A tier's prices that wait in the outbox, by the id of their row. */
async function pricesWaiting(tierId: number) {
  // An outbox that can't be read counts as empty. The oldest write comes first, which the map
  // below relies on.
  const items = (await listOutboxItems().catch(() => []))
    .filter((item) => item.domain === 'salary-tiers.prices.update' && isUnfinished(item))
    .filter(({ payload }) => payload.url.endsWith(`/salary-tiers/${tierId}/prices`))
    .sort((a, b) => a.createdAt - b.createdAt)
  const rows = items.flatMap(({ payload }) => (payload.data as { prices: PriceInTier[] }).prices)
  // A later entry replaces an earlier one with the same id: row 4 saved at 12 and then at 15 ends
  // up as 15.
  return new Map(rows.map(({ id, unit_price }) => [id, Number(unit_price)]))
}

/**
 * The price of each product in the active tier, including changes that wait in the outbox. Also saves prices.
 */
export function useTierPrices(tiers: Tiers) {
  const factory = useFactoryStore()
  const tierId = () => tiers.active?.id
  const stored = useRows(tierId, (tier) => factoryApi.getFactoryTierPrices(factory.factoryId!, tier), [
    'salary',
    'product',
  ])
  /** Prices typed here that the loaded list doesn't contain yet. */
  const typed = ref(new Map<number, number>())
  watch(
    () => stored.data,
    async () => {
      const tier = tierId()
      const waiting = tier ? await pricesWaiting(tier) : new Map<number, number>()
      // The tier may have changed while the outbox was read. The result then belongs to the former
      // tier and is dropped.
      if (tier === tierId()) typed.value = waiting
    },
  )
  // A typed 0 counts as a price, since `??` passes over only null and undefined. A row without any
  // price shows 0.
  const rows = computed(() =>
    (stored.data ?? []).map((row) => ({
      ...row,
      unit_price: typed.value.get(row.id) ?? Number(row.unit_price ?? 0),
    })),
  )

  async function save({ id, product_name }: PriceInTier, unit_price: number) {
    const tier = tiers.active!
    typed.value.set(id, unit_price)
    const summary = `${tier.tier_name} · ${product_name} 单价 ${unit_price}`
    try {
      const body = { prices: [{ id, unit_price }] }
      await factoryApi.updateFactoryTierPrices(factory.factoryId!, tier.id, body, { quiet: true, summary })
    } catch (failure) {
      // If `showFailure` returns false, the typed price goes and the row shows the loaded one
      // again. After a switch of tiers nothing is deleted, because `typed` belongs to the active
      // tier.
      if (!showFailure(failure, '保存失败') && tier.id === tierId()) typed.value.delete(id)
    }
  }

  return reactive({
    stored,
    rows,
    save,
    former: useFormerPrices(() => (tierId() ? { tier_id: tierId() } : undefined)),
  })
}
export type TierPrices = ReturnType<typeof useTierPrices>
