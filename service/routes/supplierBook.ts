/*
 * Keeps an independent worker's customers, the deliveries made to them and what is still owed. A
 * customer is entered by hand or connected by a factory's invitation code. A delivery copies the
 * customer's details and payment terms, so it can be read, searched and billed without the
 * customer's row. It starts unpaid and becomes paid through the confirm endpoint; the totals are
 * added up from the deliveries on request. Amounts are stored in fen and converted to yuan on the
 * way out.
 */
import type {
  NewSupplierDelivery,
  SupplierGoods,
  SupplierGoodsRow,
  SupplierCustomer,
  SupplierPayment,
  SupplierPaymentStats,
  SupplierRelation,
} from '../../src/core/model/supplierBook'
import type { Api, ApiRequest } from '../api'
import { addDays, now, today } from '../clock'
import type { Fields, StoredForm, Row, AllFields } from '../database'
import { listOf, mentions, MAX_FEN, number, sum, text, wholeFen, without, yuan } from '../fields'
import { refuse } from '../refusal'
import type { SecretChecker } from '../secrets'
import { paged } from '../resource'

/**
 * Adds this module's rows to the database's list of kinds, so that `db.first`, `db.insert` and the
 * like know their fields. It has no effect at run time.
 */
declare module '../database' {
  interface Kinds {
    supplier_relation: StoredForm<SupplierCustomer, RelationFields>
    supplier_delivery: StoredForm<NewSupplierDelivery, DeliveryFields>
    supplier_invite: SupplierInvite
  }
}

/** A factory's code for a supplier. Entering it connects the supplier to the factory; it works once. */
interface SupplierInvite {
  factory_id: number
  /**
   * Stored in upper case, because `openInvite` converts the entered code before looking it up.
   */
  code: string
  /**
   * Compared with `now()` as text, so both need the same format.
   */
  expires_at: string
  used_by: number | null
  used_at: string | null
}

/** A supplier's customer: a factory connected by its code, or a factory or person entered by hand. */
export interface RelationFields {
  user_id: number
  bind_type: 'invite' | 'manual'
  factory_id: number | null
  entity_type: 'factory' | 'personal'
  entity_name: string
  contact_name: string
  contact_phone: string
  address: string
  payment_mode: 'credit' | 'full'
  /**
   * Days until payment is due, from 0 to 365; 0 if the mode is `full`.
   */
  payment_days: number
}

interface GoodsFields {
  /**
   * The position in the delivery, starting at 1, so it's not unique across deliveries.
   */
  id: number
  product_name: string
  spec: string
  quantity: number
  unit: string
  unit_price: number
  fen: number
}
interface DeliveryFields extends RelationFields {
  /**
   * Null if the customer was entered just for this delivery; such a customer isn't saved as a
   * relation.
   */
  relation_id: number | null
  items: StoredForm<SupplierGoods, GoodsFields>[]
  total_fen: number
  status: 'paid' | 'unpaid'
  due_date: string
  paid_at: string | null
  note: string
  idempotency_key?: string
}

/**
 * Without a mode, the days decide: 30 days mean credit, 0 mean full payment. An explicit `full`
 * sets the days to 0 even if 30 were sent. The range is checked first, so 400 days are refused in
 * either mode.
 */
function termsIn(body: Fields): Pick<RelationFields, 'payment_mode' | 'payment_days'> {
  const days = number(body.payment_days ?? 0) || 0
  if (!Number.isInteger(days) || days < 0 || days > 365) refuse('账期天数不正确')
  const isCredit = body.payment_mode ? body.payment_mode === 'credit' : days > 0
  return isCredit ? { payment_mode: 'credit', payment_days: days } : { payment_mode: 'full', payment_days: 0 }
}

/**
 * Leaves out `user_id`, so callers must add the signed-in user. It doesn't check for empty names;
 * `customerIn` does that for deliveries.
 */
const partyIn = (body: Fields): Omit<RelationFields, 'user_id'> => ({
  bind_type: 'manual',
  factory_id: null,
  entity_type: body.entity_type === 'personal' ? 'personal' : 'factory',
  entity_name: text(body.entity_name),
  contact_name: text(body.contact_name),
  contact_phone: text(body.contact_phone),
  address: text(body.address),
  ...termsIn(body),
})

