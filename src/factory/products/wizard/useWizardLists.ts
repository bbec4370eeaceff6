import { reactive } from 'vue'
import { factoryApi } from '@/core/api/factory'
import { salaryRateApi } from '@/core/api/factory/pay'
import { readAllPages, readList } from '@/core/http/readList'
import type { FactoryProduct } from '@/core/model/products/products'
import type { InventoryRow, Material, StockItemType } from '@/core/model/stock/stock'
import type { SalaryTier } from '@/core/model/pay/wages'
import { useUserStore } from '@/core/stores/user'
import { useLatest } from '@/ui/lists/useLatest'

/** A material or product that can be part of a recipe. */
export interface RecipeItem {
  id: number
  name: string
  unit?: string
  kind: StockItemType
}

/** The largest page that the service allows, for as few requests as possible. */
const PAGE_SIZE = 500
const INPUT_TYPES = ['semi_finished', 'material', 'raw_material', 'waste']
const BYPRODUCT_TYPES = ['semi_finished', 'finished', 'waste']

async function loadItems() {
  const [materials, products] = await Promise.all([
    readAllPages<Material>((page) => factoryApi.materials({ status: 'active', ...page }), PAGE_SIZE),
    readAllPages<FactoryProduct>((page) => factoryApi.products({ status: 'active', ...page }), PAGE_SIZE),
  ])
  const ofType = (types: string[]) =>
    products
      .filter(({ status, product_type = '' }) => status !== 'inactive' && types.includes(product_type))
      .map(({ id, name, unit }): RecipeItem => ({ id, name, unit, kind: 'product' }))
  const raw = materials.map(({ id, name, unit }): RecipeItem => ({ id, name, unit, kind: 'material' }))
  return { inputs: [...raw, ...ofType(INPUT_TYPES)], byproducts: ofType(BYPRODUCT_TYPES) }
}

interface Warehouse {
  id: number
  name: string
}

/** The warehouses that have the item in stock, without duplicates. */
async function loadWarehouses({ id, name }: RecipeItem) {
  const stock = readList<InventoryRow>(await factoryApi.inventory({ keyword: name }))
  const warehouses = new Map<number, Warehouse>()
  for (const { material_id, warehouse_id, warehouse_name } of stock)
    if (material_id === id && warehouse_id)
      warehouses.set(warehouse_id, { id: warehouse_id, name: warehouse_name ?? '' })
  return [...warehouses.values()]
}

/**
 * Loads the items and wage tiers that the wizard offers. `findWarehouses` loads the warehouses that have a
 * chosen item in stock. Tiers and warehouses are only requested if the user may see them.
 */
export function useWizardLists() {
  const user = useUserStore()
  const seesStock = user.hasPermission('warehouse.read')
  const seesWages = user.hasPermission('price.read') || user.hasPermission('payroll.review')
  const items = useLatest(loadItems, ['product'])
  /** Warehouses by material id, for materials in the recipe; no entry until they are loaded. */
  const warehouses = reactive(new Map<number, Warehouse[]>())
  async function findWarehouses(item: RecipeItem) {
    if (seesStock && !warehouses.has(item.id)) warehouses.set(item.id, await loadWarehouses(item))
    return warehouses.get(item.id)
  }
  const tiers = useLatest(async () => {
    if (!seesWages) return []
    const tiers = readList<SalaryTier>(await salaryRateApi.getTiers({ factory_id: user.factoryInfo?.id }))
    return tiers.filter(({ status }) => !status || status === 'active')
  }, ['salary'])

  return reactive({
    items,
    warehouses,
    findWarehouses,
    tiers,
    seesWages,
  })
}
export type WizardLists = ReturnType<typeof useWizardLists>
