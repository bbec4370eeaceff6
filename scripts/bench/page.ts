/*
 * Defines two benchmarks for a browser page and puts them on `window.bench`, so that they can be
 * called from outside the module. Each signs in, prepares stored data, and hands two timed
 * functions to `ratio`: the application's own path and a plainer way to do similar work. The
 * preparation stays outside the timed part. The application's path throws on an unexpected result,
 * so a run that did the wrong work gives no figures.
 */
import { connectClient, httpClient } from '@/core/http/client'
import { localRows, OUTBOX_TABLE } from '@/core/mirror/localDatabase'
import { records } from '@/core/mirror/lists'
import { storedScope } from '@/core/mirror/scope'
import { writeSyncMeta } from '@/core/mirror/syncMeta'
import { flushOutbox, listOutboxItems, newOutboxKey, outboxRequest } from '@/core/outbox/outbox'
import { forgetStores } from '@/core/stores/defineStore'
import { callNativePlugin } from '../../src/platform/hosts/native'

const ROUNDS = 5

/**
 * Compares the median times of two functions. They run alternately, so that other load on the machine affects
 * both. The first round only warms up.
 */
async function ratio(ours: () => Promise<number>, bare: () => Promise<number>) {
  const rounds: [number, number][] = []
  // With ROUNDS at 5 this collects six pairs. Without the first, five remain, and the median is
  // the third after sorting.
  for (let round = 0; round <= ROUNDS; round++) rounds.push([await ours(), await bare()])
  const median = (times: number[]) => times.sort((a, b) => a - b)[Math.floor(times.length / 2)]!
  const [ourTime, bareTime] = [0, 1].map((each) => median(rounds.slice(1).map((round) => round[each]!)))
  return { ours: ourTime!, bare: bareTime!, ratio: ourTime! / bareTime! }
}

async function timed(work: () => Promise<unknown>) {
  const start = performance.now()
  await work()
  return performance.now() - start
}

async function signIn(id: string, password: string) {
  // The token is a function, so the client can pick up the one stored below without being
  // connected again.
  connectClient({
    session: { token: () => localStorage.getItem('token') ?? '', expire: () => undefined },
    notify: console.warn,
  })
  const { token, user } = await httpClient.post<{ token: string; user: object }>('/independent/login-by-id', {
    id,
    password,
  })
  localStorage.setItem('token', token)
  localStorage.setItem('userInfo', JSON.stringify(user))
}

const WRITES = 1000
const url = '/memos'
const memo = (number: number) => ({ title: '备忘', content: `第 ${number} 条`, tags: [] })

/** Returns a write as the outbox stores it without a connection. */
async function waitingWrite() {
  const unreachable = { request: () => Promise.reject(new Error('没有网络')) }
  await outboxRequest({ domain: 'memos.create', url, data: memo(0), http: unreachable }).catch(
    () => undefined,
  )
  // The item must be read while it still waits, because the flush then sends it.
  const [item] = await listOutboxItems()
  await flushOutbox()
  return item!
}

/** Compares flushing the outbox with sending the same requests one after another. */
export async function flushAgainstRequests(id: string, password: string) {
  await signIn(id, password)
  const template = await waitingWrite()
  const storageKey = `tlx-outbox-v1:${template.scope.copy}:${OUTBOX_TABLE}`

  async function flush() {
    const waiting = Array.from({ length: WRITES }, (_, number) => {
      const idempotencyKey = newOutboxKey()
      const payload = { ...template.payload, data: memo(number) }
      // Each copy needs its own key. With the template's key, `Object.fromEntries` would merge all
      // copies into one entry.
      return [idempotencyKey, { ...template, idempotencyKey, payload, _pk: idempotencyKey }]
    })
    // Replaces whatever the table held, so each round starts with exactly WRITES entries.
    localStorage.setItem(storageKey, JSON.stringify(Object.fromEntries(waiting)))
    // The page checks at intervals for writes that another window has stored.
    await new Promise((resolve) => setTimeout(resolve, 100))
    return timed(async () => {
      const { flushed } = await flushOutbox()
      if (flushed !== WRITES) throw new Error(`Only ${flushed} writes were sent`)
    })
  }
  const requests = () =>
    timed(async () => {
      // Waits for each answer before sending the next request.
      for (let number = 0; number < WRITES; number++)
        await httpClient.post(url, memo(number), { idempotencyKey: newOutboxKey() })
    })
  return ratio(flush, requests)
}

const ROWS = 10_000
const TABLE = 'factory_records'

/** Compares reading the first page of a long list with the plain query of the same table. */
export async function listAgainstQuery(id: string, password: string) {
  await signIn(id, password)
  forgetStores()
  const db = localRows()
  const { list } = await httpClient.get<{ list: object[] }>('/factory/records', { params: { pageSize: 100 } })
  // Repeats the loaded rows under new ids. With 100 rows, id 101 gets the content of `list[1]`. An
  // empty list would give rows with nothing but an id.
  const rowOf = (id: number) => ({ ...list[id % list.length], id })
  await db.upsertAll(
    TABLE,
    Array.from({ length: ROWS }, (_, index) => [index + 1, rowOf(index + 1)]),
  )
  await writeSyncMeta(`snapshot_seeded_${TABLE}`, '1', db)
  await writeSyncMeta(`snapshot_since_${TABLE}`, '', db)

  const firstPage = () =>
    timed(async () => {
      // The second argument rejects, so the benchmark fails unless the local rows answer.
      const page = await records({}, () => Promise.reject(new Error('The service was asked')))
      if (Array.isArray(page) || page.total !== ROWS || page.list.length !== 20) throw new Error('Wrong page')
    })
  // Has no limit, so it fetches all rows of the table with their JSON still as text, while
  // `firstPage` ends up with 20.
  const query = () =>
    timed(() =>
      callNativePlugin('CapacitorSQLite', 'query', {
        database: storedScope().database,
        statement: 'SELECT pk, row_json FROM local_rows WHERE table_name = ? ORDER BY updated_at',
        values: [TABLE],
      }),
    )
  return ratio(firstPage, query)
}

Object.assign(window, { bench: { flushAgainstRequests, listAgainstQuery } })
