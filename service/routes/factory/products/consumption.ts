/*
 * Derives how much of each material a product really used from stock movements and reported
 * output, and sets it against the recipe. The comparison only reads: for each recipe line it
 * balances the material's stock per month, divides the consumption among the products that use the
 * material, and relates this product's share to its output. Balances stay in the item's stock
 * unit, and the share is converted to the recipe line's unit before it is compared. Applying is a
 * separate request that takes the quantities from its body and doesn't repeat the analysis.
 */
import { since } from '../../../conditions'
import Decimal from 'decimal.js'
import type { RecipeConsumptionPlan, RecipeCorrection } from '../../../../src/core/model/products/recipes'
import type { Api, ApiRequest } from '../../../api'
import { lastDayOf, lastMonths, monthAfter } from '../../../clock'
import type { Row, AllFields } from '../../../database'
import { listOf, sum } from '../../../fields'
import { refuse } from '../../../refusal'
import { converted, roundStock, rounded } from '../base/measures'
import { withoutTeamDuplicates } from '../base/output'
import { ownProduct, type Product, toProductUnits } from '../base/products'
import { audit, byId, groupBy, ownRow, ownRows, positive } from '../base/shared'
import { findItem, type StockLine } from '../stock/stock'

/**
 * A movement of one of these types still counts as a delivery or shipment if its ref_id finds a
 * purchase or a sale.
 */
const INTERNAL_MOVES = ['production_consume', 'material_out', 'adjustment_in', 'adjustment_out']

/**
 * Whether a stock movement reflects production or stocktaking. All others are deliveries and shipments,
 * including cancelled purchases and sales.
 */
const isInternalMove = ({ db }: ApiRequest, { change_type, ref_id }: StockLine) =>
  INTERNAL_MOVES.includes(change_type) && !(ref_id && (db.get('purchase', ref_id) ?? db.get('sale', ref_id)))

/** Deviations of a recipe below this share need no correction. */
const TOLERANCE = 0.05

/**
 * Per month: a material's opening stock, deliveries, closing stock and the consumption that follows from
 * them.
 */
function monthlyBalances(request: ApiRequest, materialId: number, months: string[]) {
  // Must run from oldest to newest, because both the first movement per warehouse and the backward
  // walk below depend on this order. Nothing here sorts it.
  const moves = ownRows(request, 'inventory_log', { material_id: materialId })
  const held = sum(ownRows(request, 'inventory', { material_id: materialId }), ({ quantity }) => quantity)
  /** The first movement in a warehouse counts as delivery, since it records existing stock. */
  const first = new Set(
    [...groupBy(moves, ({ warehouse_id }) => warehouse_id).values()].map(([move]) => move),
  )
  /** Current stock minus all movements after that month. */
  const stockAfter = (month: string) => {
    // Dates are compared as year-month-day text, so movements on the last day still belong to the
    // month.
    const last = lastDayOf(month)
    const since = moves.filter(({ created_at }) => created_at.slice(0, 10) > last)
    // Quantities are signed. With 70 in stock now and later movements of +50 and -30, the stock at
    // the end of the month was 70 - 20 = 50.
    return roundStock(held - sum(since, ({ quantity }) => quantity))
  }
  // Months in which a consumption by production left nothing. The stock is the total of all
  // warehouses, so a single empty warehouse doesn't count.
  const emptied = new Set<string>()
  let left = held
  // Walks back from the current stock, so `left` is the stock right after each movement. If 0 is
  // held and the latest movement consumed 5, that month is marked, and `left` becomes 5 for the
  // movement before it. The check must therefore come before the subtraction.
  for (const { created_at, change_type, quantity } of [...moves].reverse()) {
    if (change_type === 'production_consume' && roundStock(left) <= 0) emptied.add(created_at.slice(0, 7))
    left -= quantity
  }
  return months.map((month) => {
    // The opening stock is the closing stock of the month before, so adjoining months leave no
    // gap.
    const startQty = stockAfter(monthAfter(month, -1))
    const endQty = stockAfter(month)
    const inbound = moves.filter(
      (move) => move.created_at.startsWith(month) && (first.has(move) || !isInternalMove(request, move)),
    )
    const inboundQty = roundStock(sum(inbound, ({ quantity }) => quantity))
    // An opening stock of 100, deliveries of 40 and a closing stock of 90 give a consumption of
    // 50. Stocktaking differences aren't deliveries, so a counted loss raises the consumption and
    // a counted surplus lowers it.
    return {
      month,
      startQty,
      inboundQty,
      endQty,
      consumed: roundStock(startQty + inboundQty - endQty),
      ranOut: emptied.has(month),
    }
  })
}

