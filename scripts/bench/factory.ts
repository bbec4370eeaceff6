/*
 * Builds a large factory in memory by multiplying the rows of a small seeded one. It first fills
 * up people, products and materials, then adds the paid salaries of past months, and finally walks
 * through the days from the oldest to yesterday. This order matters, because later rows refer to
 * the ids and names of earlier ones. People and goods are assigned by rotating through the lists,
 * so the daily rows are spread in a fixed pattern.
 */
import { addDays, monthsBetween, today } from '../../service/clock'
import { anyKind, type Database, type Fields, openDatabase, type Row } from '../../service/database'
import { without } from '../../service/fields'
import { seed } from '../../service/seed/seed'
import { seededNumbers } from '../../service/seed/steadyNumbers'

const PEOPLE = 150
const [PRODUCTS, MATERIALS] = [600, 200]
/** Records per day in a factory of this size. */
const DAILY = { output: 137, moves: 68, sales: 7, orders: 5, ownWork: 10 }
/** Days until customers pay. */
const DAYS_OWED = 60

/**
 * Returns a database with the demonstration factory, enlarged to 150 people and with this many days of
 * history.
 */
export function factoryAfter(days: number): Database {
  const db = openDatabase(':memory:')
  // Seeding has to come first: `grow` takes the factory and its sample rows from there, and would
  // fail without them.
  db.atomically(() => {
    seed(db)
    grow(db, days)
  })
  return db
}

function grow(db: Database, days: number) {
  const { id: factory_id } = db.first('factory')!
  // Adds the factory to each row. Fields passed in come last and win over it.
  const insert = (kind: string, fields: Fields) => db.insert(anyKind(kind), { factory_id, ...fields })
  const sample = (kind: string) => db.first(anyKind(kind), { factory_id })!
  /** Copies a row with some changes. */
  const copy = (row: Row<Fields>, changes: Fields) => ({ ...without(row, 'id'), ...changes })
  const [output, move, sale] = [sample('output'), sample('inventory_log'), sample('sale')]
  const [order, warehouse] = [sample('dispatch_order'), sample('warehouse')]

  /** Returns all rows of a kind, after adding copies until there are `count`. */
  const fill = (
    kind: string,
    count: number,
    where: Fields,
    named: (name: string, number: number) => Fields,
  ) => {
    // Existing rows count towards the total: with 4 of them and a `count` of 600, 596 copies are
    // added, numbered 4 to 599. At least one must exist to copy from. If there are already more
    // than `count`, none is added and all are returned.
    const samples = db.find(anyKind(kind), { factory_id, ...where })
    const more = Array.from({ length: count - samples.length }, (_, index) => {
      const template = samples[index % samples.length]!
      return insert(
        kind,
        copy(template, named(String(template.name ?? template.nickname), samples.length + index)),
      )
    })
    return [...samples, ...more]
  }
  const workers = fill('account', PEOPLE, { factory_role: 'worker' }, (name, number) => ({
    username: `工人${number}`,
    nickname: `${name}${number}`,
    phone: String(13_700_000_000 + number),
    share_code: `B${number}`,
  }))
  const chance = seededNumbers(1)
  const articles = (name: string, number: number) => ({
    name: `${name.split(' ')[0]!} ${chance(10, 900)}×${chance(10, 90)}`,
    code: `N${number}`,
    specification: `${chance(1, 40) / 10}mm`,
    unit_price: chance(5, 900) / 100,
  })
  const products = fill('product', PRODUCTS, {}, articles)
  const materials = fill('material', MATERIALS, {}, articles)
  const stored = sample('inventory')
  // Products and materials share the `material_id` column of the stock. Those that already have a
  // stock row keep it, so none gets a second one.
  for (const { id: material_id } of [...products, ...materials])
    if (!db.first('inventory', { factory_id, material_id }))
      insert(
        'inventory',
        copy(stored, { material_id, quantity: chance(0, 9000), unit_cost: chance(2, 600) / 100 }),
      )

  /** All workers have been paid for the past months. */
  const [statement, lines] = [sample('salary'), sample('paid_lines')]
  const paidMonth = String(statement.salary_month)
  // The range ends 31 days ago, and its last month is dropped too, so this loop adds no paid
  // salary for the most recent time.
  for (const salary_month of monthsBetween(addDays(today(), -days), addDays(today(), -31)).slice(0, -1))
    for (const { id: user_id } of workers) {
      // Moves the lines to another month by replacing its text wherever it occurs, also inside
      // nested dates: with a sample of 2026-01, 2026-01-15 becomes 2025-03-15 for March 2025.
      const inMonth = JSON.parse(JSON.stringify(lines).replaceAll(paidMonth, salary_month)) as Row<Fields>
      // The 28th exists in each month, February included.
      const day = `${salary_month}-28 17:00:00`
      insert(
        'salary',
        copy(statement, { user_id, salary_month, status: 'paid', paid_at: day, created_at: day }),
      )
      insert('paid_lines', copy(inMonth, { user_id, salary_month }))
    }
  /** A record of an independent worker. */
  const ownWork = db.first('work_record')!

  // Stops at 1, so today gets no rows here.
  for (let ago = days; ago > 0; ago--) {
    const day = addDays(today(), -ago)
    const created_at = `${day} 17:00:00`
    for (let index = 0; index < DAILY.ownWork; index++)
      db.insert('work_record', { ...without(ownWork, 'id'), work_date: day, created_at })
    for (let index = 0; index < DAILY.output; index++) {
      // The first worker shifts by one each day. With 137 records for 150 people, nobody has two
      // on one day, and 13 have none.
      const { id: user_id, nickname: user_name } = workers[(index + ago) % PEOPLE]!
      // As 7 and 600 share no divisor, the 137 records of a day name different products. With
      // `index` 100 and `ago` 3, it is number 703 % 600 = 103.
      const { id: product_id, name: product_name } = products[(index * 7 + ago) % products.length]!
      const made = {
        user_id,
        user_name,
        product_id,
        product_name,
        work_date: day,
        salary_month: day.slice(0, 7),
      }
      insert('output', copy(output, { ...made, work_time: `${day}T17:00`, created_at }))
    }
    // The moves return to the same 68 products each day, so each of these gets a long history: 730
    // moves in two years.
    for (let index = 0; index < DAILY.moves; index++)
      insert(
        'inventory_log',
        copy(move, {
          material_id: products[index % products.length]!.id,
          warehouse_id: warehouse.id,
          created_at,
        }),
      )
    for (let index = 0; index < DAILY.orders; index++) {
      const assignee_id = workers[(index + ago) % PEOPLE]!.id
      insert('dispatch_order', copy(order, { assignee_id, status: 'completed', created_at }))
    }
    for (let index = 0; index < DAILY.sales; index++) {
      // A sale from 61 days ago is paid; one from 60 days ago falls due today and is still open.
      // That leaves 60 × 7 = 420 open sales in a longer history.
      const isPaid = ago > DAYS_OWED
      const terms = {
        payment_mode: 'credit',
        payment_days: DAYS_OWED,
        due_date: addDays(day, DAYS_OWED),
        settled_at: isPaid ? created_at : null,
      }
      // The receipt takes its amount from the inserted sale, so it covers exactly that sale's
      // total.
      const { id: trade_id, total: amount } = insert(
        'sale',
        copy(sale, { ...terms, sale_date: day, created_at }),
      )
      if (isPaid) insert('receipt', { trade_id, amount, receipt_date: day, created_at })
    }
  }
}
