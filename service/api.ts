import { createHash, randomUUID } from 'node:crypto'
import { type Context, Hono } from 'hono'
import { compress } from 'hono/compress'
import { changesOfEdit, isReason } from '../src/core/edits'
import { type Account, isOperator, type SessionFields, sessionOf } from './accounts'
import type { Database, Fields, Kind, Kinds, Row } from './database'
import { timestamp, today } from './clock'
import { text, without } from './fields'
import { isAboutOneself, mayDo, type Right, rightsTo } from './permissions'
import { checkSnapshot, conflict, Refusal, refuse } from './refusal'

/** A phone may have been without a connection for this long; what comes later needs the right to enter the past. */
export const DAYS_LATE = 31

/** Fields that are called otherwise in a request than in the row that they change. */
const STORED_AS: Record<string, string> = {
  name: 'nickname',
  role: 'factory_role',
  groupId: 'group_id',
  role_id: 'custom_role_id',
  amount: 'fen',
}

/** One request, as a handler sees it. */
export class Ask {
  readonly params: Record<string, string>
  readonly query: Record<string, string>
  readonly headers: Headers
  /** Method and path, as in "PUT /api/memos/7". */
  readonly address: string
  /** The sign-in that the request came with. */
  readonly session?: Row<SessionFields>
  /** Who asks; absent when an open address is asked without a sign-in. */
  readonly account?: Account

  constructor(
    readonly db: Database,
    { req }: Context,
    readonly body: Fields,
  ) {
    this.params = req.param()
    this.query = req.query()
    this.headers = req.raw.headers
    this.address = `${req.method} ${req.path}`
    const token = /^Bearer\s+(.+)$/i.exec(this.headers.get('authorization') ?? '')?.[1]?.trim()
    this.session = token ? sessionOf(db, token) : undefined
    this.account = this.session && db.get('account', this.session.user_id)
  }

  /** The number in the address: "/places/:id". */
  get id() {
    return Number(this.params.id)
  }

  get user(): Account {
    return this.account ?? refuse('登录已过期，请重新登录', 401)
  }

  /** When the asker entered what he sends: it may have waited on his phone for a connection. */
  get enteredAt() {
    return timestamp(new Date(this.enteredMs))
  }
  get enteredMs() {
    return this.waitedSince ?? Date.now()
  }
  get hasWaited() {
    return this.waitedSince !== undefined
  }

  /** Whether it has waited for longer than a phone may be without a connection: then it counts as entered now. */
  get isTooLate() {
    const moment = Number(this.query.entered_at)
    return moment > 0 && moment <= Date.now() - DAYS_LATE * 86_400_000
  }

  /** The same, only of what has waited, and not for too long. */
  private get waitedSince() {
    const moment = Number(this.query.entered_at)
    return moment > 0 && moment <= Date.now() && !this.isTooLate ? moment : undefined
  }

  /**
   * The request as if it had arrived when it was entered, by whoever the asker was then. For work that somebody did: what
   * was changed since must not cost him his wage.
   */
  get inTime(): Ask {
    const account = this.account && this.asEntered('account', this.account)
    return Object.create(this, { account: { value: account } }) as Ask
  }

  /** The same request after the asker has become somebody else, such as a member. */
  as(account: Account): Ask {
    return Object.create(this, { account: { value: account } }) as Ask
  }

  /** A row as it stood when the request was entered, also when it has been removed since. */
  rowThen<K extends Kind>(kind: K, id: number): Row<Kinds[K]> | undefined {
    return this.waitedSince ? this.db.asOf(kind, id, this.waitedSince) : this.db.get(kind, id)
  }
  asEntered<K extends Kind>(kind: K, row: Row<Kinds[K]>): Row<Kinds[K]> {
    return this.rowThen(kind, row.id) ?? row
  }

  /** Whether somebody has said something newer about a field of the row since this was entered: the newest word holds. */
  isOverruled({ id }: { id: number }, ...fields: string[]) {
    if (!this.waitedSince) return false
    const later = this.db.saidAfter(id, this.waitedSince)
    return fields.some((field) => later.includes(field))
  }

