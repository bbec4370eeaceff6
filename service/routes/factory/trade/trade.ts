import type { Api, Ask } from '../../../api'
import { addDays, daysOfMonth, now, today } from '../../../clock'
import type { Fields, Row } from '../../../database'
import { dayAsked, fenOf, flag, number, sum, text, tidy } from '../../../fields'
import { checkSnapshot, refuse } from '../../../refusal'
import { paged, resource } from '../../../resource'
import { audit, audited, groupBy, own, ownRows, positive, timesPrice, yuanOf } from '../base/shared'
import { type Material, moveStock, type Stock, type Warehouse } from '../stock/stock'

interface Terms {
  payment_mode: string
  payment_days: number
  month_end_settlement: number
}
interface Trade extends Fields, Terms {
  product_name: string
  material_id: number | null
  quantity: number
  returned_quantity: number
  unit: string
  unit_price: number
  total: number
  status: string
  due_date: string
}

/** What purchases and sales have in common, told by their differences. */
const SIDES = {
  sale: { party: 'customer', date: 'sale_date', paid: 'receipt', right: 'sales', owed: 'received_amount' },
  purchase: {
    party: 'supplier',
    date: 'purchase_date',
    paid: 'payment',
    right: 'purchase',
    owed: 'paid_amount',
  },
} as const
type Side = keyof typeof SIDES

function termsAsked(body: Fields): Terms {
  const credit = text(body.payment_mode) === 'credit'
  const monthEnd = credit && flag(body.month_end_settlement)
  const days = credit && !monthEnd ? Math.trunc(number(body.payment_days)) : 0
  if (credit && !monthEnd && !(days >= 1 && days <= 3650)) refuse('请填写有效账期天数')
  return {
    payment_mode: credit ? 'credit' : 'cash',
    payment_days: days,
    month_end_settlement: Number(monthEnd),
  }
}
export const dueDate = (terms: Terms, day: string) =>
  terms.month_end_settlement ? daysOfMonth(day.slice(0, 7)).at(-1)! : addDays(day, terms.payment_days)
const settlementLabel = (terms: Terms) =>
  terms.payment_mode === 'cash'
    ? '现款'
    : terms.month_end_settlement
      ? '月底结'
      : `账期${terms.payment_days}天`

const showTrade = (trade: Row<Trade>) => ({ ...trade, settlement_label: settlementLabel(trade) })

function newTrade(ask: Ask, side: Side) {
  const { body, factoryId, db } = ask
  const { party, date } = SIDES[side]
  const terms = termsAsked(body)
  const quantity = positive(body.quantity, '请填写有效数量')
  const unit_price = number(body.unit_price)
  if (!(unit_price >= 0 && unit_price < 1e8)) refuse('请填写有效单价')
  const total = timesPrice(quantity, unit_price)
  if (total >= 1e8) refuse('金额过大，请核对数量和单价')
  const partner = body[`${party}_id`] ? own<{ name: string }>(ask, party, body[`${party}_id`]) : undefined
  const day = dayAsked(body[date])
  const fields = {
    factory_id: factoryId,
    product_name: text(body.product_name) || refuse('请填写品名'),
    quantity,
    unit: text(body.unit) || '个',
    unit_price,
    total,
    [party]: partner?.name ?? text(body[party]),
    [`${party}_id`]: partner?.id ?? null,
    [date]: day,
    ...terms,
    due_date: terms.payment_mode === 'cash' ? day : dueDate(terms, day),
    status: 'active',
    returned_quantity: 0,
    remark: text(body.remark),
  }
  return db.insert<Trade>(side, { ...fields, material_id: null } as Fields as Trade)
}

const warehouseFor = (ask: Ask, ...types: string[]) => {
  const open = ownRows<Warehouse>(ask, 'warehouse', { status: 'active' })
  return open.find(({ type }) => types.includes(type)) ?? open[0]
}

function purchase(ask: Ask) {
  ask.demand('purchase.create')
  const material = ask.body.material_id
    ? own<Material>(ask, 'material', ask.body.material_id, '物料不存在')
    : undefined
  const row = newTrade(ask, 'purchase')
  if (!material) return showTrade(row)
  const { id } = warehouseFor(ask, 'material', 'raw', 'raw_material') ?? refuse('请先建立原材料仓')
  const { quantity, unit_price } = row
  moveStock(ask, {
    warehouse_id: id,
    material_id: material.id,
    quantity,
    unit_cost: unit_price,
    change_type: 'purchase_in',
    ref_id: row.id,
  })
  return showTrade(ask.db.change<Trade>('purchase', row.id, { material_id: material.id, warehouse_id: id }))
}

