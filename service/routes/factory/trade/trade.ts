/*
 * Records purchases and sales, and keeps stock, vouchers and debts in step with them. A new trade
 * is parsed, stored and booked first; if it concerns a stocked item, the goods are then moved
 * under the trade's id and the item and warehouse are written back to it. Returns and reversals
 * read the movements logged under that id, so they undo what really moved instead of converting
 * units again. The same routines serve both directions, with `SIDES` supplying the field and table
 * names that differ. Customers and suppliers are handled here too, because a corrected name must
 * reach their trades and payments.
 */
import { formatYuanText } from '../../../../src/core/format/money'
import type {
  PurchaseOrder,
  SalePrintSheet,
  SaleReturned,
  SalesOrder,
} from '../../../../src/core/model/trade/trade'
import type { Api, ApiRequest } from '../../../api'
import { now, today } from '../../../clock'
import { definedOnly, containsText, since } from '../../../conditions'
import type { Row, AllFields } from '../../../database'
import { fenOf, number, pick, requestedPastDay, sum, text, roundQuantity } from '../../../fields'
import { checkSnapshot, refuse } from '../../../refusal'
import { resource } from '../../../resource'
import { audit, auditChanges, ownRow, ownPage, ownRows, positive, timesPrice, yuanOf } from '../base/shared'
import { roundStock, needStockUnit } from '../base/measures'
import { bookDocument, unbookDocument } from '../base/posting'
import { averageCost, itemOf, type Material, movedBy, moveStock, warehouseFor } from '../stock/stock'
import { addAccountPeriodRoutes } from './accountPeriods'
import { findCompanies } from './companies'
import { addDebtRoutes, updateSettledAt, openDebts, unpaidFen } from './debts'
import { exportSales } from './salesExport'
import { addSupplierInviteRoutes } from './supplierInvites'
import { dueDate, ownTrade, requestedPartner, type Side, SIDES, requestedTerms, valueOf } from './sides'
import { settlementLabel, showTrade, type Trade } from '../base/trades'

/** Parses the fields that purchases and sales have in common. */
function requestedDeal(request: ApiRequest, side: Side, item?: Row<Material>) {
  // `item` only supplies a default unit here. The callers move the stock themselves, after the
  // trade is stored.
  const { body, factoryId } = request
  const { party, date } = SIDES[side]
  const terms = requestedTerms(request)
  const quantity = positive(body.quantity, '请填写有效数量')
  const unit_price = number(body.unit_price)
  // Written as a negated range so that NaN is refused too, since comparisons with NaN are false. A
  // price of 0 is accepted, 1e8 is not.
  if (!(unit_price >= 0 && unit_price < 1e8)) refuse('请填写有效单价')
  const total = timesPrice(quantity, unit_price)
  if (total >= 1e8) refuse('金额过大，请核对数量和单价')
  const partner = body[`${party}_id`] ? ownRow(request, party, body[`${party}_id`]) : undefined
  // A delayed request is dated by when it was entered.
  const day = requestedPastDay(body[date], request.enteredAt.slice(0, 10))
  // `material_id` and `warehouse_id` start as null and are filled in once the goods have moved, so
  // a trade without a stock item keeps null in both. A cash trade is due on its own day.
  const deal = {
    factory_id: factoryId,
    product_name: text(body.product_name) || refuse('请填写品名'),
    material_id: null,
    warehouse_id: null,
    quantity,
    unit: text(body.unit) || item?.unit || '个',
    unit_price,
    total,
    ...terms,
    due_date: terms.payment_mode === 'cash' ? day : dueDate(terms, day),
    status: 'active',
    returned_quantity: 0,
    refunded: 0,
    remark: text(body.remark),
    idempotency_key: request.writeKey,
  }
  // With a partner id, the stored name wins over the typed one. Without it, the typed name is kept
  // and the id is null, so later name corrections don't reach this trade.
  return { deal, day, name: partner?.name ?? text(body[party]), partnerId: partner?.id ?? null }
}

