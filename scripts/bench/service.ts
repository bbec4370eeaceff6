import { createService } from '../../service/app'
import { addDays, today } from '../../service/clock'
import type { Fields } from '../../service/database'
import { DEMO_ACCOUNTS, demoPassword } from '../../service/settings'
import { factoryAfter } from './factory'

const ROUNDS = 40
/** The last complete month. The current one may have hardly any data yet. */
const MONTH = addDays(`${today().slice(0, 7)}-01`, -1).slice(0, 7)

/** Requests that users send all day. They must not get slower with years of older data. */
const REQUESTS: [title: string, who: 'boss' | 'worker', path: string][] = [
  ['dashboard', 'boss', '/factory/dashboard'],
  ['payroll report', 'boss', `/salary/report?month=${MONTH}`],
  ["worker's estimate", 'worker', `/salary/my-salary?month=${MONTH}`],
  ["worker's day", 'worker', '/factory/records/today'],
  ['page of the mirror', 'boss', '/sync/snapshot?layer=L3&table=factory_records&limit=200'],
  ['changes for a mirror', 'boss', '/sync/changes?cursor=0&limit=200'],
  ['records', 'boss', '/factory/records?page=1&pageSize=20'],
  ["worker's records", 'worker', `/factory/records?month=${MONTH}`],
  ['work orders', 'boss', '/factory/dispatch-orders?page=1'],
  ["worker's orders", 'worker', '/factory/dispatch-orders/my'],
  ['stock movements', 'boss', '/factory/inventory/logs?page=1&pageSize=20'],
  ['sales', 'boss', '/factory/sales?page=1'],
  ['purchases', 'boss', '/factory/purchases?page=1'],
  ["a month's figures", 'boss', `/reports-v2/overview?month=${MONTH}`],
  ['output by the day', 'boss', `/reports-v2/production/daily?month=${MONTH}`],
  ['what is due', 'boss', '/factory/settlement-reminders?days=7'],
  ['what went wrong', 'boss', `/reports-v2/production/anomalies?month=${MONTH}`],
]

/** The longest lists that pages load at once, with the same parameters. */
const LISTS: [title: string, path: string][] = [
  ['products', '/factory/products'],
  ['staff', '/factory/staff'],
  ['stock', '/factory/inventory'],
  ['materials', '/factory/materials'],
  ['terms of payment', '/account-periods/ledger?type=receivable'],
]

async function factoryOf(days: number) {
  const db = factoryAfter(days)
  const service = createService({ file: db.copy() })
  db.close()
  const request = async (path: string, token = '', body?: Fields, more = {}) => {
    const headers = { 'content-type': 'application/json', authorization: `Bearer ${token}`, ...more }
    const options = { method: body ? 'POST' : 'GET', headers, body: body && JSON.stringify(body) }
    const answer = await service.fetch(new Request(`http://localhost/api${path}`, options))
    if (!answer.ok) throw new Error(`${path}: ${await answer.text()}`)
    return answer
  }
  const signIn = async (wanted: string) => {
    const { phone } = DEMO_ACCOUNTS.find((person) => 'role' in person && person.role === wanted)!
    return (
      await (await request('/independent/login-by-id', '', { id: phone, password: demoPassword() })).json()
    ).data.token
  }
  const tokens = { boss: await signIn('boss'), worker: await signIn('worker') }
  return {
    async time(who: 'boss' | 'worker', path: string) {
      const start = performance.now()
      await (await request(path, tokens[who])).json()
      return performance.now() - start
    },
    /** The compressed size of a response. */
    async kilobytes(path: string) {
      const answer = await request(path, tokens.boss, undefined, { 'accept-encoding': 'gzip' })
      return (await answer.arrayBuffer()).byteLength / 1000
    },
  }
}

/**
 * Measures each request with this many days of history and with a tenth of them. The best of many rounds
 * counts, because slower ones are due to other load on the machine. Also returns the sizes of the longest
 * lists.
 */
export async function yearsAgainstMonths(days: number) {
  const [long, short] = [await factoryOf(days), await factoryOf(days / 10)]
  const times = []
  for (const [title, who, path] of REQUESTS) {
    const best = [Infinity, Infinity]
    for (let round = 0; round < ROUNDS; round++) {
      best[0] = Math.min(best[0]!, await long.time(who, path))
      best[1] = Math.min(best[1]!, await short.time(who, path))
    }
    times.push({ title, ours: best[0]!, bare: best[1]! })
  }
  const lists = []
  for (const [title, path] of LISTS) lists.push({ title, kilobytes: await long.kilobytes(path) })
  return { times, lists }
}
