import { warehouseTypeLabel } from '../../../../src/core/format/warehouseType'
import type {
  ScrapFlowRow,
  ScrapProductRank,
  ScrapSummary,
  WasteStockRow,
} from '../../../../src/core/model/stock/scrap'
import type { Api, ApiRequest } from '../../../api'
import { addDays, today } from '../../../clock'
import type { AllFields } from '../../../database'
import { below, between, definedOnly, oneOf, since } from '../../../conditions'
import { requestedDay, plainText, sum } from '../../../fields'
import { roundStock, KILOGRAM, unitsIn } from '../base/measures'
import { groupBy, needBoss, ownPage, ownRows } from '../base/shared'
import { findItem, type StockLine, type Warehouse } from './stock'
import { stockRows } from './inventory'

/** The type of waste warehouses is stored in several spellings. */
const isForWaste = ({ type }: Warehouse) => warehouseTypeLabel(type) === '废料'
const wasteWarehouses = (request: ApiRequest) =>
  new Set(
    ownRows(request, 'warehouse')
      .filter(isForWaste)
      .map(({ id }) => id),
  )

/** A query condition for creation times, including both days. */
const daysBetween = (first: string, last: string) => between(first, `${last} 99`)
function requestedDays({ query }: ApiRequest) {
  if (!query.dateFrom && !query.dateTo) return undefined
  return daysBetween(requestedDay(query.dateFrom, '2000-01-01'), requestedDay(query.dateTo))
}

/** All movements in waste warehouses, or those of the given time. */
export const scrapLines = (request: ApiRequest, created_at = since('2000')) =>
  ownRows(request, 'inventory_log', { warehouse_id: oneOf(wasteWarehouses(request)), created_at })

/** How much scrap a movement added, and how much it sold. */
function partsOf(request: ApiRequest, { change_type, ref_id, quantity }: StockLine) {
  const isUndoneSale = () => change_type === 'adjustment_in' && ref_id && request.db.get('sale', ref_id)
  if (change_type === 'sales_out' || isUndoneSale()) return { added: 0, sold: -quantity }
  // Opening stock isn't new scrap, and neither is scrap that returns from production.
  if (change_type === 'initial_in' || change_type === 'production_consume') return { added: 0, sold: 0 }
  // Scrap that comes from another waste warehouse was counted there.
  const from = change_type === 'transfer_in' && ref_id ? request.db.get('warehouse', ref_id) : undefined
  if (from && isForWaste(from)) return { added: 0, sold: 0 }
  const isCorrection = change_type === 'adjustment_out' && ref_id
  return { added: isCorrection ? quantity : Math.max(0, quantity), sold: 0 }
}
/** The quantity of scrap that these movements added, less corrections. Different units are added up too. */
export const scrapAddedBy = (request: ApiRequest, lines: StockLine[]) =>
  roundStock(sum(lines, (line) => partsOf(request, line).added))

/** 0 for counted items, which have no weight. */
const kilograms = ({ item_unit }: StockLine, quantity: number) =>
  quantity * (unitsIn(plainText(item_unit), KILOGRAM)?.toNumber() ?? 0)

/** Scrap as a percentage of the material used in these days, by weight. */
function scrapRate(request: ApiRequest, first: string, last: string) {
  const created_at = daysBetween(first, last)
  const taken = ownRows(request, 'inventory_log', { change_type: 'production_consume', created_at })
  const used = -sum(taken, (line) => kilograms(line, line.quantity))
  const scrap = sum(scrapLines(request, created_at), (line) => kilograms(line, partsOf(request, line).added))
  return used > 0 ? (scrap / used) * 100 : 0
}