function purchase(request: ApiRequest): AllFields<PurchaseOrder> {
  const material = request.body.material_id
    ? ownRow(request, 'material', request.body.material_id, '物料不存在')
    : undefined
  const { deal, day, name, partnerId } = requestedDeal(request, 'purchase', material)
  const bought = { supplier: name, supplier_id: partnerId, purchase_date: day }
  // The row must exist before the stock moves, because its id becomes the `ref_id` by which a
  // reversal finds the movement.
  const row = request.db.insert('purchase', { ...deal, ...bought })
  bookDocument(request, 'purchase', row)
  if (!material) return showTrade(row)
  const { id } = warehouseFor(request, '原材料')
  // Stock is kept in the material's own unit, so the cost is per that unit and not the entered
  // price. For example, 2 bags of 50 kg for 300 in total come in as 100 kg at a cost of 3.
  const quantity = needStockUnit(material, row.quantity, row.unit)
  moveStock(request, {
    warehouse_id: id,
    material_id: material.id,
    quantity,
    unit_cost: row.total / quantity,
    change_type: 'purchase_in',
    ref_id: row.id,
  })
  return showTrade(request.db.change('purchase', row.id, { material_id: material.id, warehouse_id: id }))
}

/** Recalculates the average cost of the stock as if the reversed purchase had never happened. */
function recalculateCost(request: ApiRequest, { id, material_id, warehouse_id, created_at }: Row<Trade>) {
  const where = { material_id: Number(material_id), warehouse_id: Number(warehouse_id) }
  const [place] = ownRows(request, 'inventory', where)
  const lines = ownRows(request, 'inventory_log', { ...where, created_at: since(created_at) })
  const [bought, ...later] = lines.slice(lines.findIndex(({ ref_id }) => ref_id === id))
  if (!place || !bought) return
  // Starts from the state just before the purchase: if it brought 10 and left 30, the replay
  // begins with 20 at the cost of that time.
  let quantity = roundStock(bought.quantity_after - bought.quantity)
  let unit_cost = bought.cost_before
  // Skips lines with this trade's own id, so that neither the purchase nor its reversal counts.
  // Only incoming goods change the average; outgoing ones just reduce the quantity that the next
  // average is weighted with.
  for (const line of later.filter(({ ref_id }) => ref_id !== id)) {
    if (line.quantity > 0) unit_cost = averageCost({ quantity, unit_cost }, line.quantity, line.unit_cost)
    // Without the purchase, later withdrawals may exceed what was there: 20 in stock minus 25
    // taken gives 0, not -5, so the next average isn't weighted with a negative quantity.
    quantity = Math.max(0, roundStock(quantity + line.quantity))
  }
  request.db.change('inventory', place.id, { unit_cost })
}

/** Finds an item by name. If several have the same name, prefers one that is in stock. */
function itemNamed(request: ApiRequest, name: string, warehouse_id?: number) {
  // Without a warehouse the condition is dropped, and stock in any warehouse counts.
  const isHeld = ({ id }: { id: number }) =>
    ownRows(request, 'inventory', { material_id: id, ...definedOnly({ warehouse_id }) }).some(
      ({ quantity }) => quantity > 0,
    )
  // Active items come first. The sort is stable, so products stay ahead of materials within each
  // group. Stock still outweighs status: an inactive item in stock is chosen over an active one
  // without any.
  const candidates = [
    ...ownRows(request, 'product', { name }),
    ...ownRows(request, 'material', { name }),
  ].sort((one, other) => Number(other.status === 'active') - Number(one.status === 'active'))
  return candidates.find(isHeld) ?? candidates[0]
}

/**
 * Creates a sale and takes the goods from stock. Goods that are neither a product nor a material have no
 * stock, so only the sale is recorded.
 */
