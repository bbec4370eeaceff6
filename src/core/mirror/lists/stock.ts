/*
 * Answers stock, material and warehouse queries from mirrored tables. Stock rows hold only ids, so
 * `inventory` joins them with warehouses, materials and products before it filters, because its
 * filters need the joined names and types. The replies carry the same array under two keys, `list`
 * and a more specific one. A reader returns nothing if its main table is empty, but a filter that
 * matches nothing gives an empty list, which counts as an answer.
 */
import type { Id } from '../../api/types'
import type { FactoryProduct } from '../../model/products/products'
import type {
  InventoryRow,
  Material,
  MaterialList,
  MaterialQuery,
  StockList,
  StockQuery,
  WarehouseInfo,
  WarehouseList,
} from '../../model/stock/stock'
import {
  type ServiceRead,
  byId,
  contains,
  idOf,
  isChosen,
  isNotBlank,
  isSame,
  localFirst,
  pageOf,
  readLocalFirst,
  readLocalTable,
  serviceFirst,
} from './local'

/**
 * `includes` compares strictly, so the number and text forms of zero are both listed. A missing
 * status counts as active.
 */
const INACTIVE: unknown[] = ['inactive', '0', 0, false]
const isActive = ({ status }: { status?: unknown }) =>
  !INACTIVE.includes(status) && String(status).toLowerCase() !== 'deleted'

/** The stock of each item in each warehouse: see `localFirst` or, with `forceApi`, `serviceFirst`. */
export const inventory = (query: StockQuery, load: ServiceRead<StockList>) =>
  (query.forceApi ? serviceFirst : localFirst)(
    '[factoryApi] local inventory read',
    async () => {
      const stock = await readLocalFirst<InventoryRow>('inventory')
      if (!stock?.length) return
      // These tables only describe the stock rows, so the first two are loaded without comparing
      // row counts, and products are taken as far as they are mirrored.
      const [stores, stuff, goods] = await Promise.all([
        readLocalFirst<WarehouseInfo>('warehouses', undefined, { verify: false }),
        readLocalFirst<Material>('materials', undefined, { verify: false }),
        readLocalTable<FactoryProduct>('factory_products'),
      ])
      const [warehouse, material, product] = [byId(stores, idOf), byId(stuff, idOf), byId(goods, idOf)]
      const rows = stock.map((row): InventoryRow => {
        // `material_id` may refer to a material or a product, so the key is looked up in both
        // tables. If both know it, the material's data come first and the type is 'material'. An
        // id that neither knows, such as 12, is named 物料#12 and also counts as a material.
        const key = String(row.material_id)
        const [productRow, materialRow] = [product.get(key), material.get(key)]
        return {
          ...row,
          warehouse_name: warehouse.get(String(row.warehouse_id))?.name ?? null,
          item_name:
            materialRow?.name ?? productRow?.name ?? (row.material_id == null ? null : `物料#${key}`),
          item_spec: materialRow?.spec ?? materialRow?.specification ?? productRow?.specification ?? null,
          item_unit: materialRow?.unit ?? productRow?.unit ?? null,
          item_type: productRow && !materialRow ? 'product' : 'material',
        }
      })
      // Runs before the filters, so one row with an unknown warehouse or without a `material_id`
      // sends any query to the service, even if the filters would have dropped that row.
      if (!rows.every((row) => isNotBlank(row.item_name) && isNotBlank(row.warehouse_name))) return

      const { warehouse_id, type, keyword } = query
      const found = rows.filter(
        (row) =>
          (!isChosen(warehouse_id) || isSame(row.warehouse_id, warehouse_id)) &&
          (!isChosen(type) || row.item_type === type) &&
          (!keyword || contains(keyword, row.item_name, row.item_spec)) &&
          // Leaves out the empty rows of closed warehouses.
          (Number(row.quantity) !== 0 || isActive(warehouse.get(String(row.warehouse_id)) ?? {})),
      )
      // Without a page size, everything that was found is on one page.
      const list = pageOf(found, query, found.length)
      return { inventory: list, list, total: found.length }
    },
    load,
  )

/** Materials in use, with `warehouse_id` only those that this warehouse holds: see `localFirst`. */
export const inventoryMaterials = (query: MaterialQuery, load: ServiceRead<MaterialList>) =>
  localFirst(
    '[factoryApi] local inventoryMaterials',
    async () => {
      const { status = 'active', category, keyword, warehouse_id } = query
      // Only the service distinguishes the states of materials that are out of use.
      if (!['active', 'all'].includes(status)) return
      const rows = await readLocalFirst<Material>('materials')
      if (!rows?.length) return
      // Without a warehouse, `heldIds` stays undefined and the last condition below lets each
      // material through. This differs from an empty set, which lets none through: a warehouse
      // without stock rows gives an empty list.
      const stock = isNotBlank(warehouse_id) ? await readLocalFirst<InventoryRow>('inventory') : undefined
      const held = stock?.filter((row) => isSame(row.warehouse_id, warehouse_id))
      // Ids are kept as text, since a set wouldn't find 7 under '7'. A material counts as held if
      // it has a stock row, whatever the quantity.
      const heldIds = held && new Set(held.map(({ material_id }) => String(material_id)))
      const list = rows.filter(
        (row) =>
          isActive(row) &&
          (!isChosen(category) || row.category === category) &&
          (!keyword || contains(keyword, row.name, row.spec ?? row.specification, row.code)) &&
          (!heldIds || heldIds.has(String(row.id))),
      )
      return { list, materials: list, total: list.length }
    },
    load,
  )

/**
 * Shared by both warehouse lists. A blank id means no restriction, and an id that matches no
 * active warehouse gives an empty list, not a request to the service.
 */
async function activeWarehouses(warehouseId?: Id): Promise<WarehouseList | undefined> {
  const rows = await readLocalFirst<WarehouseInfo>('warehouses')
  if (!rows?.length) return
  const list = rows.filter(
    (row) => isActive(row) && (!isNotBlank(warehouseId) || isSame(row.id, warehouseId)),
  )
  return { list, warehouses: list }
}

/** Warehouses in use, or only the requested one: see `localFirst`. */
export const inventoryWarehouses = (query: { warehouse_id?: Id }, load: ServiceRead<WarehouseList>) =>
  localFirst('[factoryApi] local inventoryWarehouses', () => activeWarehouses(query.warehouse_id), load)

/** All warehouses in use, as in `inventoryWarehouses` without a query: see `localFirst`. */
export const warehouses = (load: ServiceRead<WarehouseList>) =>
  localFirst('[factoryApi] local warehouses read', () => activeWarehouses(), load)
