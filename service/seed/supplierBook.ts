/*
 * Gives a worker three customers, dated deliveries to them and an invitation code for the first
 * factory in the database. Each customer row is created first, because `deliver` builds a delivery
 * from it. Days count back from today, so the book looks equally recent whenever it is seeded.
 */
import type { Account } from '../accounts'
import { addDays, minutesFromNow, today } from '../clock'
import type { Database } from '../database'
import { wholeFen } from '../fields'
import { newDelivery, type RelationFields } from '../routes/supplierBook'

/** The demonstration factory's code for a new supplier. */
export const SUPPLIER_CODE = 'GH7K26'

type Goods = [product: string, spec: string, quantity: number, unit: string, price: number]

/** The worker's customers and deliveries: he also makes parts on a small lathe at home. */
export function seedSupplierBook(db: Database, worker: Account) {
  // `more` replaces the defaults before it, but not `created_at`, which comes after it.
  const customer = (name: string, more: Partial<RelationFields>) =>
    db.insert('supplier_relation', {
      user_id: worker.id,
      bind_type: 'manual',
      factory_id: null,
      entity_type: 'factory',
      entity_name: name,
      contact_name: '',
      contact_phone: '',
      address: '',
      payment_mode: 'credit',
      payment_days: 30,
      ...more,
      created_at: `${addDays(today(), -120)} 09:00:00`,
    })
  // A factory of this name must already exist, or reading its name on the next line throws.
  const former = db.first('factory', { name: '永发五金制品厂' })!
  const bound = customer(former.name, { bind_type: 'invite', factory_id: former.id })
  const workshop = customer('鑫源机械加工部', {
    contact_name: '马老板',
    contact_phone: '13900001208',
    address: '城东工业园 3 号门',
  })
  const neighbour = customer('周师傅', {
    entity_type: 'personal',
    payment_mode: 'full',
    payment_days: 0,
    contact_phone: '13900005566',
  })

  // `paidAfter` counts days from the delivery. 0 means paid on the same day, so it is compared
  // with undefined instead of tested for truth.
  function deliver(to: typeof bound, daysAgo: number, goods: Goods[], paidAfter?: number) {
    const day = addDays(today(), -daysAgo)
    // Prices are in yuan and `fen` is the line's total: 800 pieces at 0.85 give 68000. Ids count
    // from 1 within each delivery.
    const items = goods.map(([product_name, spec, quantity, unit, unit_price], index) => ({
      id: index + 1,
      product_name,
      spec,
      quantity,
      unit,
      unit_price,
      fen: wholeFen(quantity * unit_price * 100),
    }))
    // The spread of `newDelivery` comes first, so that the paid status and the past creation time
    // replace its values.
    db.insert('supplier_delivery', {
      ...newDelivery(to, items, '', day),
      ...(paidAfter !== undefined && {
        status: 'paid',
        paid_at: `${addDays(day, paidAfter)} 10:20:00`,
      }),
      created_at: `${day} 07:40:00`,
    })
  }
  deliver(bound, 96, [['定位销', 'φ8×40', 800, '个', 0.85]], 31)
  deliver(workshop, 74, [['轴套', '45 号钢', 120, '个', 6.5]], 28)
  deliver(workshop, 41, [
    ['轴套', '45 号钢', 150, '个', 6.5],
    ['垫圈', '', 2000, '个', 0.12],
  ])
  deliver(neighbour, 20, [['门轴', '定做', 4, '根', 35]], 0)
  deliver(bound, 12, [['定位销', 'φ8×40', 1200, '个', 0.85]])
  deliver(workshop, 3, [['轴套', '45 号钢', 100, '个', 6.5]])

  db.insert('supplier_invite', {
    factory_id: db.first('factory')!.id,
    code: SUPPLIER_CODE,
    expires_at: minutesFromNow(365 * 24 * 60),
    used_by: null,
    used_at: null,
  })
}