function sell(request: ApiRequest): AllFields<SalesOrder> {
  const name = text(request.body.product_name)
  // A missing, zero or non-numeric warehouse becomes undefined, which means that any warehouse
  // will do.
  const requestedWarehouse = Number(request.body.warehouse_id) || undefined
  // Clients that know the exact item send its id.
  const item = request.body.material_id
    ? itemOf(request, request.body.material_id)
    : itemNamed(request, name, requestedWarehouse)
  const { deal, day, name: customer, partnerId } = requestedDeal(request, 'sale', item)
  const row = request.db.insert('sale', { ...deal, customer, customer_id: partnerId, sale_date: day })
  bookDocument(request, 'sale', row)
  if (!item) return showTrade(row)
  // Takes the goods from the place that holds the most. The sale isn't split: if 8 and 5 are held,
  // a sale of 10 is still taken from the place with 8.
  const held = ownRows(request, 'inventory', { material_id: item.id })
    .filter(({ warehouse_id }) => !requestedWarehouse || warehouse_id === requestedWarehouse)
    .sort((a, b) => b.quantity - a.quantity)[0]
  // A requested warehouse is used even if it has no stock row for the item; the refusal here only
  // covers an item held nowhere.
  const warehouse_id = requestedWarehouse ?? held?.warehouse_id ?? refuse(`${name}库存不足`)
  moveStock(request, {
    warehouse_id,
    material_id: item.id,
    quantity: -needStockUnit(item, row.quantity, row.unit),
    change_type: 'sales_out',
    ref_id: row.id,
  })
  return showTrade(request.db.change('sale', row.id, { material_id: item.id, warehouse_id }))
}

/**
 * The quantity that a trade has moved, minus returns. It is reversed unchanged, even if the weight per piece
 * differs now.
 */
const movedQuantity = (request: ApiRequest, { id }: { id: number }) =>
  roundStock(sum(movedBy(request, id), ({ quantity }) => quantity))

type Shown = AllFields<PurchaseOrder> | AllFields<SalesOrder>

/** Reverses a purchase or a sale with its goods and vouchers. */
function reverse(request: ApiRequest, side: Side): Shown {
  const row = ownTrade(request, side, request.id)
  // A repeated request gets the reversed trade back and moves nothing twice. This comes before the
  // snapshot check, because the first reversal has already changed the row.
  if (row.status !== 'active') return showTrade(row)
  checkSnapshot(showTrade(row), request.body.expected_snapshot)
  if (ownRows(request, SIDES[side].paid, { trade_id: row.id }).length) {
    const hint = ownRows(request, 'ledger_account').length ? '；记错的收付款可在「会计凭证」冲正' : ''
    refuse(`单据已有收付款，不能冲销${hint}`)
  }
  // Negative for a sale and positive for a purchase, so `-moved` suits both. A sale of 10 with 4
  // returned has moved -6, and 6 go back. Zero means there is nothing left to move.
  const moved = movedQuantity(request, row)
  if (moved)
    moveStock(request, {
      warehouse_id: Number(row.warehouse_id),
      material_id: Number(row.material_id),
      quantity: -moved,
      change_type: side === 'sale' ? 'adjustment_in' : 'adjustment_out',
      remark: '单据冲销',
      ref_id: row.id,
    })
  // Each return has its own voucher, which has to be undone along with that of the sale. A
  // purchase searches for trade 0 and so leaves the returns alone.
  for (const { id } of ownRows(request, 'sale_return', { trade_id: side === 'sale' ? row.id : 0 })) {
    request.db.change('sale_return', id, { status: 'reversed' })
    unbookDocument(request, id)
  }
  unbookDocument(request, row.id)
  audit(request, side === 'sale' ? '销售' : '采购', `冲销${row.product_name} ${row.quantity}${row.unit}`)
  const reversed = request.db.change(side, row.id, { status: 'reversed', settled_at: now() })
  // Runs after the goods have moved, so that the recalculated cost is the one that remains. Sales
  // don't need it, because only incoming purchases are replayed out of the average.
  if (side === 'purchase' && moved) recalculateCost(request, row)
  return showTrade(reversed)
}