/** Goods that the factory keeps in stock leave it with the sale; what it never stocked is only written down. */
function sell(ask: Ask) {
  ask.demand('sales.create')
  const row = newTrade(ask, 'sale')
  const name = row.product_name
  const item = [...ownRows<Material>(ask, 'product'), ...ownRows<Material>(ask, 'material')].find(
    (each) => each.name === name,
  )
  if (!item) return showTrade(row)
  const wanted = Number(ask.body.warehouse_id) || undefined
  const held = ownRows<Stock>(ask, 'inventory', { material_id: item.id })
    .filter(({ warehouse_id }) => !wanted || warehouse_id === wanted)
    .sort((a, b) => b.quantity - a.quantity)[0]
  const warehouse_id = wanted ?? held?.warehouse_id ?? refuse(`${name}库存不足`)
  moveStock(ask, {
    warehouse_id,
    material_id: item.id,
    quantity: -row.quantity,
    change_type: 'sales_out',
    ref_id: row.id,
  })
  return showTrade(ask.db.change<Trade>('sale', row.id, { material_id: item.id, warehouse_id }))
}

const paymentsOf = (ask: Ask, side: Side, tradeId: number) =>
  ownRows<{ amount: number }>(ask, SIDES[side].paid, { trade_id: tradeId })

function answerTrades(api: Api, side: Side, path: string, create: (ask: Ask) => unknown) {
  const { party, date, right } = SIDES[side]
  api.get(path, (ask) => {
    ask.demand(`${right}.read`)
    const { status = 'active', keyword = '', [party]: partner = '' } = ask.query
    const rows = ownRows<Trade>(ask, side)
      .filter((row) => status === 'all' || row.status === status)
      .filter(
        (row) =>
          row.product_name.includes(keyword.trim()) && String(row[party] ?? '').includes(partner.trim()),
      )
      .sort((a, b) => String(b[date]).localeCompare(String(a[date])) || b.id - a.id)
    const { list, total } = paged(rows, ask.query, 20)
    return { list: list.map(showTrade), total }
  })
  api.post(path, create)
  api.delete(`${path}/:id`, (ask) => {
    ask.demand(`${right}.create`)
    const row = own<Trade>(ask, side, ask.id)
    checkSnapshot(row, ask.body.expected_snapshot)
    if (row.status !== 'active') refuse('单据已冲销')
    if (paymentsOf(ask, side, row.id).length) refuse('单据已有收付款，不能冲销')
    const kept = row.quantity - row.returned_quantity
    if (row.material_id && kept > 0)
      moveStock(ask, {
        warehouse_id: Number(row.warehouse_id),
        material_id: row.material_id,
        quantity: side === 'sale' ? kept : -kept,
        change_type: side === 'sale' ? 'adjustment_in' : 'adjustment_out',
        remark: '单据冲销',
        ref_id: row.id,
      })
    audit(ask, side === 'sale' ? '销售' : '采购', `冲销${row.product_name} ${row.quantity}${row.unit}`)
    return showTrade(ask.db.change<Trade>(side, row.id, { status: 'reversed' }))
  })
}

function debtStatus(trade: Trade, settled: number, unpaid: number) {
  if (trade.status !== 'active') return 'cancelled'
  if (!unpaid) return 'paid'
  if (trade.due_date < today()) return 'overdue'
  return settled ? 'partial' : 'unpaid'
}

/** What is still open of the sales or purchases on credit. */
function openDebts(ask: Ask, side: Side) {
  const { party, paid, owed } = SIDES[side]
  const received = groupBy(ownRows<{ trade_id: number; amount: number }>(ask, paid), (row) => row.trade_id)
  return ownRows<Trade>(ask, side, { payment_mode: 'credit' }).map((row) => {
    const total = fenOf(row.total) - fenOf(timesPrice(row.returned_quantity, row.unit_price))
    const settled = sum(received.get(row.id) ?? [], ({ amount }) => fenOf(amount))
    const unpaid = row.status === 'active' ? Math.max(0, total - settled) : 0
    return {
      id: row.id,
      trade_id: row.id,
      product_name: row.product_name,
      due_date: row.due_date,
      [`${party}_id`]: row[`${party}_id`],
      [`${party}_name`]: row[party],
      status: debtStatus(row, settled, unpaid),
      settlement_label: settlementLabel(row),
      total_amount: yuanOf(total),
      [owed]: yuanOf(settled),
      unpaid_amount: yuanOf(unpaid),
      created_at: row.created_at,
    }
  })
}
export const overdueYuan = (ask: Ask, side: Side) =>
  yuanOf(sum(openDebts(ask, side), (debt) => (debt.status === 'overdue' ? fenOf(debt.unpaid_amount) : 0)))