/**
 * Looks up the factory's current name, which may differ from the `entity_name` saved when it was
 * connected. Null for customers entered by hand or if the factory is gone.
 */
const withFactoryName = <T extends { factory_id: number | null }>({ db }: ApiRequest, row: T) => ({
  ...row,
  factory_name_linked: row.factory_id ? (db.get('factory', row.factory_id)?.name ?? null) : null,
})

const matchesSearch = (row: RelationFields & { factory_name_linked?: unknown }, word?: string) =>
  mentions(word, row.entity_name, row.contact_name, row.contact_phone, row.address, row.factory_name_linked)

/** The delivered goods, each amount rounded to the fen. A price of 0 is allowed. */
const goodsIn = (body: Fields) =>
  listOf(body.items).map((line, index): GoodsFields => {
    const [quantity, price] = [number(line.quantity), number(line.unit_price ?? 0)]
    const name = text(line.product_name) || refuse('请填写货品名称')
    // Written as a negation so that NaN is refused too; `quantity <= 0` would let it through.
    if (!(quantity > 0)) refuse(`「${name}」的数量不正确`)
    if (!(price >= 0)) refuse(`「${name}」的单价不正确`)
    // Rounding happens per line, so the lines shown add up exactly to the delivery's total.
    const fen = wholeFen(quantity * price * 100)
    if (fen > MAX_FEN) refuse(`「${name}」的金额不正确`)
    return {
      id: index + 1,
      product_name: name,
      spec: text(line.spec),
      quantity,
      unit: text(line.unit, 'sign') || '个',
      unit_price: price,
      fen,
    }
  })

/** A new, unpaid delivery. The payment term starts on the given day. */
export function newDelivery(
  customer: RelationFields & { id?: number },
  items: DeliveryFields['items'],
  note: string,
  day = today(),
): DeliveryFields {
  // The customer's id and timestamps must not reach the new row, which gets its own; the id lives
  // on as `relation_id`.
  return {
    ...without(customer as Row<RelationFields>, 'id', 'created_at', 'updated_at'),
    relation_id: customer.id ?? null,
    items,
    total_fen: sum(items, ({ fen }) => fen),
    status: 'unpaid',
    due_date: addDays(day, customer.payment_days),
    paid_at: null,
    note,
  }
}

function customerIn({ db, user, body }: ApiRequest): RelationFields & { id?: number } {
  // A saved customer takes precedence over details and terms in the body. Searching with the
  // user's id keeps other users' customers out of reach.
  if (body.relation_id)
    return (
      db.first('supplier_relation', { user_id: user.id, id: number(body.relation_id) }) ??
      refuse('客户不存在')
    )
  const party = partyIn(body)
  if (!party.entity_name && !party.contact_name && !party.contact_phone) refuse('请填写送货对象')
  return { ...party, user_id: user.id }
}

function deliver(request: ApiRequest) {
  const items = goodsIn(request.body)
  if (!items.length) refuse('请填写货物')
  // The term runs from the day the delivery was entered, which needn't be the day it's stored.
  const day = request.enteredAt.slice(0, 10)
  const delivery = newDelivery(customerIn(request), items, text(request.body.note, 'note'), day)
  const row = { ...delivery, idempotency_key: request.writeKey }
  return describeDelivery(request, request.db.insert('supplier_delivery', row))
}

/**
 * Leaves out the goods, which have their own endpoint, and replaces the fen with yuan.
 */
const describeDelivery = (request: ApiRequest, delivery: Row<DeliveryFields>) =>
  ({
    ...withFactoryName(request, without(delivery, 'items', 'total_fen')),
    total_amount: yuan(delivery.total_fen),
  }) satisfies AllFields<SupplierPayment, 'idempotency_key'>

const deliveriesOf = ({ db, user }: ApiRequest) =>
  db.find('supplier_delivery', { user_id: user.id }).reverse()
const ownDelivery = ({ db, user, id }: ApiRequest) =>
  db.first('supplier_delivery', { user_id: user.id, id }) ?? refuse('送货单不存在', 404)

