import { computed, reactive, ref, watch } from 'vue'
import { factoryApi } from '@/core/api/factory'
import { salaryRateApi } from '@/core/api/factory/pay'
import { readTyped } from '@/core/format/typedNumber'
import { rateUnitCodeFromId } from '@/core/format/units'
import type { FactoryProduct } from '@/core/model/products/products'
import type { SalaryTier, TierPriceEntry } from '@/core/model/pay/wages'
import type { TypedPrice } from '@/ui/fields/PriceInput.vue'
import { useSubmit } from '@/ui/forms/useSubmit'
import { useWriteKey } from '@/ui/forms/useWriteKey'
import { useLatest } from '@/ui/lists/useLatest'
import { toast } from '@/ui/overlays/toast'
import { changedPrice, NO_PRICE, priceKey, readStoredPrices } from './prices'

/** Whether the wizard shows the prices of one product (`page`) or of all (`table`). */
export type PriceMode = 'page' | 'table'

/** The choices made in the wizard so far. */
interface Chosen {
  isOpen: boolean
  products: FactoryProduct[]
  /** In the order in which they were chosen. */
  productIds: number[]
  tiers: SalaryTier[]
}

/** Loads the price of each chosen product in each chosen tier, and saves the changed ones. */
export function usePriceMatrix(chosen: () => Chosen) {
  const priceMatrix = reactive<Record<string, TypedPrice>>({})
  const priceMode = ref<PriceMode>('page')
  const priceProductId = ref(0)
  /** The prices that the service has, as far as they are loaded. */
  const stored = reactive(new Map<string, TypedPrice>())

  watch(
    () => chosen().productIds.join(),
    () => {
      const { productIds } = chosen()
      if (!productIds.includes(priceProductId.value)) priceProductId.value = productIds[0] ?? 0
    },
  )

  const keysOf = (productId: number) => chosen().tiers.map(({ id }) => priceKey(productId, id))
  const hasLoadedPrices = (productId: number) => keysOf(productId).every((key) => stored.has(key))

  async function fetchPrices(productId: number) {
    const missingTiers = chosen().tiers.filter(({ id }) => !stored.has(priceKey(productId, id)))
    if (!missingTiers.length) return
    const tier_ids = missingTiers.map(({ id }) => id).join(',')
    const found = readStoredPrices(productId, await factoryApi.productTierPrices(productId, { tier_ids }))
    for (const { id } of missingTiers) {
      const key = priceKey(productId, id)
      // If two requests overlap, the second response must not overwrite what was typed since the first.
      if (stored.has(key)) continue
      const { isInForce = true, ...price } =
        found.get(key) ?? (NO_PRICE as TypedPrice & { isInForce?: boolean })
      priceMatrix[key] = { ...price }
      stored.set(key, isInForce ? price : NO_PRICE)
    }
  }

  /** Loads the prices of the shown product first, then of the others. */
  const loadState = useLatest(
    () => {
      const { isOpen, productIds, tiers } = chosen()
      const order = [priceProductId.value, ...productIds.filter((id) => id !== priceProductId.value)]
      return isOpen && productIds.length && tiers.length
        ? { order, tiers: tiers.map(({ id }) => id) }
        : undefined
    },
    async ({ order }) => {
      for (const id of order) await fetchPrices(id)
      return order
    },
  )

  const typedIn = (key: string) => priceMatrix[key] ?? NO_PRICE
  const hasPrice = (productId: number) => keysOf(productId).some((key) => typedIn(key).unit_price.trim())
  /** How many prices are typed, including invalid ones, but not 0. */
  const priceMatrixTotalCount = computed(
    () =>
      chosen()
        .products.flatMap(({ id }) => keysOf(id))
        .filter((key) => readTyped(typedIn(key).unit_price) !== 0).length,
  )

  /**
   * Finds the first price that isn't a number, and shows its product. At least one price has to be filled in.
   */
  function wrongIn(products: FactoryProduct[]) {
    for (const { id, name } of products)
      for (const tier of chosen().tiers) {
        if (!Number.isNaN(readTyped(typedIn(priceKey(id, tier.id)).unit_price))) continue
        priceProductId.value = id
        return { [priceKey(id, tier.id)]: { unit_price: `「${name}」${tier.tier_name}的工价须为数字` } }
      }
    return !products.some(({ id }) => hasPrice(id)) && '没有可保存的定价，请先填写工价'
  }

  const { busy, faults, submit } = useSubmit<typeof priceMatrix>()
  const key = useWriteKey()

  /** Saves the changed prices. Emptied fields show the stored price again. */
  function savePrices(products: FactoryProduct[]) {
    let sent: TierPriceEntry[] = []
    return submit({
      wrong: () => wrongIn(products),
      body() {
        sent = products.flatMap(({ id }) =>
          chosen().tiers.flatMap((tier) => {
            const key = priceKey(id, tier.id)
            return changedPrice(id, tier.id, typedIn(key), stored.get(key) ?? NO_PRICE)
          }),
        )
        return { prices: sent }
      },
      key,
      send: async (body, options) =>
        body.prices.length ? salaryRateApi.batchPrices(body, options) : undefined,
      close() {
        for (const { product_id, tier_id, unit_price, rate_unit_id } of sent)
          stored.set(priceKey(product_id, tier_id), {
            unit_price: String(unit_price),
            rate_unit: rateUnitCodeFromId(rate_unit_id),
          })
        for (const key of products.flatMap(({ id }) => keysOf(id)))
          if (!typedIn(key).unit_price.trim()) priceMatrix[key] = { ...(stored.get(key) ?? NO_PRICE) }
      },
      saved: () => toast.success('定价已保存'),
    })
  }

  return reactive({
    priceMatrix,
    faults,
    priceMode,
    priceProductId,
    loadState,
    hasLoadedPrices,
    priceMatrixTotalCount,
    savingPrices: busy,
    saveProductPrices: (product: FactoryProduct) => savePrices([product]),
    saveAllPrices: () => savePrices(chosen().products),
  })
}
export type PriceMatrix = ReturnType<typeof usePriceMatrix>