  /**
   * An edit with nothing but the fields that it changes. If it has waited, it gives way to whatever was said of the same
   * since.
   */
  get stillSaid(): Ask {
    const id = Number(/\/(\d+)(\/[a-z-]+)?$/.exec(this.address)?.[1])
    const isOverruled = (name: string) =>
      Boolean(id) && !isReason(name) && this.isOverruled({ id }, name, STORED_AS[name] ?? name)
    const standing = (fields: unknown) =>
      Object.fromEntries(Object.entries(Object(fields) as Fields).filter(([name]) => !isOverruled(name)))
    const { expected_snapshot: seen } = this.body
    const body = {
      ...standing(changesOfEdit(this.body)),
      ...(seen ? { expected_snapshot: standing(seen) } : {}),
    }
    return Object.create(this, { body: { value: body } }) as Ask
  }

  /** Refuses an edit of what somebody else has changed since the asker saw it. */
  needUnchanged(shown: object) {
    checkSnapshot(shown, this.body.expected_snapshot, this.body)
  }

  /** Whoever deletes a row means it as he saw it. Corrected meanwhile, it is another one, which must not go unseen. */
  needSeen(row: { id: number }, shown: object = row) {
    checkSnapshot(shown, this.body.expected_snapshot)
    if (this.waitedSince && this.db.saidAfter(row.id, this.waitedSince).length) conflict(shown, {})
  }

  /** The factory the asker belongs to. */
  get factoryId(): number {
    const { factory_id } = this.user
    // What waited is for the factory that it was entered for.
    const meant = this.query.entered_for
    if (meant && Number(meant) !== factory_id) refuse('您已不在这家工厂，这笔没有入账', 403)
    return factory_id ?? refuse('非工厂用户', 403)
  }

  /** The client's name for what it sends; a write that comes again bears the same. */
  get writeKey() {
    return this.headers.get('idempotency-key')?.trim() || text(this.body.idempotency_key, 'remark')
  }

  /** Tells this write from any other, without telling what it holds. */
  get writeDigest() {
    const body = without(this.body, 'idempotency_key', 'idempotencyKey')
    return createHash('sha256')
      .update(JSON.stringify([this.writeKey, this.address, body]))
      .digest('hex')
  }

  /**
   * A member's work belongs to his factory, also when the phone that he enters it on doesn't know yet that he has joined. What
   * was kept without a line stays in the book that it was entered for.
   */
  needOwnWork() {
    if (this.user.factory_id && !this.hasWaited)
      refuse('您已加入工厂，这笔没有记入个人账本，请在工厂首页报工')
  }

  may(...rights: Right[]) {
    return mayDo(this.db, this.user, ...rights)
  }

  /** Refuses anyone without one of these rights. */
  demand(...rights: Right[]) {
    if (!this.factoryId || !this.may(...rights)) refuse('没有权限进行此操作', 403)
  }
}

export type Handler = (ask: Ask) => unknown

/** What a request may carry at most, in bytes: anybody's, and that of an address for signed-in people. */
const MOST = { open: 64_000, signedIn: 2_000_000 }

/** Stops reading where it is too much, whatever length the request claims. */
async function readText({ body }: Request, most: number) {
  const parts: Uint8Array[] = []
  let size = 0
  for await (const part of (body ?? []) as AsyncIterable<Uint8Array>) {
    size += part.length
    if (size > most) refuse('提交的内容太大', 413)
    parts.push(part)
  }
  return Buffer.concat(parts).toString()
}

/** Nothing that people enter is nested so deep, and the database takes no more than a thousand levels. */
const isDeep = (value: unknown, levels = 50): boolean =>
  value !== null &&
  typeof value === 'object' &&
  (levels === 0 || Object.values(value).some((each) => isDeep(each, levels - 1)))

async function readBody(request: Request, most: number): Promise<Fields> {
  const text = await readText(request, most)
  if (!text.trim()) return {}
  try {
    const body: unknown = JSON.parse(text)
    if (body && typeof body === 'object' && !Array.isArray(body) && !isDeep(body)) return body as Fields
  } catch {
    // told below, like any other body that is no record
  }
  return refuse('请求内容格式不正确')
}

/** All that an account can do whose password somebody else has chosen: choose its own, or leave. */
const BEFORE_OWN_PASSWORD = [
  'GET /api/independent/account-security',
  'POST /api/independent/change-password',
  'POST /api/independent/set-password',
]

/** What only the people who run the service may ask, whichever file answers it. */
const FOR_OPERATORS = /^\/(admin|logs|support-tickets)(\/|$)/

/**
 * Declares what the service answers. A handler gives the answer's data, or throws a `Refusal`:
 *
 *     api.get('/factory/products/:id', (ask) => ask.db.get('product', ask.id) ?? refuse('产品不存在', 404))
 *
 * The asker is signed in unless the address is declared with `open`, and holds one of the rights that the table of rights
 * (`core/model/people/rights.ts`) ties to the address. `:id` stands for digits only, so "/products/low"
 * and "/products/:id" never get in each other's way. Every write is one transaction, together with its remembered answer.
 */
