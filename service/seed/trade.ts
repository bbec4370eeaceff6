/*
 * Turns the recorded output into a trading history: materials are bought and used up, finished
 * products are stocked, built into other products and sold. Both halves walk through the
 * chronicle's days with a running `inStock`, log each change with the balance after it, and write
 * the last balance to `inventory`. Purchases and sales get payment terms, and `settle` adds
 * payments for part of those already due. Separately, `seedNotedDebts` adds debts that belong to
 * no trade.
 */
import { addDays, today } from '../clock'
import type { Row } from '../database'
import { sum } from '../fields'
import type { OutputRecord } from '../routes/factory/base/output'
import { groupBy, timesPrice } from '../routes/factory/base/shared'
import type { PaymentTerms } from '../routes/factory/base/trades'
import type { DebtDirection } from '../../src/core/model/trade/accountPeriod'
import { dueDate } from '../routes/factory/trade/sides'
import type { Chronicle } from './chronicle'
import type { SeededMaterial, SeededProduct, Warehouses } from './goods'

const CUSTOMERS = ['佳和门业', '东升家具厂', '美居五金批发', '永昌木门', '锦绣衣柜定制']
/** Actual use of some materials, relative to the recipes. */
const USED_BEYOND_RECIPE: Record<string, number> = { 不锈钢板: 1.08, 铆钉: 1.15, 塑料胶塞: 0.9 }
const SUPPLIERS = ['鑫源钢材', '粤海不锈钢', '顺达包装', '恒力紧固件']

/**
 * Adds purchases of the materials that output uses, and sales of the finished products. The rest is today's
 * stock.
 */
