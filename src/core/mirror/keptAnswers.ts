import { localStore } from '@/platform/device/storage'
import { isNativeApp } from '@/platform/hosts/native'
import { type Answer, type ResponseCache, isFromService, statusOf } from '../http/client'
import { isBusyStatus } from '../http/errors'
import { ANSWERS_TABLE as TABLE, type LocalRows, localRows } from './localDatabase'
import { isStoredSignIn, storedScope } from './scope'
import { isSeeded } from './syncMeta'

/**
 * The native app has no page cache. What the service last said to each question is kept in the encrypted database
 * instead, and stands in when no answer comes: a worker who starts the app without a signal finds his products, his
 * records and his wage. Where there is no database either, page storage has room for what his day needs.
 */
const WORKDAY = new RegExp(
  [
    'worker/products',
    'factory/(config|permissions|records|salaries|group|dispatch-orders/my|borrowing-requests/my|shift-handovers)',
    'independent/(stats|products|places|records|attendance|daily-wages)',
    'bookkeeping/(balance|list|stats|trend)|/borrowing\\?',
    'salary/(my-salary|other-income)|salary-rate/bindings',
    'attendance/(today|rules|records)',
  ].join('|'),
)
/** In characters, of the five million that a page may store. */
const LONGEST = 250_000

interface KeptAnswer {
  askedAt: number
  updatedAt: number
  data: unknown
}

/** The copy of the tables has its own way of being kept, and a health check that a copy answers is worth nothing. */
const NOT_KEPT = /\/(sync|health|logs)(\/|\?|$)/

/** On a weak signal people wait so long for what is new; longer where the copy lacks what they have just entered. */
const PATIENCE_MS = 3000
const LONGER_MS = 5000

const LAST_WRITE = 'tlx_last_write'
const isOvertaken = ({ askedAt }: Pick<KeptAnswer, 'askedAt'>) =>
  askedAt <= (Number(localStore.get(LAST_WRITE)) || 0)

function noteWrite() {
  localStore.set(LAST_WRITE, String(Date.now()))
  late.clear()
}

const codeOf = ({ data }: Answer) => (Object(data) as { code?: unknown }).code

/** Anything else, such as the page of a Wi-Fi portal or an apology, is worth less than a copy. */
const isBetter = (answer: Answer) => isFromService(answer) && !isBusyStatus(statusOf(answer))
const isWorthKeeping = (answer: Answer) =>
  answer.status === 200 && [0, 200].includes(codeOf(answer) as number)
/** Whoever may not see something any more doesn't find it on his phone either. */
const isWithdrawn = (answer: Answer) => isBetter(answer) && [403, 404].includes(statusOf(answer))

const after = (ms: number) => new Promise<undefined>((resolve) => setTimeout(resolve, ms))

/** Answers that came after a copy had been shown: whoever asks again gets them without another wait. */
const late = new Map<string, Answer>()
const LATE_LIFE_MS = 20_000

/** One that was asked for before the last entry would hide it: the page then has to ask anew. */
function handLater(question: string, answer: Answer, isOld: boolean) {
  if (!isBetter(answer)) return
  if (!isOld) {
    late.set(question, answer)
    setTimeout(() => late.delete(question), LATE_LIFE_MS)
  }
  window.dispatchEvent(new Event('late-answer'))
}

/** The service's answer to a question, or the last one that it gave. */
export const answerOrCopy: ResponseCache = async ({ method, address, token }, ask) => {
  if (NOT_KEPT.test(address) || !token) return ask()
  if (method !== 'GET') {
    noteWrite()
    const answer = await ask()
    // What was asked for meanwhile may lack it as well.
    noteWrite()
    if (isWorthKeeping(answer)) await takeIn(address, answer).catch(() => undefined)
    return answer
  }
  const question = `${token} ${address}`
  const known = late.get(question)
  late.delete(question)
  if (known) return known

  const db = localRows()
  const askedAt = Date.now()
  const asked = ask()
  void asked.then((answer) => {
    if (isWorthKeeping(answer))
      void keep(db, address, token, { askedAt, updatedAt: askedAt, data: answer.data })
    else if (isWithdrawn(answer)) void db.delete(TABLE, address).catch(() => undefined)
  })
  const soon = await Promise.race([asked, after(PATIENCE_MS)])
  if (soon && isBetter(soon)) return soon
  const copy = await db.get<KeptAnswer>(TABLE, address).catch(() => undefined)
  if (!copy) return asked
  const better = soon ?? (isOvertaken(copy) ? await Promise.race([asked, after(LONGER_MS)]) : undefined)
  if (better && isBetter(better)) return better
  if (!better) void asked.then((answer) => handLater(question, answer, isOvertaken({ askedAt })))
  return copyAsAnswer(copy)
}

function copyAsAnswer(copy: KeptAnswer): Answer {
  const headers = new Headers({ 'X-Kept-Copy': String(copy.askedAt) })
  if (isOvertaken(copy)) headers.set('X-Kept-Overtaken', '1')
  return { status: 200, headers, data: copy.data }
}

let tidied: Promise<unknown> | undefined

/** Whoever has signed out meanwhile leaves nothing behind. */
async function keep(db: LocalRows, address: string, token: string, answer: KeptAnswer) {
  if (!isNativeApp()) {
    if (!WORKDAY.test(address) || JSON.stringify(answer.data).length > LONGEST) return
    await (tidied ??= forgetOldAnswers(db))
  }
  if (isStoredSignIn(token) && storedScope().database === db.scope.database)
    await db.upsert(TABLE, address, answer).catch(() => undefined)
}

/** Where rows are mirrored that are written to these addresses. */
const TABLES: Record<string, string> = {
  '/factory/records': 'factory_records',
  '/factory/products': 'factory_products',
  '/factory/purchases': 'factory_purchases',
  '/factory/sales': 'factory_sales',
  '/factory/borrowing-requests': 'factory_borrowing_requests',
}

/**
 * What the service has accepted stands in this device's own lists at once, also when the line is gone right afterwards:
 * whoever misses it enters it again. The change feed brings the row itself.
 */
async function takeIn(address: string, { data }: Answer) {
  const [, path = '', id] = /(\/factory\/[a-z-]+)(?:\/(\d+))?(?:\?|$)/.exec(address) ?? []
  const table = TABLES[path]
  const row = Object((data as { data?: unknown }).data) as { id?: number | string }
  const db = localRows()
  if (!table || row.id == null || !(await isSeeded(table, db))) return
  // A deletion is answered with the number alone.
  if (id && Object.keys(row).length === 1) await db.delete(table, id)
  else await db.upsert(table, row.id, { ...(await db.get(table, row.id)), ...row })
}

const LIFE_MS = 40 * 86_400_000

/** Each day brings new questions; nobody asks the old ones again. */
export const forgetOldAnswers = (db = localRows()) => db.clear(TABLE, Date.now() - LIFE_MS)