export class Api {
  private readonly router = new Hono()
  /** All that is answered, with the rights of which the asker needs one. */
  readonly addresses: { method: string; path: string; rights: Right[] }[] = []
  readonly get = this.declare('GET')
  readonly post = this.declare('POST')
  readonly put = this.declare('PUT')
  readonly patch = this.declare('PATCH')
  readonly delete = this.declare('DELETE')

  constructor(readonly db: Database) {
    this.router.use(compress())
    this.router.use(async (context, next) => {
      await next()
      context.header('x-request-id', randomUUID())
      context.header('cache-control', 'no-store')
      // Phones may be days off; what is entered on them is dated by this clock.
      context.header('x-service-time', String(Date.now()))
    })
    this.router.notFound((context) => context.json({ code: 404, message: '没有这个接口', data: null }, 404))
    this.router.onError((failure, context) => {
      if (failure instanceof Refusal) {
        const { status, message, more } = failure
        return context.json({ code: status, message, data: null, ...more }, status)
      }
      console.error(`[service] ${context.req.method} ${context.req.path}`, failure)
      return context.json({ code: 500, message: '服务暂时出错，请稍后重试', data: null }, 500)
    })
  }

  fetch = async (request: Request) => this.router.fetch(request)

  /** What is to be seen to in a factory when a day begins: before the first answer of that day. */
  readonly eachDay: ((factory: { db: Database; factoryId: number }) => void)[] = []
  private readonly begun = new Map<number, string>()
  private beginDay(factoryId?: number | null) {
    if (!factoryId || this.begun.get(factoryId) === today()) return false
    this.begun.set(factoryId, today())
    const { db } = this
    db.atomically(() => this.eachDay.forEach((see) => see({ db, factoryId })))
    return true
  }

  private declare(method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE') {
    return (path: string, handler: Handler, { open = false } = {}) => {
      const rights = open ? [] : rightsTo(method, path)
      // Work that somebody did is judged by what he might do then.
      const isJudgedThen = rights.some(isAboutOneself)
      this.addresses.push({ method, path, rights })
      this.router.on(method, `/api${path.replace(/:id\b/g, ':id{[0-9]+}')}`, async (context) => {
        const body = method === 'GET' ? {} : await readBody(context.req.raw, open ? MOST.open : MOST.signedIn)
        let ask = new Ask(this.db, context, body)
        if (this.beginDay(ask.account?.factory_id)) ask = new Ask(this.db, context, body)
        // Whoever has joined or left on another phone learns it here from the next answer.
        if (ask.account) context.header('x-factory-id', String(ask.account.factory_id ?? 0))
        if (!ask.account && !open) refuse('登录已过期，请重新登录', 401)
        if (ask.account?.need_change_password && !open && !BEFORE_OWN_PASSWORD.includes(ask.address))
          refuse('请先修改默认密码', 403)
        if (!open && FOR_OPERATORS.test(path) && !isOperator(ask.user)) refuse('仅限管理员访问', 403)
        if (rights.length) (isJudgedThen ? ask.inTime : ask).demand(...rights)
        const answer =
          method === 'GET'
            ? await handler(ask)
            : this.db.atomically(() => (open ? handler(ask) : once(ask, handler)), ask.enteredMs)
        // A page of its own, for whoever follows a link here.
        if (answer instanceof Response) return answer
        return context.json({ code: 0, message: 'ok', data: answer ?? null })
      })
    }
  }
}

/**
 * A write that comes again under its key is answered with its first success; another write under that key is refused,
 * or it would look stored. A refusal is thrown before anything is kept, because the corrected form comes back under
 * the same key.
 */
function once(ask: Ask, handler: Handler) {
  const { db, user, writeKey: key, writeDigest: digest } = ask
  const heard = /^(PUT|PATCH) /.test(ask.address) ? ask.stillSaid : ask
  if (!key) return handler(heard)
  const first = db.acceptedWrite(user.id, key)
  if (first && first.digest !== digest)
    throw new Refusal(409, '这笔和先前已入账的内容不同，请重新填写后提交', { code: 'KEY_REUSED' })
  if (first) return JSON.parse(first.answer) as unknown
  const answer = handler(heard) ?? null
  db.keepAcceptedWrite(user.id, key, { digest, answer: JSON.stringify(answer) })
  return answer
}
