import { factoryToday, listDayText } from '@/core/format/dates'
import { sumFen } from '@/core/format/money'
import { readDecimal, readTyped, readWhole } from '@/core/format/typedNumber'
import type {
  NewSupplierDelivery,
  SupplierGoods,
  SupplierPayment,
  SupplierRelation,
} from '@/core/model/supplierBook'
import { faultIn, type ValidationErrors } from '@/ui/forms/faults'
import type { StatusTable } from '@/ui/lists/StatusTag.vue'

/** Text and colour of the tag for each payment status. */
export const PAYMENT_STATES: StatusTable = { paid: ['已收款', 'good'], unpaid: ['待收款', 'warn'] }

/** Customers are factories or persons. */
export const ENTITY_TYPES = [
  { value: 'factory' as const, label: '工厂' },
  { value: 'personal' as const, label: '个人' },
]
export type EntityType = (typeof ENTITY_TYPES)[number]['value']
/** The label of an entity type; "工厂" if the type is missing. */
export const entityText = (type?: string) => (type === 'personal' ? '个人' : '工厂')

/** The name of a customer, whether connected by a code or entered by hand. */
export function customerName(customer: SupplierRelation): string {
  if (customer.bind_type === 'invite') return customer.factory_name_linked || `工厂#${customer.factory_id}`
  return customer.entity_name || customer.contact_name || '（未命名客户）'
}

/** The name of the customer who pays for the delivery. */
export const payerName = ({
  bind_type,
  factory_name_linked,
  entity_name,
  contact_name,
}: Partial<SupplierPayment>) =>
  (bind_type === 'invite' && factory_name_linked) || entity_name || contact_name || '客户'

/** Whether an unpaid delivery is overdue: from the day after its due date. */
export const isOverdue = (
  { status, due_date }: Pick<SupplierPayment, 'status' | 'due_date'>,
  today = factoryToday(),
) => status !== 'paid' && Boolean(due_date) && due_date!.slice(0, 10) < today

/** Payment date, or due date if unpaid, and the agreed term, such as "约定日：2月1日 · 账期 30 天". */
export function deliveryDueText({
  status,
  paid_at,
  due_date,
  payment_days,
}: Partial<SupplierPayment>): string {
  const [label, day] = status === 'paid' ? ['到账日', paid_at] : ['约定日', due_date]
  const parts = [day && `${label}：${listDayText(day)}`, payment_days && `账期 ${payment_days} 天`]
  return parts.filter(Boolean).join(' · ')
}

/** A line of goods in the form. */
interface GoodsLine {
  product_name: string
  unit: string
  quantity: string
  unit_price: string
  spec: string
}
export const blankGoods = (): GoodsLine => ({
  product_name: '',
  unit: '个',
  quantity: '',
  unit_price: '',
  spec: '',
})

/** Lines without a name or quantity aren't saved. */
const isGoods = ({ product_name, quantity }: GoodsLine) =>
  Boolean(product_name.trim()) && (readDecimal(quantity) ?? 0) > 0

const goodsOf = (lines: GoodsLine[]): SupplierGoods[] =>
  lines.filter(isGoods).map((line) => ({
    product_name: line.product_name.trim(),
    spec: line.spec.trim(),
    quantity: readDecimal(line.quantity)!,
    unit: line.unit.trim() || '个',
    unit_price: readDecimal(line.unit_price) ?? 0,
  }))

/** The amount owed for goods, in fen. Each line is rounded to the fen, as the service does it. */
export const owedOf = (goods: SupplierGoods[]) =>
  sumFen(goods.map(({ quantity, unit_price }) => quantity * Number(unit_price)))
/** The amount owed for those lines of the form that will be saved, in fen. */
export const owedForLines = (lines: GoodsLine[]) => owedOf(goodsOf(lines))

/**
 * Number of lines in which something was typed, but which won't be saved, because the name or a valid
 * quantity is missing.
 */
export const countUnsavedLines = (lines: GoodsLine[]) =>
  lines.filter(
    (line) =>
      !isGoods(line) &&
      [line.product_name, line.quantity, line.unit_price, line.spec].some((text) => text.trim()),
  ).length

/** Validation errors by line. Incomplete lines are valid if at least one has a name and quantity. */
export function wrongInGoods(lines: GoodsLine[]): ValidationErrors<GoodsLine>[] {
  const wrong = lines.map(({ product_name, quantity, unit_price }) => {
    const isNamed = Boolean(product_name.trim())
    return {
      quantity: isNamed && Number.isNaN(readTyped(quantity)) && '请输入有效数量',
      unit_price: isNamed && Number.isNaN(readTyped(unit_price)) && '请输入有效单价',
    }
  })
  if (lines.some(isGoods) || faultIn(wrong)) return wrong
  // The first line is only lacking the quantity if it has a name.
  return [{ [lines[0]?.product_name.trim() ? 'quantity' : 'product_name']: '请填写货物' }]
}

interface Delivery {
  entity_type: EntityType
  entity_name: string
  contact_name: string
  contact_phone: string
  address: string
  days: string
  items: GoodsLine[]
  note: string
}
/** Empty form for a delivery, with the fields for a new customer, who has 30 days to pay. */
export const blankDelivery = (): Delivery => ({
  entity_type: 'factory',
  entity_name: '',
  contact_name: '',
  contact_phone: '',
  address: '',
  days: '30',
  items: [blankGoods()],
  note: '',
})

/** The delivery to send. Only for a new customer, it contains name, contact and payment terms. */
export function bodyOfDelivery(fields: Delivery, customer?: SupplierRelation): NewSupplierDelivery {
  const delivery = { items: goodsOf(fields.items), note: fields.note.trim() || null }
  if (customer) return { ...delivery, relation_id: customer.id }
  const days = readWhole(fields.days)
  return {
    ...delivery,
    entity_type: fields.entity_type,
    entity_name: fields.entity_name.trim() || null,
    contact_name: fields.contact_name.trim() || null,
    contact_phone: fields.contact_phone.trim() || null,
    address: fields.address.trim() || null,
    payment_days: days,
    payment_mode: days > 0 ? 'credit' : 'full',
  }
}
