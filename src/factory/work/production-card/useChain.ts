import { computed, reactive, ref, watch } from 'vue'
import { factoryApi } from '@/core/api/factory'
import { productionChainApi } from '@/core/api/factory/work'
import { readList } from '@/core/http/readList'
import type { FactoryProduct } from '@/core/model/products/products'
import type { ProductionChainStatus } from '@/core/model/work/productionChain'
import { useLatest } from '@/ui/lists/useLatest'

/**
 * Loads the checks of a product's production chain. The product is the one in the address, or else the first
 * one that isn't blocked, or else the first one.
 */
export function useChain(idInAddress: () => unknown) {
  const products = ref<FactoryProduct[]>([])
  const productId = ref<number>()
  /** Whether the search for the first product is still running. */
  const isSearching = ref(true)
  let preloaded: { id: number; status: ProductionChainStatus } | undefined

  const chain = useLatest(
    productId,
    async (id) => {
      const { status } =
        preloaded?.id === id ? preloaded : { status: await productionChainApi.chainStatus(id) }
      preloaded = undefined
      return status
    },
    ['product', 'staff', 'inventory', 'purchase', 'sales', 'record', 'salary'],
  )

  const productInAddress = () =>
    products.value.find(({ id }) => id === Number.parseInt(String(idInAddress())))?.id
  // A link in one product's chain can lead to another product.
  watch(idInAddress, () => (productId.value = productInAddress() ?? productId.value))

  async function findUnblocked() {
    for (const { id } of products.value) {
      // The user has chosen a product in the meantime.
      if (productId.value) return undefined
      const status = await productionChainApi.chainStatus(id).catch(() => undefined)
      if (status?.status && status.status !== 'blocked') return { id, status }
    }
    return undefined
  }
  async function begin() {
    const response = await factoryApi.products().catch(() => [])
    products.value = readList<FactoryProduct>(response).filter(({ status }) => status === 'active')
    const first = productInAddress() ? undefined : await findUnblocked()
    isSearching.value = false
    if (productId.value) return
    preloaded = first
    productId.value = productInAddress() ?? (first ?? products.value[0])?.id
  }
  void begin()

  return reactive({
    products,
    productId,
    chain,
    isLoading: computed(() => (productId.value ? chain.loading && !chain.data : isSearching.value)),
  })
}
