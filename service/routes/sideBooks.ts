/*
 * Keeps a user's bonuses and a small sales ledger: customers, deliveries of goods to them, and
 * whether each delivery is paid. A customer is typed in or comes from a factory's invitation code,
 * and a delivery copies the customer's details into its own row. Delivery totals are stored in fen
 * and leave in yuan. Customers and deliveries are looked up together with the user's id, while an
 * invitation is found by its code as long as nobody has used it.
 */
import type { Api, Ask } from '../api'
import { addDays, now, today } from '../clock'
import type { Fields, Row } from '../database'
import {
  amountFen,
  listOf,
  mentions,
  monthAsked,
  number,
  sum,
  text,
  typedFen,
  wholeFen,
  without,
  yuan,
} from '../fields'
import { refuse } from '../refusal'
import { paged, resource } from '../resource'

declare module '../database' {
  interface Kinds {
    supplier_relation: RelationFields
    supplier_delivery: DeliveryFields
    supplier_invite: Fields
  }
}

interface RelationFields {
  user_id: number
  bind_type: 'invite' | 'manual'
  factory_id: number | null
  entity_type: 'factory' | 'personal'
  entity_name: string
  contact_name: string
  contact_phone: string
  address: string
  payment_mode: 'credit' | 'full'
  payment_days: number
}

/**
 * Holds its own copy of the customer's details, so changing the relation later leaves existing
 * deliveries as they were. The relation_id is null when the customer was typed in with the
 * delivery.
 */
interface DeliveryFields extends RelationFields {
  relation_id: number | null
  items: {
    id: number
    product_name: string
    spec: string
    quantity: number
    unit: string
    unit_price: number
    fen: number
  }[]
  total_fen: number
  status: 'paid' | 'unpaid'
  due_date: string | null
  paid_at: string | null
  note: string
}

/**
 * One of the two names is enough. The payment mode isn't read from the request but follows from
 * the days: 30 gives credit, while 0 or a missing value gives full.
 */
function party(body: Fields): Omit<RelationFields, 'user_id'> {
  const days = number(body.payment_days ?? 0) || 0
  if (!Number.isInteger(days) || days < 0 || days > 365) refuse('账期天数不正确')
  const [entity, contact] = [text(body.entity_name), text(body.contact_name)]
  if (!entity && !contact) refuse('请填写客户名称或老板姓名')
  return {
    bind_type: 'manual',
    factory_id: null,
    entity_type: body.entity_type === 'personal' ? 'personal' : 'factory',
    entity_name: entity,
    contact_name: contact,
    contact_phone: text(body.contact_phone),
    address: text(body.address),
    payment_mode: days > 0 ? 'credit' : 'full',
    payment_days: days,
  }
}

/**
 * The name is looked up on each read, so it is the factory's current one; without a factory it is
 * null.
 */
const withFactoryName = <T extends { factory_id: number | null }>({ db }: Ask, row: T) => ({
  ...row,
  factory_name_linked: row.factory_id ? (db.get('factory', row.factory_id)?.name ?? null) : null,
})

/**
 * Searching by the linked factory's name works only on rows that went through withFactoryName
 * first.
 */
const isNamed = (row: RelationFields & { factory_name_linked?: unknown }, word?: string) =>
  mentions(word, row.entity_name, row.contact_name, row.contact_phone, row.address, row.factory_name_linked)

function deliver(ask: Ask) {
  const { db, user, body } = ask
  // Searching with the user's id makes another user's customer look like one that doesn't exist.
  const relation = body.relation_id
    ? (db.first('supplier_relation', { user_id: user.id, id: number(body.relation_id) }) ??
      refuse('客户不存在'))
    : undefined
  const lines = listOf(body.items)
  if (!lines.length) refuse('请至少填写一项货品')
  const items = lines.map((line, index) => {
    const [quantity, price] = [number(line.quantity), number(line.unit_price)]
    const name = text(line.product_name) || refuse('请填写货品名称')
    // Written as a negated comparison so that NaN is refused too, along with zero and negative
    // numbers.
    if (!(quantity > 0)) refuse(`「${name}」的数量不正确`)
    if (!(price > 0)) refuse(`「${name}」的单价不正确`)
    // Each line gets its own amount in fen, and the total is the sum of these, so the lines add up
    // to it. A quantity of 2.5 at 3.2 yuan comes to 800 fen.
    const fen = amountFen(wholeFen(quantity * price * 100), `「${name}」的金额不正确`)
    return {
      id: index + 1,
      product_name: name,
      spec: text(line.spec),
      quantity,
      unit: text(line.unit, 10) || '个',
      unit_price: price,
      fen,
    }
  })
  // The relation's own id and timestamps must not be spread into the new delivery row.
  const customer = relation ? without(relation, 'id', 'created_at', 'updated_at') : party(body)
  // With 30 payment days the due date is 30 days from today. With 0 it stays null, and such a
  // delivery doesn't count as overdue.
  const delivery = db.insert('supplier_delivery', {
    ...customer,
    user_id: user.id,
    relation_id: relation?.id ?? null,
    items,
    total_fen: sum(items, ({ fen }) => fen),
    status: 'unpaid',
    due_date: customer.payment_days > 0 ? addDays(today(), customer.payment_days) : null,
    paid_at: null,
    note: text(body.note, 500),
  })
  return describeDelivery(ask, delivery)
}

