/*
 * Builds the history of a product by merging four sources: purchases, output, sales and stock
 * movements. Purchases are scaled in memory to the share of each material that the product uses,
 * while the other sources are paged and summed by the database. The same conditions select both
 * the entries and the sums, so the two agree for a given period. Each source supplies enough
 * entries for the requested page, and only then are they merged, sorted and cut. Amounts are added
 * in fen and turned into yuan at the end.
 */
import type { ProductTrace, TraceEntry, TraceSource } from '../../../../src/core/model/stock/traceability'
import { SIMPLE_FLOW_TYPES } from '../../../../src/core/model/stock/moveTypes'
import type { Api, ApiRequest } from '../../../api'
import { addDays, today } from '../../../clock'
import { between, type Condition, oneOf, since } from '../../../conditions'
import type { Kinds, Row } from '../../../database'
import { requestedDay, fenOf, plainText, sum, roundQuantity, without } from '../../../fields'
import { requestedPage } from '../../../resource'
import { converted } from '../base/measures'
import { withoutTeamDuplicates } from '../base/output'
import { type Product, toProductUnits } from '../base/products'
import { needBoss, ownRow, ownRows, timesPrice, yuanOf } from '../base/shared'
import { showTrade, type Trade } from '../base/trades'
import { findItem } from './stock'

const MAX_PAGE_SIZE = 200

/** Number of days of output by which shared materials are divided. */
const DAYS_COUNTED = 90

/**
 * The items bought for a product: the product itself and its materials, each with the share that this product
 * uses. Shared materials are divided by consumption.
 */
function sharesOf(request: ApiRequest, productId: number) {
  // The window counts back from today and not from the requested period, so a purchase has the
  // same share whichever dates are shown.
  const work_date = since(addDays(today(), -DAYS_COUNTED))
  // The amount of a material that one recipe line has used: pieces made in the window times the
  // quantity per piece, in the stock unit of the material. For example, 50 pieces at 300 克 give 15
  // 千克. A common unit is needed because recipes may state the same material in different units.
  const takenBy = ({ product_id, quantity, unit, material_id }: Kinds['bom_item']) => {
    const product = ownRow(request, 'product', product_id)
    const records = withoutTeamDuplicates(ownRows(request, 'output', { product_id, work_date }))
    // Records of by-products count as 0, so they do not add to the material used.
    const made = sum(records, (record) => (record.byproduct_of ? 0 : record.quantity))
    // If the item is not found or has no unit, the line’s own unit is used, and the quantity stays
    // as the recipe states it.
    const stockUnit = findItem(request, material_id)?.unit ?? unit
    return toProductUnits(product, made)
      .times(converted(quantity, unit, stockUnit))
      .toNumber()
  }
  // The product itself has share 1, so purchases of the finished product count in full.
  const shares = new Map([[productId, 1]])
  for (const { material_id } of ownRows(request, 'bom_item', { product_id: productId })) {
    // All recipe lines that use the material, including those of other products. They form the
    // denominator of the share.
    const lines = ownRows(request, 'bom_item', { material_id })
    const all = sum(lines, takenBy)
    const isOwn = (line: Kinds['bom_item']) => line.product_id === productId
    // With 15 kg used here and 5 kg elsewhere, the share is 15 / 20 = 0.75. If no line has used
    // any of the material, dividing would give NaN, so it is split evenly by line: three lines
    // give 1/3 each. A material listed twice in the recipe is set twice to the same value, because
    // its own lines are summed.
    shares.set(material_id, all ? sum(lines.filter(isOwn), takenBy) / all : 1 / lines.length)
  }
  return shares
}

/**
 * Returns the active purchases of the product and its materials, reduced to the product’s share.
 * Both the timeline and the purchase sum use these rows, so the scaling happens once.
 */
function purchasesFor(request: ApiRequest, productId: number, purchase_date: Condition) {
  const shares = sharesOf(request, productId)
  const where = { material_id: oneOf(shares.keys()), purchase_date, status: 'active' }
  return ownRows(request, 'purchase', where).flatMap((row): Row<Trade>[] => {
    // The query admits only ids that are keys of the map, so a share is found for each row.
    const share = shares.get(Number(row.material_id))!
    // The share is 0 when other products used the material in the window and this one did not.
    // Such purchases are left out instead of being shown with amount 0.
    if (!share) return []
    if (share === 1) return [row]
    // The copy keeps the id and dates of the purchase but shows the scaled quantity and total. The
    // percentage has one decimal: a share of 1/3 becomes 333 / 10 = 33.3%. The remark gives the
    // quantity of the whole document, so that the reader can find the original.
    return [
      {
        ...row,
        product_name: `${row.product_name}（按用量分摊 ${Math.round(share * 1000) / 10}%）`,
        quantity: roundQuantity(row.quantity * share),
        total: timesPrice(row.total, share),
        remark: [plainText(row.remark), `整单 ${row.quantity}${row.unit}`].filter(Boolean).join('；'),
      },
    ]
  })
}

/** Fields of the documents in a product's history. */
type Traced = Row<{
  product_name?: string
  quantity: number
  unit?: string
  amount?: number
  total?: number
  remark?: string | null
}>

/** Conditions that find a product's output, sales and movements in a period. */
const rowsAbout = ({ factoryId: factory_id }: ApiRequest, id: number, days: Condition) => ({
  made: { factory_id, product_id: id, work_date: days },
  sold: { factory_id, material_id: id, sale_date: days, status: 'active' },
  moved: { factory_id, material_id: id, created_at: days },
})