export function seedTrade(
  { add, between, days, first, at, isPast, byNow }: Chronicle,
  output: OutputRecord[],
  materials: SeededMaterial[],
  products: SeededProduct[],
  goods: Warehouses['goods'],
) {
  /** Output from the first day up to, but not including, the second. */
  const madeBetween = (from: string, until: string) =>
    output.filter(({ work_date: day }) => day >= from && day < until)
  // The two kinds differ in the name of the contact field and in their status values. Contacts are
  // picked by index from five names, so a longer list of parties would leave some without one.
  // Parties at odd places get 30 days of credit by default.
  const party = (kind: 'customer' | 'supplier') => (name: string, index: number) =>
    add(kind, {
      name,
      [kind === 'customer' ? 'contact' : 'contact_person']: [
        '陈先生',
        '林小姐',
        '何经理',
        '谢先生',
        '潘小姐',
      ][index],
      phone: `1370000${String(2000 + index)}`,
      address: '佛山市',
      remark: '',
      status: kind === 'customer' ? 1 : 'active',
      // Some have fixed payment terms.
      default_payment_mode: index % 2 ? 'credit' : undefined,
      default_payment_days: index % 2 ? 30 : undefined,
      default_month_end_settlement: index % 2 ? 0 : undefined,
    })
  const customers = CUSTOMERS.map(party('customer'))
  const suppliers = SUPPLIERS.map(party('supplier'))
  const cash: PaymentTerms = { payment_mode: 'cash', payment_days: 0, month_end_settlement: 0 }
  const credit: PaymentTerms = { payment_mode: 'credit', payment_days: 30, month_end_settlement: 0 }
  // Cash is due on the day of the trade itself. `settle` relies on `payment_mode` to tell it from
  // credit.
  const terms = (day: string, onCredit: boolean) =>
    onCredit ? { ...credit, due_date: dueDate(credit, day) } : { ...cash, due_date: day }
  // `quantity` is signed, negative for goods that leave. `after` must already include this change,
  // which is why callers update `inStock` within the argument itself. `more` comes last and can
  // replace defaults such as `ref_id`.
  const addStockMove = (
    item: SeededMaterial | SeededProduct,
    cost: number,
    warehouse: Warehouses['goods'],
    quantity: number,
    after: number,
    change_type: string,
    when: string,
    more: object = {},
  ) =>
    add('inventory_log', {
      warehouse_id: warehouse.id,
      warehouse_name: warehouse.name,
      material_id: item.id,
      item_id: item.id,
      item_name: item.name,
      item_unit: item.unit,
      change_type,
      quantity,
      quantity_change: quantity,
      quantity_after: after,
      unit_cost: cost,
      cost_before: cost,
      remark: '',
      ref_id: null,
      operator_name: '马国华',
      created_at: when,
      ...more,
    })

  /** Pays most of what is due. The rest is overdue. */
  const settle = (
    kind: 'receipt' | 'payment',
    trade: Row<{ payment_mode: string; due_date: string; total: number }>,
    party: string,
  ) => {
    const { id, payment_mode, due_date: day, total } = trade
    // Cash trades need no separate payment, and a trade due today or later stays open. Of the
    // others, a draw of 1 out of 1 to 4 leaves the trade unpaid. The number is drawn only if the
    // first two conditions are false, so reordering them would change how many numbers are used.
    if (payment_mode === 'cash' || day >= today() || between(1, 4) === 1) return
    const paid = {
      trade_id: id,
      party,
      amount: total,
      remark: '',
      idempotency_key: '',
      created_at: at(day, 660),
    }
    const method = '银行转账'
    if (kind === 'receipt') add(kind, { ...paid, receipt_date: day, receipt_method: method })
    else add(kind, { ...paid, payment_date: day, payment_method: method })
  }

  // Grouped once, because `usedOn` looks up the same days repeatedly for each material.
  const madeOn = groupBy(output, ({ work_date }) => work_date)
  for (const [index, material] of materials.entries()) {
    const { id, name, warehouse, stock, price } = material
    // Maps each product to the amount of this material in one piece, 0 if it uses none. All output
    // must belong to a listed product, otherwise the sum in `usedOn` becomes NaN.
    const recipes = new Map(products.map((product) => [product.id, product.recipe.get(id) ?? 0]))
    const usedOn = (day: string) =>
      Math.round(
        sum(madeOn.get(day) ?? [], (made) => made.quantity * recipes.get(made.product_id)!) *
          (USED_BEYOND_RECIPE[name] ?? 1),
      )
    /** Each material is bought about every two weeks, in the quantity needed until the next purchase. */
    const isPurchaseDay = (place: number) => place === 0 || place % 13 === index % 13
    // Opening stock. Purchases below exactly cover later use, so the balance returns to this
    // number at the end.
    let inStock = stock
    addStockMove(material, price, warehouse, stock, inStock, 'initial_in', first)
    for (const [place, day] of days.entries()) {
      // The next purchase day, or -1 if there is none. The material at index 3 is bought at places
      // 0, 3, 16, 29 and so on.
      const next = days.findIndex((_, other) => other > place && isPurchaseDay(other))
      // Adds up use from this day up to, but not including, the next purchase day, or to the end.
      // These spans cover each day once. As `usedOn` rounds per day both here and below, purchases
      // and use cancel out without a remainder.
      const needed = isPurchaseDay(place) ? sum(days.slice(place, next < 0 ? days.length : next), usedOn) : 0
      if (needed) {
        const supplier = suppliers[index % suppliers.length]!
        const when = at(day, byNow(day, 600))
        const purchase = add('purchase', {
          product_name: `${name} ${material.spec}`,
          material_id: id,
          warehouse_id: warehouse.id,
          quantity: needed,
          returned_quantity: 0,
          unit: material.unit,
          unit_price: price,
          total: timesPrice(needed, price),
          supplier: supplier.name,
          supplier_id: supplier.id,
          purchase_date: day,
          ...terms(day, index % 2 === 0),
          status: 'active',
          remark: '',
          idempotency_key: '',
          created_at: when,
        })
        settle('payment', purchase, supplier.name)
        // Logged before the day's use is subtracted, so the balance doesn't fall below the opening
        // stock.
        addStockMove(material, price, warehouse, needed, (inStock += needed), 'purchase_in', when, {
          ref_id: purchase.id,
          batch_no: `RK${day.replaceAll('-', '')}-${index + 1}`,
          production_date: day,
          // Plastic plugs have an expiry date.
          ...(name.includes('胶') && { expiry_date: addDays(day, 30) }),
        })
      }
      const used = usedOn(day)
      if (used)
        addStockMove(
          material,
          price,
          warehouse,
          -used,
          (inStock -= used),
          'production_consume',
          at(day, byNow(day, 1110)),
        )
    }
    add('inventory', { warehouse_id: warehouse.id, material_id: id, quantity: inStock, unit_cost: price })
  }

  for (const [index, product] of products.entries()) {
    // Cost of the materials in one piece by recipe, without the extra use in `USED_BEYOND_RECIPE`.
    // Each material in a recipe must be in `materials`.
    const materialCost = sum(
      product.recipe,
      ([id, each]) => each * materials.find((part) => part.id === id)!.price,
    )
    // Adds the product's `unit_price`, not its selling `price`, and rounds to two decimals: 3.456
    // becomes 3.46.
    const unit_cost = Math.round((materialCost + product.unit_price) * 100) / 100
    let inStock = 0
    let since = days[0]!
    for (const [place, day] of days.entries()) {
      // Each product is handled every ninth day, shifted by its index so that the products don't
      // all sell on the same day. Skipped days leave `since` alone, so their output is counted the
      // next time.
      if (place % 9 !== index % 9 || !isPast(day, 1050)) continue
      const finished = sum(madeBetween(since, day), (made) =>
        made.product_id === product.id && made.quality === 'good' ? made.quantity : 0,
      )
      // Output of the product that this one is a part of, if there is one.
      const usingOutput = madeBetween(since, day).filter(({ product_id }) => product.partOf === product_id)
      // Moved only after both sums have read the old value. The spans then meet without overlap,
      // and no output is counted twice.
      since = day
      if (finished)
        addStockMove(product, unit_cost, goods, finished, (inStock += finished), 'product_in', at(day, 540))
      // Takes one part per piece made, but no more than is in stock: with 300 parts and 340
      // pieces, 300 are used and none remain.
      const parts = Math.min(
        inStock,
        sum(usingOutput, (made) => made.quantity),
      )
      if (parts)
        addStockMove(
          product,
          unit_cost,
          goods,
          -parts,
          (inStock -= parts),
          'production_consume',
          at(day, 1030),
        )
      // Sells in tens and keeps about a sixth back: 500 in stock gives 41 × 10 = 410 sold and 90
      // left. Below 12 the result is 0 and there is no sale.
      const quantity = Math.floor(inStock / 12) * 10
      if (!quantity) continue
      // `place` grows by 9 per round, which moves through all five customers in turn. As 9 is odd,
      // credit and cash also alternate.
      const customer = customers[(index + place) % customers.length]!
      const sale = add('sale', {
        product_name: product.name,
        material_id: product.id,
        warehouse_id: goods.id,
        quantity,
        returned_quantity: 0,
        unit: product.unit,
        unit_price: product.price,
        total: timesPrice(quantity, product.price),
        customer: customer.name,
        customer_id: customer.id,
        sale_date: day,
        ...terms(day, place % 2 === 0),
        status: 'active',
        remark: '',
        idempotency_key: '',
        created_at: at(day, 1050),
      })
      settle('receipt', sale, customer.name)
      addStockMove(product, unit_cost, goods, -quantity, (inStock -= quantity), 'sales_out', at(day, 1050), {
        ref_id: sale.id,
      })
    }
    add('inventory', { warehouse_id: goods.id, material_id: product.id, quantity: inStock, unit_cost })
  }
}

/** Receivables and payables without a sale or purchase. */
export function seedNotedDebts({ factoryId, add }: Chronicle) {
  // `days` counts from today, so a negative number makes the debt overdue.
  const addDebt = (
    type: DebtDirection,
    counterparty: string,
    description: string,
    total: number,
    days: number,
  ) =>
    add('noted_debt', {
      factory_id: factoryId,
      type,
      counterparty,
      description,
      total,
      due_date: addDays(today(), days),
      remark: '口头约定',
    })
  addDebt('receivable', '隔壁汽修厂', '仓库转租租金', 1800, -6)
  addDebt('receivable', '佳和门业', '模具加工费', 2600, 12)
  addDebt('payable', '宏达机修', '冲床维修费', 950, -3)
  addDebt('payable', '乐从物业', '厂房租金', 12000, 9)
}
