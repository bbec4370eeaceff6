import { computed, reactive, ref, watch } from 'vue'
import { factoryApi } from '@/core/api/factory'
import { productionChainApi } from '@/core/api/factory/work'
import { readList } from '@/core/http/readList'
import type { FactoryProduct } from '@/core/model/products/products'
import type { ProductionChainStatus } from '@/core/model/work/productionChain'
import { useLatest } from '@/ui/lists/useLatest'

/**
 * The product that is looked at, and its chain: the one that the address names, or else the first that something can be
 * done for.
 */
export function useChain(wanted: () => unknown) {
  const products = ref<FactoryProduct[]>([])
  const productId = ref<number>()
  /** While the first is looked for. */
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
  // One product's chain may lead to another's.
  watch(wanted, () => (productId.value = named() ?? productId.value))

  async function findFirst() {
    for (const { id } of products.value) {
      // Somebody has chosen meanwhile.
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