/** A valid invitation code with its factory. After ten wrong codes, all are refused for ten minutes. */
function openInvite({ db, user }: ApiRequest, checker: SecretChecker, code: unknown) {
  const invite = db.first('supplier_invite', { code: text(code).toUpperCase(), used_by: null })
  const isValid = invite && invite.expires_at >= now()
  // Lookup and binding share one count of attempts per user. The check has to refuse an invalid
  // code, because the next line relies on `invite` being set.
  checker.check(`supplier code ${user.id}`, () => Boolean(isValid), '邀请码无效、已使用或已过期')
  return { invite: invite!, factory: db.get('factory', invite!.factory_id) ?? refuse('工厂不存在', 404) }
}

function bindByCode(request: ApiRequest, checker: SecretChecker) {
  const { db, user, body } = request
  const { invite, factory } = openInvite(request, checker, body.code)
  // Checked before the code is marked as used, so that a supplier who is already connected doesn't
  // waste it.
  if (db.first('supplier_relation', { user_id: user.id, factory_id: factory.id }))
    refuse(`您已绑定「${factory.name}」`)
  db.change('supplier_invite', invite.id, { used_by: user.id, used_at: now() })
  // The fields after the spread override the `manual` binding from `partyIn`. As no terms are
  // passed, the customer starts with full payment and 0 days.
  return db.insert('supplier_relation', {
    ...partyIn({ entity_name: factory.name }),
    bind_type: 'invite',
    factory_id: factory.id,
    user_id: user.id,
  })
}

function sums(request: ApiRequest): AllFields<SupplierPaymentStats> {
  const deliveries = deliveriesOf(request)
  // Adds whole fen and divides once, which avoids the errors of adding fractions.
  const amount = (counts: (row: DeliveryFields) => boolean) =>
    sum(deliveries.filter(counts), (row) => row.total_fen) / 100
  // Overdue is a part of unpaid, not a third share. A delivery due today isn't overdue yet.
  return {
    total_amount: amount(() => true),
    paid_amount: amount((row) => row.status === 'paid'),
    unpaid_amount: amount((row) => row.status === 'unpaid'),
    overdue_amount: amount((row) => row.status === 'unpaid' && row.due_date < today()),
  }
}

/**
 * Endpoints for an independent worker's customers and deliveries, and the money owed for them. `checker`
 * limits the attempts to guess a factory's invitation code.
 */
export function addSupplierBookRoutes(api: Api, checker: SecretChecker) {
  api.get('/independent/supplier/relations', (request) => {
    const relations = request.db.find('supplier_relation', { user_id: request.user.id }).reverse()
    const list: AllFields<SupplierRelation>[] = relations
      .map((row) => withFactoryName(request, row))
      .filter((row) => matchesSearch(row, request.query.q))
    return { list, total: list.length }
  })
  api.post('/independent/supplier/relations/manual', ({ db, user, body }) =>
    db.insert('supplier_relation', { ...partyIn(body), user_id: user.id }),
  )
  api.get('/independent/supplier/relations/by-code', (request) => ({
    factory_name: openInvite(request, checker, request.query.code).factory.name,
  }))
  api.post('/independent/supplier/relations/invite', (request) => bindByCode(request, checker))

  api.get('/independent/supplier/payments', (request) => {
    const { status, relation_id: relation, q } = request.query
    // Searching comes after the factory's name is added, so that it can be found too, and paging
    // comes last, so pages hold matches only.
    const rows = deliveriesOf(request)
      .filter(
        (row) => (!status || row.status === status) && (!relation || row.relation_id === Number(relation)),
      )
      .map((row) => describeDelivery(request, row))
      .filter((row) => matchesSearch(row, q))
    return paged(rows, request.query)
  })
  api.get('/independent/supplier/payments/stats', sums)
  api.get('/independent/supplier/payments/:id/items', (request) => ({
    list: ownDelivery(request).items.map(({ fen, ...item }): AllFields<SupplierGoodsRow> => ({
      ...item,
      subtotal: yuan(fen),
    })),
  }))
  api.post('/independent/supplier/deliveries', deliver)
  api.post('/independent/supplier/payments', deliver)
  api.post('/independent/supplier/payments/:id/confirm', (request) => {
    const delivery = ownDelivery(request)
    // Confirming again changes nothing and returns the same row, so the first payment time is
    // kept.
    if (delivery.status === 'paid') return describeDelivery(request, delivery)
    const paid = { status: 'paid' as const, paid_at: now() }
    return describeDelivery(request, request.db.change('supplier_delivery', delivery.id, paid))
  })
}