function answerDebts(api: Api, side: Side, path: string, settle: string) {
  const { right, paid, owed } = SIDES[side]
  const debts = (ask: Ask) => {
    ask.demand(`${right}.read`)
    return openDebts(ask, side).reverse()
  }
  api.get(`${path}/statistics`, (ask) => {
    const rows = debts(ask).filter(({ status }) => status !== 'cancelled')
    const total = (field: string) => yuanOf(sum(rows, (row) => fenOf((row as Fields)[field])))
    return {
      total_amount: total('total_amount'),
      [owed]: total(owed),
      unpaid_amount: total('unpaid_amount'),
      overdue_amount: overdueYuan(ask, side),
    }
  })
  api.get(`${path}/overdue`, (ask) =>
    paged(
      debts(ask).filter(({ status }) => status === 'overdue'),
      ask.query,
    ),
  )
  api.get(path, (ask) => paged(debts(ask), ask.query))
  api.get(`${path}/:id/${paid}s`, (ask) => {
    ask.demand(`${right}.read`)
    return paged(paymentsOf(ask, side, own(ask, side, ask.id).id), ask.query)
  })
  api.post(`${path}/:id/${settle}`, (ask) => {
    ask.demand(`${right}.create`)
    const debt = debts(ask).find(({ id }) => id === ask.id) ?? refuse('账款不存在', 404)
    const amount = yuanOf(fenOf(positive(ask.body.amount, '请填写有效金额')))
    if (!amount || fenOf(amount) > fenOf(debt.unpaid_amount)) refuse('金额超过未结金额')
    return ask.db.insert(paid, {
      factory_id: ask.factoryId,
      trade_id: debt.id,
      amount,
      [`${paid}_date`]: dayAsked(ask.body[`${paid}_date`]),
      [`${paid}_method`]: text(ask.body[`${paid}_method`]) || null,
    })
  })
}

export function answerTrade(api: Api) {
  answerTrades(api, 'purchase', '/factory/purchases', purchase)
  answerTrades(api, 'sale', '/factory/sales', sell)
  api.post('/factory/sales/:id/return', (ask) => {
    ask.demand('sales.create')
    const row = own<Trade>(ask, 'sale', ask.id)
    const quantity = positive(ask.body.return_qty, '请填写退货数量')
    if (row.status !== 'active') refuse('单据已冲销')
    const returned_quantity = tidy(row.returned_quantity + quantity)
    if (returned_quantity > row.quantity) refuse('退货数量超过销售数量')
    if (row.material_id)
      moveStock(ask, {
        warehouse_id: Number(row.warehouse_id),
        material_id: row.material_id,
        quantity,
        change_type: 'adjustment_in',
        remark: `销售退货 ${text(ask.body.reason)}`.trim(),
        ref_id: row.id,
      })
    ask.db.change<Trade>('sale', row.id, { returned_quantity })
    return { message: '退货已登记', refund_amount: timesPrice(quantity, row.unit_price) }
  })
  api.get('/factory/sales/:id/print', (ask) => {
    ask.demand('sales.read')
    const { id, sale_date, customer, total, remark, ...row } = own<Trade>(ask, 'sale', ask.id)
    const { product_name, quantity, unit, unit_price } = row
    return {
      document: '销售单',
      factory_name: ask.db.get<{ name: string }>('factory', ask.factoryId)?.name,
      sale_id: id,
      sale_date,
      customer,
      settlement_label: settlementLabel(row),
      total_amount: total,
      remark,
      items: [{ product_name, quantity, unit, unit_price, total }],
      printed_at: now(),
    }
  })
  answerDebts(api, 'sale', '/factory/sales-receivables', 'receive')
  answerDebts(api, 'purchase', '/factory/purchase-payables', 'pay')
  api.get('/factory/settlement-reminders', (ask) => {
    ask.demand('factory.reports.view')
    const until = addDays(today(), Math.min(90, Number(ask.query.days) || 7))
    const due = (['sale', 'purchase'] as const).flatMap((side) =>
      openDebts(ask, side)
        .filter(({ unpaid_amount, due_date }) => Number(unpaid_amount) > 0 && due_date <= until)
        .map((debt) => ({
          id: debt.id,
          direction: side === 'sale' ? 'receivable' : 'payable',
          category: debt.status === 'overdue' ? 'overdue' : 'upcoming',
          counterparty_name: (debt as Fields)[`${SIDES[side].party}_name`] || '未记名',
          settlement_label: debt.settlement_label,
          due_date: debt.due_date,
          remaining_amount: debt.unpaid_amount,
        })),
    )
    return {
      overdue: due.filter(({ category }) => category === 'overdue'),
      upcoming: due.filter(({ category }) => category === 'upcoming'),
    }
  })

  const party = (kind: 'customer' | 'supplier', side: Side, demand: string) =>
    resource(api, `/factory/${kind}s`, kind, {
      read: [`${kind}.read`],
      write: [`${kind}.create`, `${kind}.update`],
      required: { name: demand },
      defaults: { contact: '', phone: '', address: '', remark: '', status: 1 },
      searched: ['name', 'contact', 'contact_person', 'phone'],
      after: audited(kind === 'customer' ? '客户' : '供应商'),
      beforeDelete: (row, ask) => {
        if (ownRows(ask, side, { [`${kind}_id`]: row.id }).length) refuse('已有往来单据，不能删除')
      },
    })
  party('customer', 'sale', '请输入客户名称')
  party('supplier', 'purchase', '请输入供应商名称')
}
