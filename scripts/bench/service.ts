import { addDays, today } from '../../service/clock'
import { createService } from '../../service/app'
import { anyKind, type Database, type Fields, openDatabase } from '../../service/database'
import { NEW_ACCOUNT } from '../../service/accounts'
import { seed } from '../../service/seed/seed'
import { DEMO_ACCOUNTS, demoPassword } from '../../service/settings'

const PEOPLE = 150
/** What such a factory writes down on a day. */
const DAILY = { output: 137, moves: 68, sales: 7, orders: 5 }
const YEARS = 730
const ROUNDS = 40

/** What people open all day, and what it may read: never the years behind it. */
const QUESTIONS: [title: string, who: 'boss' | 'worker', path: string][] = [
  ['dashboard', 'boss', '/factory/dashboard'],
  ['payroll report', 'boss', `/salary/report?month=${today().slice(0, 7)}`],
  ["worker's estimate", 'worker', `/salary/my-salary?month=${today().slice(0, 7)}`],
  ["worker's day", 'worker', '/factory/records/today'],
  ['page of the mirror', 'boss', '/sync/snapshot?layer=L3&table=factory_records&limit=200'],
  ['changes for a mirror', 'boss', '/sync/changes?cursor=0&limit=200'],
  ['records', 'boss', '/factory/records?page=1&pageSize=20'],
  ["worker's records", 'worker', `/factory/records?month=${today().slice(0, 7)}`],
  ['work orders', 'boss', '/factory/dispatch-orders?page=1'],
  ["worker's orders", 'worker', '/factory/dispatch-orders/my'],
  ['stock movements', 'boss', '/factory/inventory/logs?page=1&pageSize=20'],
  ['sales', 'boss', '/factory/sales?page=1'],
  ['purchases', 'boss', '/factory/purchases?page=1'],
  ["a month's figures", 'boss', `/reports-v2/overview?month=${today().slice(0, 7)}`],
  ['output by the day', 'boss', `/reports-v2/production/daily?month=${today().slice(0, 7)}`],
  ['what is due', 'boss', '/factory/settlement-reminders?days=7'],
  ['what went wrong', 'boss', `/reports-v2/production/anomalies?month=${today().slice(0, 7)}`],
]

/** Lengthens the demonstration factory's history to so many days, with the people of a larger one. */
function grow(db: Database, days: number) {
  const { id: factory_id } = db.first('factory')!
  const keep = (kind: string, fields: Fields) => db.insert(anyKind(kind), { factory_id, ...fields })
  const sample = (kind: string) => db.first(anyKind(kind), { factory_id })!
  const [output, move, sale, order, warehouse] = [
    'output',
    'inventory_log',
    'sale',
    'dispatch_order',
    'warehouse',
  ].map(sample)
  const products = db.find('product', { factory_id })
  const workers = Array.from({ length: PEOPLE }, (_, index) =>
    keep('account', {
      ...NEW_ACCOUNT,
      factory_role: 'worker',
      username: `工人${index}`,
      nickname: `工人${index}`,
      share_code: `B${index}`,
    }),
  )
  const copy = (row: Fields | undefined, changes: Fields) => ({ ...row, id: undefined, ...changes })
  for (let ago = days; ago > 0; ago--) {
    const day = addDays(today(), -ago)
    const created_at = `${day} 17:00:00`
    for (let index = 0; index < DAILY.output; index++) {
      const { id: user_id, nickname: user_name } = workers[(index + ago) % PEOPLE]!
      const { id: product_id, name: product_name } = products[(index * 7 + ago) % products.length]!
      const made = {
        user_id,
        user_name,
        product_id,
        product_name,
        work_date: day,
        salary_month: day.slice(0, 7),
      }
      keep('output', copy(output, { ...made, work_time: `${day}T17:00`, created_at }))
    }
    for (let index = 0; index < DAILY.moves; index++)
      keep(
        'inventory_log',
        copy(move, {
          material_id: products[index % products.length]!.id,
          warehouse_id: warehouse!.id,
          created_at,
        }),
      )
    for (let index = 0; index < DAILY.orders; index++) {
      const assignee_id = workers[(index + ago) % PEOPLE]!.id
      keep('dispatch_order', copy(order, { assignee_id, status: 'completed', created_at }))
    }
    for (let index = 0; index < DAILY.sales; index++) {
      const terms = {
        payment_mode: 'credit',
        payment_days: 30,
        due_date: addDays(day, 30),
        settled_at: created_at,
      }
      const { id: trade_id, total: amount } = keep(
        'sale',
        copy(sale, { ...terms, sale_date: day, created_at }),
      )
      keep('receipt', { trade_id, amount, receipt_date: day, created_at })
    }
  }
}

async function factoryOf(days: number) {
  const db = openDatabase(':memory:')
  db.atomically(() => {
    seed(db)
    grow(db, days)
  })
  const service = createService({ file: db.copy() })
  db.close()
  const request = async (path: string, token = '', body?: Fields) => {
    const headers = { 'content-type': 'application/json', authorization: `Bearer ${token}` }
    const asked = { method: body ? 'POST' : 'GET', headers, body: body && JSON.stringify(body) }
    const answer = await service.fetch(new Request(`http://localhost/api${path}`, asked))
    if (!answer.ok) throw new Error(`${path}: ${await answer.text()}`)
    return answer.json()
  }
  const signIn = async (wanted: string) => {
    const { phone } = DEMO_ACCOUNTS.find((person) => 'role' in person && person.role === wanted)!
    return (await request('/independent/login-by-id', '', { id: phone, password: demoPassword() })).data.token
  }
  const tokens = { boss: await signIn('boss'), worker: await signIn('worker') }
  return async (who: 'boss' | 'worker', path: string) => {
    const start = performance.now()
    await request(path, tokens[who])
    return performance.now() - start
  }
}

/** What each answer takes after two years, and after a tenth of them. The best of many rounds: a busy machine is not the service. */
export async function yearsAgainstMonths() {
  const [long, short] = [await factoryOf(YEARS), await factoryOf(YEARS / 10)]
  const results = []
  for (const [title, who, path] of QUESTIONS) {
    const best = [Infinity, Infinity]
    for (let round = 0; round < ROUNDS; round++) {
      best[0] = Math.min(best[0]!, await long(who, path))
      best[1] = Math.min(best[1]!, await short(who, path))
    }
    results.push({ title, ours: best[0]!, bare: best[1]! })
  }
  return results
}