/** Returns a function that gives a product's output in a month, in its own unit. */
function outputSince(request: ApiRequest, month: string) {
  // Byproduct records are left out, so they add nothing to the output by which consumption is
  // divided.
  const records = withoutTeamDuplicates(
    ownRows(request, 'output', { work_date: since(`${month}-01`) }),
  ).filter(({ byproduct_of }) => !byproduct_of)
  const made = groupBy(records, (record) => `${record.product_id} ${record.work_date.slice(0, 7)}`)
  // A month without records gives zero, not undefined, so callers can calculate with the result
  // directly.
  return (of: Row<Product>, month: string) =>
    (made.get(`${of.id} ${month}`) ?? []).reduce(
      (total, { quantity }) => total.plus(toProductUnits(of, quantity)),
      new Decimal(0),
    )
}

/** Compares the quantities in a recipe with actual consumption, per material. */
function compareConsumption(request: ApiRequest): RecipeConsumptionPlan {
  const { product_id, metric = 'mean3', periods = '3' } = request.query
  const product = ownProduct(request, product_id)
  // Keeps the number of months between 1 and 12. "20" becomes 12, "-5" becomes 1, and "0" or text
  // that isn't a number becomes 3.
  const months = lastMonths(Math.min(12, Math.max(1, Math.trunc(Number(periods)) || 3)))
  // These months decide the result, while the response lists all requested months. With two
  // requested months, the mean covers just those two.
  const counted = metric === 'current' ? months.slice(-1) : months.slice(-3)

  const products = byId(ownRows(request, 'product'))
  // The first month must be the earliest, since output before it isn't loaded.
  const madeOf = outputSince(request, months[0]!)

  const materials = ownRows(request, 'bom_item', { product_id: product.id }).flatMap((line) => {
    const item = findItem(request, line.material_id)
    if (!item) return []
    // Includes the product being analysed, which is why its own entry can be looked up below
    // without a check.
    const users = ownRows(request, 'bom_item', { material_id: item.id }).flatMap((each) => {
      const user = products.get(each.product_id)
      // split_quantity holds the quantity from before the first correction. Dividing by it keeps
      // the shares stable; with corrected quantities, each correction would shift the measured
      // consumption of all products that share the material.
      return user
        ? [{ user, perUnit: converted(each.split_quantity ?? each.quantity, each.unit, item.unit) }]
        : []
    })
    const monthly = monthlyBalances(request, item.id, months).map((account) => {
      // Consumption of a shared material is divided by what each product's output should have needed.
      const due = users.map(({ user, perUnit }) => ({
        user,
        due: madeOf(user, account.month).times(perUnit),
      }))
      const all = due.reduce((total, each) => total.plus(each.due), new Decimal(0))
      const own = due.find(({ user }) => user.id === product.id)!.due
      // If this product should have needed 60 and another one 40, a consumption of 120 gives it 60
      // / 100 * 120 = 72. Without output of any user there is nothing to divide by, so the share
      // is zero.
      const share = all.gt(0) ? own.div(all).times(account.consumed) : new Decimal(0)
      return { account, output: madeOf(product, account.month), used: converted(share, item.unit, line.unit) }
    })
    const inScope = monthly.filter(({ account }) => counted.includes(account.month))
    const output = inScope.reduce((total, each) => total.plus(each.output), new Decimal(0))
    const used = inScope.reduce((total, each) => total.plus(each.used), new Decimal(0))
    // Total use divided by total output, so months with more output weigh more than in a mean of
    // monthly figures. Without output there is no figure, and the fields that depend on it become
    // null.
    const actual = output.gt(0) ? used.div(output) : undefined
    const ratio = actual?.div(line.quantity)
    // A ratio of exactly 1.05 or 0.95 is still within the tolerance.
    const isOff = Boolean(ratio?.minus(1).abs().gt(TOLERANCE))
    /** If the material ran out, the recorded consumption is too low. */
    const ranOut = inScope.some(({ account }) => account.ranOut)
    const inUnit = (quantity: number) => rounded(converted(quantity, item.unit, line.unit), 3)
    // A suggestion below the recipe is withheld if the material ran out, but one above it stands,
    // since the real consumption can only be higher. It is cut to three significant digits, so
    // 0.12345 becomes 0.123. Without a ratio the direction is also 'down', so it has meaning only
    // together with needsCorrection.
    return {
      itemId: line.id,
      materialId: item.id,
      materialName: item.name,
      unit: line.unit,
      recipeQuantity: line.quantity,
      actualPerUnit: actual ? rounded(actual, 5) : null,
      suggestedQuantity:
        actual?.gt(0) && !(ranOut && ratio?.lt(1)) ? actual.toSignificantDigits(3).toNumber() : null,
      ratio: ratio ? rounded(ratio) : null,
      needsCorrection: isOff,
      direction: ratio?.gt(1) ? ('up' as const) : ('down' as const),
      shared: users.length > 1,
      monthly: monthly.map(({ account, output: actualOutput }) => ({
        month: account.month,
        startQty: inUnit(account.startQty),
        inboundQty: inUnit(account.inboundQty),
        endQty: inUnit(account.endQty),
        consumed: inUnit(account.consumed),
        actualOutput: rounded(actualOutput),
      })),
    }
  })
  return { periods: months, materials }
}

