/*
 * Loads products and categories, and derives the chips and the visible list from them as computed
 * values. A product refers to its category by name, while the user's choice is kept as an id.
 * Counting and filtering therefore compare the stored names, and the choice is translated from id
 * to name through `current`.
 */
import { computed, ref } from 'vue'
import { factoryApi } from '@/core/api/factory'
import { readList } from '@/core/http/readList'
import type { FactoryProduct } from '@/core/model/products/products'
import { useFactoryStore } from '@/core/stores/factory'
import { useOneTimeQuery } from '@/ui/choices/useOneTimeQuery'
import { useLatest } from '@/ui/lists/useLatest'
import { displayCatName } from './productFacts'

interface ProductCategory {
  id: number
  name: string
}

/** Loads the product catalogue, and filters it by category and search text. */
export function useProductsPage() {
  const factory = useFactoryStore()
  /** Loaded together: products contain the name of their category, which has to match after a renaming. */
  const catalogue = useLatest(async () => {
    // If the categories fail to load, they become an empty list and the products are still shown.
    // If the products fail, the whole load does.
    const [products, categories] = await Promise.all([
      factory.fetchProducts(),
      factoryApi.productCategories().catch(() => []),
    ])
    return {
      products: readList<FactoryProduct>(products),
      categories: readList<ProductCategory>(categories),
    }
  }, ['product'])

  const keyword = ref('')
  useOneTimeQuery(['q'], ({ q }) => (keyword.value = q))
  // An id rather than a name, so that the choice survives a renaming of the category.
  const chosenCategory = ref<number | 'all'>('all')
  const productList = computed(() => catalogue.data?.products ?? [])

  const categoriesView = computed(() => {
    // Counted by stored name, because different unreadable names can have the same display name. A
    // product whose category isn't among the loaded ones counts only towards the total.
    const counts = new Map<unknown, number>()
    for (const { category } of productList.value) counts.set(category, (counts.get(category) ?? 0) + 1)
    return (catalogue.data?.categories ?? []).map((category) => ({
      ...category,
      displayName: displayCatName(category.name),
      product_count: counts.get(category.name) ?? 0,
    }))
  })
  const chips = computed(() => [
    { value: 'all' as const, label: catalogue.data ? `全部 (${productList.value.length})` : '全部' },
    ...categoriesView.value.map(({ id, displayName, product_count }) => ({
      value: id,
      label: `${displayName} (${product_count})`,
    })),
  ])
  // Undefined for 'all' and for an id that is no longer among the categories; the list is then not
  // filtered by category.
  const current = computed(() => categoriesView.value.find(({ id }) => id === chosenCategory.value))

  const filteredList = computed(() => {
    // Without a keyword this is an empty string, which is contained in any text, so a product with
    // a name passes.
    const word = keyword.value.toLowerCase()
    return productList.value
      .filter(({ category }) => !current.value || category === current.value.name)
      .filter(({ name, specification }) =>
        [name, specification].some((text) => text?.toLowerCase().includes(word)),
      )
  })

  return {
    catalogue,
    productList,
    keyword,
    categoriesView,
    chips,
    /** Id of the chosen category; 'all' if none is chosen or it has been deleted. */
    currentCat: computed({ get: () => current.value?.id ?? 'all', set: (id) => (chosenCategory.value = id) }),
    filteredList,
  }
}