function addDealRoutes(api: Api, side: Side, path: string, create: (request: ApiRequest) => unknown) {
  const { party, date } = SIDES[side]
  api.get(path, (request) => {
    // Reversed trades are hidden unless the client asks for them or for `all`. The partner filter
    // is named after the side's party.
    const { status = 'active', [party]: partner, id } = request.query
    const where = {
      id: Number(id) || undefined,
      status: status === 'all' ? undefined : status,
      ...(partner &&
        (side === 'sale' ? { customer: containsText(partner) } : { supplier: containsText(partner) })),
    }
    const { list, total } = ownPage(request, side, definedOnly(where), {
      newest: date,
      defaultSize: 20,
      searched: ['product_name'],
    })
    return { list: list.map(showTrade) satisfies Shown[], total }
  })
  api.post(path, create)
  api.delete(`${path}/:id`, (request) => reverse(request, side))
}

/** Updates a corrected name in all documents; otherwise one partner would look like two. */
function updatePartnerName(request: ApiRequest, side: Side, { id, name }: Row<{ name: string }>) {
  const { party, paid } = SIDES[side]
  const key = `${party}_id` as 'customer_id' | 'supplier_id'
  // Trades that already have the name are left out, so saving a partner without renaming it
  // changes no documents.
  const trades = ownRows(request, side, { [key]: id } as { customer_id: number }).filter(
    (row) => row[party] !== name,
  )
  for (const trade of trades) {
    request.db.change(side, trade.id, side === 'sale' ? { customer: name } : { supplier: name })
    for (const payment of ownRows(request, paid, { trade_id: trade.id }))
      request.db.change(paid, payment.id, { party: name })
  }
}

/**
 * The message after a return. The refund reduces the customer's debt first, and only the rest is paid out.
 */
const returnMessage = (settled: number, paidBack: number) =>
  `已退货，${formatYuanText(settled)}抵欠款，${paidBack ? `实退${formatYuanText(paidBack)}` : '不用退钱'}`

function takeReturn(request: ApiRequest): SaleReturned {
  const row = ownRow(request, 'sale', request.id)
  const quantity = positive(request.body.return_qty, '请填写退货数量')
  if (row.status !== 'active') refuse('单据已冲销')
  checkSnapshot(showTrade(row), request.body.expected_snapshot)
  // `returned_quantity` is the running total of all returns, so several partial returns together
  // can't exceed the quantity sold.
  const returned_quantity = roundQuantity(row.returned_quantity + quantity)
  if (returned_quantity > row.quantity) refuse('退货数量超过销售数量')
  const moved = movedQuantity(request, row)
  // Returns the same share of the goods still out as of the quantity still sold. If 10 cartons
  // moved 120 pieces, returning 4 brings back 120 × 4 / 10 = 48; returning 3 of the other 6 then
  // brings back 72 × 3 / 6 = 36. The divisor can't be 0, because a return beyond the rest was
  // refused above.
  if (moved)
    moveStock(request, {
      warehouse_id: warehouseFor(request, '成品').id,
      material_id: Number(row.material_id),
      quantity: (-moved * quantity) / (row.quantity - row.returned_quantity),
      change_type: 'adjustment_in',
      remark: `销售退货 ${text(request.body.reason)}`.trim(),
      ref_id: row.id,
    })
  // The refund is the difference between two running totals, so rounding doesn't add up over
  // several returns. If one piece is worth 3.33 and two are worth 6.67, the second return refunds
  // 3.34.
  const refund = fenOf(valueOf(row, returned_quantity)) - fenOf(valueOf(row, row.returned_quantity))
  const refund_amount = yuanOf(refund)
  // Must be worked out before the return is stored, while the debt is still the former one. With a
  // refund of 80 and 50 unpaid, 30 is paid back and 50 is set off.
  const paid_back = yuanOf(Math.max(0, refund - unpaidFen(request, 'sale', row)))
  const saleReturn = request.db.insert('sale_return', {
    factory_id: request.factoryId,
    trade_id: row.id,
    product_name: row.product_name,
    quantity,
    refund_amount,
    paid_back,
    return_date: today(),
    reason: text(request.body.reason),
    status: 'active',
  })
  bookDocument(request, 'sale_return', saleReturn)
  // `refunded` is the value of all returns so far, not just of this one. The row has to be changed
  // before `updateSettledAt`, which gets only the id.
  request.db.change('sale', row.id, { returned_quantity, refunded: valueOf(row, returned_quantity) })
  updateSettledAt(request, 'sale', row.id)
  // If the customer owed nothing, this is 0 and the response has no message.
  const settled = yuanOf(refund - fenOf(paid_back))
  return { refund_amount, ...(settled > 0 && { message: returnMessage(settled, paid_back) }) }
}