/**
 * Leaves out the items, which have an endpoint of their own, and replaces the total in fen by one
 * in yuan.
 */
const describeDelivery = (ask: Ask, delivery: Row<DeliveryFields>) => ({
  ...withFactoryName(ask, without(delivery, 'items', 'total_fen')),
  total_amount: yuan(delivery.total_fen),
})

const deliveriesOf = ({ db, user }: Ask) => db.find('supplier_delivery', { user_id: user.id }).reverse()
const ownDelivery = ({ db, user, id }: Ask) =>
  db.first('supplier_delivery', { user_id: user.id, id }) ?? refuse('送货单不存在', 404)

/** What independent workers keep beside their wages: bonuses, and goods they supply. */
export function answerSideBooks(api: Api) {
  resource(api, '/independent/bonuses', 'bonus', {
    of: 'user',
    filters: ['year', 'month'],
    // The month is split into numbers, so "2025-03" is stored as 2025 and 3. Unlike delivery
    // totals, the bonus amount is stored in yuan.
    check(fields) {
      const [year, month] = monthAsked({ year: text(fields.year), month: text(fields.month) }).split('-')
      return {
        bonus_type: fields.bonus_type === 'yearly' ? 'yearly' : 'monthly',
        amount: typedFen(fields.amount, '请输入有效金额') / 100,
        year: Number(year),
        month: Number(month),
        note: text(fields.note, 500) || null,
      }
    },
  })

  api.get('/independent/supplier/relations', (ask) => {
    const relations = ask.db.find('supplier_relation', { user_id: ask.user.id }).reverse()
    const rows = relations.map((row) => withFactoryName(ask, row)).filter((row) => isNamed(row, ask.query.q))
    return { list: rows, total: rows.length }
  })
  api.post('/independent/supplier/relations/manual', ({ db, user, body }) =>
    db.insert('supplier_relation', { ...party(body), user_id: user.id }),
  )
  // Without an unused invitation the id becomes NaN, which matches no factory, so a bad code and a
  // missing factory end in the same refusal.
  const factoryBehind = ({ db }: Ask, code: unknown) => {
    const invite = db.first('supplier_invite', { code: text(code).toUpperCase(), used_by: null })
    return db.get('factory', Number(invite?.factory_id)) ?? refuse('邀请码无效或已使用')
  }
  api.get('/independent/supplier/relations/by-code', (ask) => ({
    factory_name: factoryBehind(ask, ask.query.code).name,
  }))
  api.post('/independent/supplier/relations/invite', (ask) => {
    const { db, user, body } = ask
    const factory = factoryBehind(ask, body.code)
    // Can't be missing, because factoryBehind has just found it by the same code and condition.
    const invite = db.first('supplier_invite', { code: text(body.code).toUpperCase(), used_by: null })!
    // Setting used_by takes the code out of later lookups, so it binds one customer only.
    db.change('supplier_invite', invite.id, { used_by: user.id })
    const customer = party({ entity_name: factory.name, payment_days: factory.payment_days })
    // The type and factory id must follow the spread, since party fills in "manual" and null.
    return db.insert('supplier_relation', {
      ...customer,
      bind_type: 'invite',
      factory_id: factory.id,
      user_id: user.id,
    })
  })

  api.get('/independent/supplier/payments', (ask) => {
    const { status, relation_id: relation, q } = ask.query
    // Status and customer are filtered first, which saves factory lookups for dropped rows. The
    // text search comes last because it needs the linked name.
    const rows = deliveriesOf(ask)
      .filter(
        (row) => (!status || row.status === status) && (!relation || row.relation_id === Number(relation)),
      )
      .map((row) => describeDelivery(ask, row))
      .filter((row) => isNamed(row, q))
    return paged(rows, ask.query)
  })
  api.get('/independent/supplier/payments/stats', (ask) => {
    const deliveries = deliveriesOf(ask)
    const amount = (counts: (row: DeliveryFields) => boolean) =>
      sum(deliveries.filter(counts), (row) => row.total_fen) / 100
    // Overdue deliveries are also part of the unpaid amount. One that is due today isn't overdue
    // yet.
    return {
      total_amount: amount(() => true),
      paid_amount: amount((row) => row.status === 'paid'),
      unpaid_amount: amount((row) => row.status === 'unpaid'),
      overdue_amount: amount(
        (row) => row.status === 'unpaid' && row.due_date !== null && row.due_date < today(),
      ),
    }
  })
  api.get('/independent/supplier/payments/:id/items', (ask) => ({
    list: ownDelivery(ask).items.map(({ fen, ...item }) => ({ ...item, subtotal: yuan(fen) })),
  }))
  api.post('/independent/supplier/deliveries', deliver)
  api.post('/independent/supplier/payments', deliver)
  api.post('/independent/supplier/payments/:id/confirm', (ask) => {
    const delivery = ownDelivery(ask)
    // Confirming again keeps the first payment time.
    if (delivery.status === 'paid') return describeDelivery(ask, delivery)
    const paid = { status: 'paid' as const, paid_at: now() }
    return describeDelivery(ask, ask.db.change('supplier_delivery', delivery.id, paid))
  })
}