/** The newest documents of each source: enough to fill the requested page from any of them. */
function documentsOf(
  { db }: ApiRequest,
  { name }: Product,
  purchases: Row<Trade>[],
  { made, sold, moved }: ReturnType<typeof rowsAbout>,
  size: number,
) {
  // Gives documents of different tables one shape. Fields in `more` replace the defaults, as
  // movements do with their unit. `moment` joins the day of the document and its time of entry, so
  // documents of one day sort by when they were entered. It serves only for sorting and is removed
  // before the answer.
  const entry = (
    source: TraceSource,
    row: Traced,
    day: unknown,
    more: Partial<TraceEntry>,
  ): TraceEntry & { moment: string } => ({
    _source: source,
    id: row.id,
    record_date: plainText(day),
    product_name: plainText(row.product_name) || name,
    quantity: row.quantity,
    unit: plainText(row.unit) || null,
    amount: row.amount ?? row.total ?? 0,
    remark: plainText(row.remark),
    ...more,
    moment: `${plainText(day).slice(0, 10)} ${row.created_at}`,
  })
  // Here `size` counts from the first entry up to the end of the requested page. For page 3 with
  // 40 entries it is 120, since one source alone might fill all three pages. Fetching only 40
  // would lose entries after the merge.
  const output = db.page('output', made, { newest: 'work_date', size })
  const sales = db.page('sale', sold, { newest: 'sale_date', size })
  const moves = db.page('inventory_log', moved, { newest: 'created_at', size })
  const sources: Record<TraceSource, { total: number; list: ReturnType<typeof entry>[] }> = {
    采购: {
      total: purchases.length,
      list: purchases.map((row) =>
        entry('采购', row, row.purchase_date, { supplier: plainText(row.supplier) || null }),
      ),
    },
    生产: {
      total: output.total,
      list: output.list.map((row) => entry('生产', row, row.work_date, { worker_name: row.user_name })),
    },
    销售: {
      total: sales.total,
      list: sales.list
        .map(showTrade)
        .map((row) => entry('销售', row, row.sale_date, { customer: plainText(row.customer) || null })),
    },
    库存: {
      total: moves.total,
      list: moves.list.map((row) =>
        entry('库存', row, row.created_at, {
          unit: plainText(row.item_unit) || null,
          change_label: SIMPLE_FLOW_TYPES[row.change_type]?.[0] ?? row.change_type,
        }),
      ),
    },
  }
  return sources
}

/**
 * A page of a product's purchases, production, sales and stock movements, newest first, from one source or
 * all. The sums always cover all sources and the whole period.
 */
function trace(request: ApiRequest): ProductTrace {
  // The check comes before any data is read. The route registers this function directly, so
  // nothing in this module checks the right earlier.
  needBoss(request)
  const { db, query } = request
  const product = ownRow(request, 'product', request.id, '产品不存在')
  const [from, to] = [requestedDay(query.startDate, '2000-01-01'), requestedDay(query.endDate, today())]
  // The bounds are compared as text. A movement on the last day has a time after its date, such as
  // `2026-03-05 14:20`, which sorts after the bare date but before `2026-03-05 99`. Without the
  // suffix, the movements of the last day would be missing.
  const days = between(from, `${to} 99`)
  const { start, size } = requestedPage(query, MAX_PAGE_SIZE)
  const isRequested = (source: TraceSource) => !query.source || query.source === source
  const purchases = purchasesFor(request, product.id, days)
  const conditions = rowsAbout(request, product.id, days)
  const sources = documentsOf(request, product, purchases, conditions, start + size)
  // Unrequested sources are dropped here, after all have been read, so the filter changes the
  // entries and `total` but not the sums. An unknown source name gives an empty page with total 0.
  const requestedSources = Object.entries(sources).flatMap(([source, entries]) =>
    isRequested(source as TraceSource) ? entries : [],
  )
  // Sorting must come before cutting, because each list is ordered only within its source. Equal
  // moments are ordered by id, the higher first, so that entries do not change pages between
  // requests.
  const timeline = requestedSources
    .flatMap(({ list }) => list)
    .sort((one, other) => other.moment.localeCompare(one.moment) || other.id - one.id)
    .slice(start, start + size)
    .map((shown) => without(shown, 'moment'))

  // Adds the scaled totals and not those of the whole documents, so the sum matches the purchases
  // in the timeline.
  const spent = sum(purchases, ({ total }) => fenOf(total))
  const production = fenOf(db.sum('output', conditions.made, 'amount'))
  // Refunds are subtracted: a sale of 900 with 225 refunded counts as 675.
  const earned =
    fenOf(db.sum('sale', conditions.sold, 'total')) - fenOf(db.sum('sale', conditions.sold, 'refunded'))
  return {
    summary: {
      purchase_amount: yuanOf(spent),
      production_amount: yuanOf(production),
      sale_amount: yuanOf(earned),
      net_cashflow: yuanOf(earned - spent - production),
    },
    timeline,
    total: sum(requestedSources, ({ total }) => total),
  }
}

/** Endpoints that show a product's history from purchase to sale to the boss. */
export function addTraceabilityRoutes(api: Api) {
  api.get('/factory/traceability', (request) => {
    needBoss(request)
    return { products: ownRows(request, 'product', { status: 'active' }) }
  })
  api.get('/factory/traceability/:id', trace)
}
