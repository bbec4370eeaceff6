import { reactive } from 'vue'
import { factoryApi } from '@/core/api/factory'
import { salaryRateApi } from '@/core/api/salaryRate'
import { readList } from '@/core/http/readList'
import type { FactoryProduct } from '@/core/model/production'
import type { InventoryRow, Material, StockItemType } from '@/core/model/stock'
import type { SalaryTier } from '@/core/model/wages'
import { useUserStore } from '@/core/stores/user'
import { useLatest } from '@/ui/lists/useLatest'

/** Something that a recipe takes or yields. */
export interface RecipeItem {
  id: number
  name: string
  unit?: string
  kind: StockItemType
}

const ALL = { status: 'active', pageSize: 500 }
const TAKEN = ['semi_finished', 'material', 'raw_material', 'waste']
const YIELDED = ['semi_finished', 'finished', 'waste']

async function loadItems() {
  const [materials, products] = await Promise.all([factoryApi.materials(ALL), factoryApi.products(ALL)])
  const ofType = (types: string[]) =>
    readList<FactoryProduct>(products)
      .filter(({ status, product_type = '' }) => status !== 'inactive' && types.includes(product_type))
      .map(({ id, name, unit }): RecipeItem => ({ id, name, unit, kind: 'product' }))
  const raw = readList<Material>(materials).map(({ id, name, unit }): RecipeItem => ({
    id,
    name,
    unit,
    kind: 'material',
  }))
  return { taken: [...raw, ...ofType(TAKEN)], yielded: ofType(YIELDED) }
}

/** The warehouses where each item lies. */
async function loadPlaces() {
  const places = new Map<number, { id: number; name: string }[]>()
  const stock = readList<InventoryRow>(await factoryApi.inventory({ pageSize: 500 }))
  for (const { material_id, warehouse_id, warehouse_name } of stock) {
    const known = places.get(material_id) ?? []
    if (!warehouse_id || known.some(({ id }) => id === warehouse_id)) continue
    places.set(material_id, [...known, { id: warehouse_id, name: warehouse_name ?? '' }])
  }
  return places
}

/** What a new product is put together from. */
export function useWizardLists() {
  const user = useUserStore()
  const items = useLatest(loadItems, ['product'])
  const places = useLatest(loadPlaces)
  const tiers = useLatest(
    async () =>
      readList<SalaryTier>(await salaryRateApi.getTiers({ factory_id: user.factoryInfo?.id })).filter(
        ({ status }) => !status || status === 'active',
      ),
    ['salary'],
  )

  return reactive({
    items,
    places,
    tiers,
  })
}
export type WizardLists = ReturnType<typeof useWizardLists>