const requestedCorrection = ({ body }: ApiRequest): AllFields<Omit<RecipeCorrection, 'idempotency_key'>> => ({
  product_id: Number(body.product_id),
  items: listOf(body.items).map((item): AllFields<RecipeCorrection['items'][number]> => ({
    item_id: Number(item.item_id),
    material_id: Number(item.material_id),
    quantity: positive(item.quantity, '请填写有效用量'),
  })),
})

/** Stores the selected quantities in the recipe. Lines that already have them aren't counted as changed. */
function applyCorrections(request: ApiRequest) {
  const { product_id, items } = requestedCorrection(request)
  const product = ownProduct(request, product_id)
  // Checks all lines before the first change, so one refused line leaves the whole recipe as it
  // was.
  const lines = items.map(({ item_id, material_id, quantity }) => {
    const line = ownRow(request, 'bom_item', item_id, '配方里没有这一行用料')
    // The material is compared too, so a quantity isn't written to a line that has been given
    // another material since the analysis.
    const fits = line.product_id === product.id && line.material_id === material_id
    if (!fits) refuse('这行用料不属于所选产品，请重新分析')
    return { line, quantity }
  })
  // The first correction copies the old quantity to split_quantity, and later ones keep it. Going
  // from 2 to 2.4 and then to 2.5 leaves 2 there, which compareConsumption uses to divide shared
  // materials.
  const updated = lines
    .filter(({ line, quantity }) => line.quantity !== quantity)
    .map(({ line, quantity }) =>
      request.db.change('bom_item', line.id, {
        quantity,
        split_quantity: line.split_quantity ?? line.quantity,
      }),
    )
  if (updated.length) audit(request, '配方', `按实际用量修正「${product.name}」的配方 ${updated.length} 项`)
  return { updated }
}

/** Endpoints that compare recipes with actual consumption, and correct the recipes. */
export function addConsumptionRoutes(api: Api) {
  api.get('/factory/recipe-consumption/plan', compareConsumption)
  api.post('/factory/recipe-consumption/apply', applyCorrections)
}
