import { computed, reactive, ref, watch } from 'vue'
import { factoryApi } from '@/core/api/factory'
import { productionChainApi } from '@/core/api/factory/work'
import { readList } from '@/core/http/readList'
import type { FactoryProduct } from '@/core/model/products/products'
import type { ProductionChainStatus } from '@/core/model/work/productionChain'
import { useLatest } from '@/ui/lists/useLatest'

/**
 * Loads the checks of a product's production chain. The product is the one in the address, or else the first
 * one that isn't blocked.
 */
export function useChain(wanted: () => unknown) {
  const products = ref<FactoryProduct[]>([])
  const productId = ref<number>()
  /** Whether the search for the first product is still running. */
  const isSearching = ref(true)
  let found: { id: number; status: ProductionChainStatus } | undefined

  const chain = useLatest(
    productId,
    async (id) => {
      const { status } = found?.id === id ? found : { status: await productionChainApi.chainStatus(id) }
      found = undefined
      return status
    },
    ['product', 'staff', 'inventory', 'purchase', 'sales', 'record', 'salary'],
  )

  const named = () => products.value.find(({ id }) => id === Number.parseInt(String(wanted())))?.id
  // A link in one product's chain can lead to another product.
  watch(wanted, () => (productId.value = named() ?? productId.value))

  async function findFirst() {
    for (const { id } of products.value) {
      // The user has chosen a product in the meantime.
      if (productId.value) return undefined
      const status = await productionChainApi.chainStatus(id).catch(() => undefined)
      if (status?.status && status.status !== 'blocked') return { id, status }
    }
    return undefined
  }
  async function begin() {
    const answer = await factoryApi.products().catch(() => [])
    products.value = readList<FactoryProduct>(answer).filter(({ status }) => status === 'active')
    const first = named() ? undefined : await findFirst()
    isSearching.value = false
    if (productId.value) return
    found = first
    productId.value = named() ?? (first ?? products.value[0])?.id
  }
  void begin()

  return reactive({
    products,
    productId,
    chain,
    isLoading: computed(() => (productId.value ? chain.loading && !chain.data : isSearching.value)),
  })
}