function summary(request: ApiRequest): AllFields<ScrapSummary> {
  needBoss(request)
  const day = today()
  const firstOfMonth = `${day.slice(0, 7)}-01`
  const endOfLast = addDays(firstOfMonth, -1)
  const lastMonth = endOfLast.slice(0, 7)
  const sameDay = [`${lastMonth}${day.slice(7)}`, endOfLast].sort()[0]!
  const waste = wasteWarehouses(request)
  const held = stockRows(request).filter(({ warehouse_id }) => waste.has(warehouse_id))
  const lines = scrapLines(request, daysBetween(firstOfMonth, day))
  const rate = scrapRate(request, firstOfMonth, day)
  const before = scrapRate(request, `${lastMonth}-01`, sameDay)
  return {
    today: {
      scrapQty: scrapAddedBy(
        request,
        lines.filter(({ created_at }) => String(created_at).startsWith(day)),
      ),
      inStock: roundStock(sum(held, ({ quantity }) => quantity)),
    },
    month: { scrapRate: rate.toFixed(1), scrapQty: scrapAddedBy(request, lines) },
    yoyChange: before ? (((rate - before) / before) * 100).toFixed(1) : '0',
  }
}

/** The name with the size, because scrap of the same name comes in several sizes. */
function fullName(request: ApiRequest, { material_id, item_name }: StockLine) {
  const { spec, specification } = findItem(request, material_id) ?? {}
  const size = plainText(spec ?? specification)
  return plainText(item_name).includes(size) ? plainText(item_name) : `${plainText(item_name)} ${size}`
}

function listScrap(request: ApiRequest) {
  needBoss(request)
  const { direction, keyword } = request.query
  const quantity = direction === 'in' ? since(0) : direction === 'out' ? below(0) : undefined
  const where = {
    warehouse_id: oneOf(wasteWarehouses(request)),
    quantity,
    created_at: requestedDays(request),
  }
  const { list, total } = ownPage(request, 'inventory_log', definedOnly(where), {
    newest: 'created_at',
    defaultSize: 20,
    word: keyword,
    searched: ['item_name', 'operator_name'],
  })
  const view = (line: (typeof list)[number]): AllFields<ScrapFlowRow> => ({
    id: line.id,
    product_name: fullName(request, line),
    quantity_change: line.quantity,
    quantity: Math.abs(line.quantity),
    unit: line.item_unit,
    warehouse_name: line.warehouse_name,
    created_at: line.created_at,
    remark: line.remark,
  })
  return { list: list.map(view), total }
}

/** Items in waste warehouses by the quantity of scrap added, largest first. */
function byProduct(request: ApiRequest) {
  needBoss(request)
  return [...groupBy(scrapLines(request, requestedDays(request)), ({ material_id }) => material_id).values()]
    .map((lines): AllFields<ScrapProductRank> => {
      const parts = lines.map((line) => partsOf(request, line))
      return {
        productName: fullName(request, lines.at(-1)!),
        scrapQty: roundStock(sum(parts, ({ added }) => added)),
        outQty: roundStock(sum(parts, ({ sold }) => sold)),
        totalBatches: parts.filter(({ added }) => added > 0).length,
      }
    })
    .filter(({ scrapQty, outQty }) => scrapQty || outQty)
    .sort((one, other) => other.scrapQty - one.scrapQty)
}

function wasteStock(request: ApiRequest) {
  needBoss(request)
  const waste = wasteWarehouses(request)
  return stockRows(request)
    .filter(({ warehouse_id, quantity }) => waste.has(warehouse_id) && quantity > 0)
    .map((row): AllFields<WasteStockRow> => ({
      warehouse_id: row.warehouse_id,
      warehouse_name: row.warehouse_name,
      material_id: row.material_id,
      material_name: row.material_name,
      item_spec: row.item_spec,
      quantity: row.quantity,
      unit: row.item_unit,
    }))
}

/** Endpoints that show scrap to the boss: the stock and movements of waste warehouses. */
export function addScrapRoutes(api: Api) {
  api.get('/scrap/summary', summary)
  api.get('/scrap/list', listScrap)
  api.get('/scrap/by-product', byProduct)
  api.get('/scrap/waste-inventory', wasteStock)
}