/** The data for printing a sale. */
function printSale(request: ApiRequest): AllFields<SalePrintSheet> {
  // `row` keeps the remaining fields, including the payment terms that `settlementLabel` may need.
  // A sale has a single product, so the sheet has one line with the same total as the whole.
  const { id, sale_date, customer, total, remark, ...row } = showTrade(ownRow(request, 'sale', request.id))
  const { product_name, quantity, unit, unit_price } = row
  return {
    document: '销售单',
    factory_name: request.db.get('factory', request.factoryId)?.name ?? null,
    sale_id: id,
    sale_date,
    customer,
    settlement_label: settlementLabel(row),
    total_amount: total,
    remark,
    items: [{ product_name, quantity, unit, unit_price, total }],
    printed_at: now(),
  }
}

const DEFAULT_TERMS = ['default_payment_mode', 'default_payment_days', 'default_month_end_settlement']

/** Endpoints for sales and purchases, the debts from them, and customers and suppliers. */
export function addTradeRoutes(api: Api) {
  addDealRoutes(api, 'purchase', '/factory/purchases', purchase)
  addDealRoutes(api, 'sale', '/factory/sales', sell)
  api.post('/factory/sales/:id/return', takeReturn)
  api.get('/factory/sales/:id/print', printSale)
  api.get('/factory/sales-export', exportSales)
  api.get('/verification/company-lookup', findCompanies)
  addDebtRoutes(api, 'sale', '/factory/sales-receivables', 'receive')
  addDebtRoutes(api, 'purchase', '/factory/purchase-payables', 'pay')
  addAccountPeriodRoutes(api)
  addSupplierInviteRoutes(api)

  const addPartnerRoutes = (kind: 'customer' | 'supplier', side: Side) => {
    const label = kind === 'customer' ? '客户' : '供应商'
    resource(api, `/factory/${kind}s`, kind, {
      check(fields, request, before) {
        // Clients of earlier versions don't mark new payment terms as a change if there were none.
        const terms = before && !before.default_payment_mode && pick(request.sentBody, ...DEFAULT_TERMS)
        // The terms as sent are spread last, so they override the parsed fields.
        const partner = requestedPartner(kind, { ...fields, ...terms }, before)
        const { name } = partner
        // Checked only for a new or changed name, so a partner whose name already occurs twice can
        // still be edited.
        if (name !== before?.name && ownRows(request, kind, { name }).length)
          refuse(`${label}「${name}」已存在`)
        return partner
      },
      searched: ['name', 'contact', 'contact_person', 'phone'],
      after(done, partner, request) {
        auditChanges(label)(done, partner, request)
        updatePartnerName(request, side, partner)
      },
      beforeDelete: (row, request) => {
        if (openDebts(request, side).some(({ party_id }) => party_id === row.id))
          refuse('还有账款未结清，不能删除')
      },
    })
  }
  addPartnerRoutes('customer', 'sale')
  addPartnerRoutes('supplier', 'purchase')
}
