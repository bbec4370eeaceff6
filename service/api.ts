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

/**
 * An entry may be queued on a device for this many days. If it arrives later, it counts as made on arrival.
 */
export const DAYS_LATE = 31

/** Fields of requests that are stored under another name. */
const STORED_NAMES: Record<string, string> = {
  name: 'nickname',
  role: 'factory_role',
  groupId: 'group_id',
  role_id: 'custom_role_id',
  amount: 'fen',
}

/** A request, as passed to its handler. */
export class ApiRequest {
  readonly params: Record<string, string>
  readonly query: Record<string, string>
  readonly headers: Headers
  /** Method and path, as in "PUT /api/memos/7". */
  readonly address: string
  /** The session to which the request's token belongs. */
  readonly session?: Row<SessionFields>
  /** The signed-in user; undefined for a request without a session. */
  readonly account?: Account
  /** The body as sent. In `body`, an edit has only the fields that it changes. */
  readonly sentBody: Fields

  constructor(
    readonly db: Database,
    { req }: Context,
    readonly body: Fields,
  ) {
    this.sentBody = body
    this.params = req.param()
    this.query = req.query()
    this.headers = req.raw.headers
    this.address = `${req.method} ${req.path}`
    const token = /^Bearer\s+(.+)$/i.exec(this.headers.get('authorization') ?? '')?.[1]?.trim()
    this.session = token ? sessionOf(db, token) : undefined
    this.account = this.session && db.get('account', this.session.user_id)
  }

  /** The `:id` in the URL, as in "/places/:id". */
  get id() {
    return Number(this.params.id)
  }

  /** The signed-in user. Refuses requests without a session. */
  get user(): Account {
    return this.account ?? refuse('登录已过期，请重新登录', 401)
  }

  /**
   * When the user made the entry, as "2027-01-31 08:05:00": earlier than now if it was queued on the device.
   */
  get enteredAt() {
    return timestamp(new Date(this.enteredMs))
  }
  get enteredMs() {
    return this.queuedAt ?? Date.now()
  }
  /** Whether the entry was queued on the device, but not for too long (`isTooLate`). */
  get wasQueued() {
    return this.queuedAt !== undefined
  }

  /** Whether the entry was queued for more than `DAYS_LATE` days, and therefore counts as entered now. */
  get isTooLate() {
    const moment = Number(this.query.entered_at)
    return moment > 0 && moment <= Date.now() - DAYS_LATE * 86_400_000
  }

  /** When a queued entry was made, in milliseconds; undefined if it wasn't queued, or for too long. */
  private get queuedAt() {
    const moment = Number(this.query.entered_at)
    return moment > 0 && moment <= Date.now() && !this.isTooLate ? moment : undefined
  }

  /**
   * The request with the user's factory, role and team as they were when the entry was made. For work
   * entries: changes made since then must not cost the worker wages.
   */
  get asOfEntry(): ApiRequest {
    const account = this.account && this.asEntered('account', this.account)
    return Object.create(this, { account: { value: account } }) as ApiRequest
  }

  /** The same request after the user's account has changed, for example by joining a factory. */
  as(account: Account): ApiRequest {
    return Object.create(this, { account: { value: account } }) as ApiRequest
  }

  /**
   * A row with the `DECISIVE` fields as they were when the entry was made. A row deleted since is only found
   * if its kind is among `KINDS_USED_AFTER_DELETION`.
   */
  rowAtEntry<K extends Kind>(kind: K, id: number): Row<Kinds[K]> | undefined {
    return this.queuedAt ? this.db.asOf(kind, id, this.queuedAt) : this.db.get(kind, id)
  }
  /** Like `rowAtEntry`, for a loaded row, which is returned unchanged if no other state is found. */
  asEntered<K extends Kind>(kind: K, row: Row<Kinds[K]>): Row<Kinds[K]> {
    return this.rowAtEntry(kind, row.id) ?? row
  }

  /**
   * Whether an entry made after this queued one has changed one of the given fields of the row. The latest
   * change wins.
   */
  isOverruled({ id }: { id: number }, ...fields: string[]) {
    if (!this.queuedAt) return false
    const later = this.db.fieldsChangedAfter(id, this.queuedAt)
    return fields.some((field) => later.includes(field))
  }

  /**
   * The request with only those fields that the edit changes. A queued edit also loses the fields that were
   * changed by a later entry.
   */
  get withoutOverruledFields(): ApiRequest {
    const id = Number(/\/(\d+)(\/[a-z-]+)?$/.exec(this.address)?.[1])
    const isOverruled = (name: string) =>
      Boolean(id) && !isReason(name) && this.isOverruled({ id }, name, STORED_NAMES[name] ?? name)
    const withoutOverruled = (fields: unknown) =>
      Object.fromEntries(Object.entries(Object(fields) as Fields).filter(([name]) => !isOverruled(name)))
    const { expected_snapshot: snapshot } = this.body
    const body = {
      ...withoutOverruled(changesOfEdit(this.body)),
      ...(snapshot ? { expected_snapshot: withoutOverruled(snapshot) } : {}),
    }
    return Object.create(this, { body: { value: body } }) as ApiRequest
  }

  /**
   * Refuses an edit if fields in its `expected_snapshot` have changed since the user loaded the row. Changes of
   * other fields don't matter.
   */
  needUnchanged(shown: object) {
    checkSnapshot(shown, this.body.expected_snapshot, this.body)
  }

  /**
   * Refuses a deletion if fields in its `expected_snapshot` have changed, or any field since the deletion was
   * queued.
   */
  needUnchangedForDeletion(row: { id: number }, shown: object = row) {
    checkSnapshot(shown, this.body.expected_snapshot)
    if (this.queuedAt && this.db.fieldsChangedAfter(row.id, this.queuedAt).length) conflict(shown, {})
  }

  /** The user's factory. Refuses users without one, and entries that were made for another factory. */
  get factoryId(): number {
    const { factory_id } = this.user
    // A queued entry contains the factory for which it was made.
    const enteredFor = this.query.entered_for
    if (enteredFor && Number(enteredFor) !== factory_id) refuse('您已不在这家工厂，这笔没有入账', 403)
    return factory_id ?? refuse('非工厂用户', 403)
  }

  /** The idempotency key, which is the same when a write is repeated; empty if the request has none. */
  get writeKey() {
    return this.headers.get('idempotency-key')?.trim() || text(this.body.idempotency_key, 'remark')
  }

  /** A digest that identifies the write's content without storing it. */
  get writeDigest() {
    const body = without(this.body, 'idempotency_key', 'idempotencyKey')
    return createHash('sha256')
      .update(JSON.stringify([this.writeKey, this.address, body]))
      .digest('hex')
  }

  /**
   * Refuses work entries in the personal ledger of a factory member, who reports work to the factory. Queued
   * entries are accepted, since they may be from before the user joined.
   */
  needOwnWork() {
    if (this.user.factory_id && !this.wasQueued)
      refuse('您已加入工厂，这笔没有记入个人账本，请在工厂首页报工')
  }

  /** Whether the user has at least one of these rights. */
  may(...rights: Right[]) {
    return mayDo(this.db, this.user, ...rights)
  }

  /** Refuses users without a factory, and those who have none of these rights. */
  demand(...rights: Right[]) {
    if (!this.factoryId || !this.may(...rights)) refuse('没有权限进行此操作', 403)
  }
}

export type Handler = (request: ApiRequest) => unknown

/** Maximum size of a request's body in bytes: for endpoints without sign-in, and for the others. */
const MAX_BODY_BYTES = { open: 64_000, signedIn: 2_000_000 }

/** Reads the body, and refuses it as soon as it's too large, whatever length the request states. */
async function readText({ body }: Request, maxBytes: number) {
  const parts: Uint8Array[] = []
  let size = 0
  for await (const part of (body ?? []) as AsyncIterable<Uint8Array>) {
    size += part.length
    if (size > maxBytes) refuse('提交的内容太大', 413)
    parts.push(part)
  }
  return Buffer.concat(parts).toString()
}

/** Whether a value is nested deeper than any form needs. The database allows at most a thousand levels. */
const isDeep = (value: unknown, levels = 50): boolean =>
  value !== null &&
  typeof value === 'object' &&
  (levels === 0 || Object.values(value).some((each) => isDeep(each, levels - 1)))

async function readBody(request: Request, maxBytes: number): Promise<Fields> {
  const text = await readText(request, maxBytes)
  if (!text.trim()) return {}
  try {
    const body: unknown = JSON.parse(text)
    if (body && typeof body === 'object' && !Array.isArray(body) && !isDeep(body)) return body as Fields
  } catch {
    // refused below, like any other body that isn't an object
  }
  return refuse('请求内容格式不正确')
}

/** The requests that a user may send before replacing the initial password, which was set by a factory. */
const ALLOWED_WITH_INITIAL_PASSWORD = [
  'GET /api/independent/account-security',
  'POST /api/independent/change-password',
  'POST /api/independent/set-password',
]

/** URLs that only the platform's operators may use, in whichever file they are declared. */
const OPERATOR_PATHS = /^\/(admin|logs|support-tickets)(\/|$)/

/**
 * Declares the service's endpoints. A handler returns the data of the response, or throws a `Refusal`:
 *
 *     api.get('/factory/memos/:id', ({ db, id }) => db.get('memo', id) ?? refuse('备忘不存在', 404))
 *
 * Unless it's declared with `open`, an endpoint requires a session, and one of the rights that the table of
 * rights (`core/model/people/rights.ts`) lists for its URL. `:id` matches digits only, so "/products/low" and
 * "/products/:id" don't conflict. Every write is one transaction, which includes storing its response for
 * repeated requests, so its handler must not be asynchronous.
 */
export class Api {
  private readonly router = new Hono()
  /** All endpoints, with the rights of which the user needs one. */
  readonly endpoints: { method: string; path: string; rights: Right[] }[] = []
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
      // A phone's clock may be days off, so the client corrects it by this time.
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

  /**
   * Tasks to run for a factory before its first request on each day, and again after the service restarts.
   */
  readonly eachDay: ((factory: { db: Database; factoryId: number }) => void)[] = []
  private readonly begun = new Map<number, string>()
  private beginDay(factoryId?: number | null) {
    if (!factoryId || this.begun.get(factoryId) === today()) return false
    this.begun.set(factoryId, today())
    const { db } = this
    db.atomically(() => this.eachDay.forEach((task) => task({ db, factoryId })))
    return true
  }

  private declare(method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE') {
    return (path: string, handler: Handler, { open = false } = {}) => {
      const rights = open ? [] : rightsTo(method, path)
      // For work entries, the rights at the time of the entry count.
      const usesRightsAtEntry = rights.some(isAboutOneself)
      this.endpoints.push({ method, path, rights })
      this.router.on(method, `/api${path.replace(/:id\b/g, ':id{[0-9]+}')}`, async (context) => {
        const body =
          method === 'GET'
            ? {}
            : await readBody(context.req.raw, open ? MAX_BODY_BYTES.open : MAX_BODY_BYTES.signedIn)
        let request = new ApiRequest(this.db, context, body)
        if (this.beginDay(request.account?.factory_id)) request = new ApiRequest(this.db, context, body)
        // Shows a device that the user has joined or left a factory on another device.
        if (request.account) context.header('x-factory-id', String(request.account.factory_id ?? 0))
        if (!request.account && !open) refuse('登录已过期，请重新登录', 401)
        if (
          request.account?.need_change_password &&
          !open &&
          !ALLOWED_WITH_INITIAL_PASSWORD.includes(request.address)
        )
          refuse('请先修改默认密码', 403)
        if (!open && OPERATOR_PATHS.test(path) && !isOperator(request.user)) refuse('仅限管理员访问', 403)
        if (rights.length) (usesRightsAtEntry ? request.asOfEntry : request).demand(...rights)
        const result =
          method === 'GET'
            ? await handler(request)
            : this.db.atomically(
                () => (open ? handler(request) : handleOnce(request, handler)),
                request.enteredMs,
              )
        // A complete page, for links that are opened in a browser.
        if (result instanceof Response) return result
        return context.json({ code: 0, message: 'ok', data: result ?? null })
      })
    }
  }
}

/**
 * Handles a write only once for each idempotency key. A repeated write gets the first successful response. A
 * different write with the same key is refused, because it would seem to be stored. Refusals aren't stored,
 * because the corrected form is sent with the same key.
 */
function handleOnce(request: ApiRequest, handler: Handler) {
  const { db, user, writeKey: key, writeDigest: digest } = request
  const handled = /^(PUT|PATCH) /.test(request.address) ? request.withoutOverruledFields : request
  if (!key) return handler(handled)
  const first = db.acceptedWrite(user.id, key)
  if (first && first.digest !== digest)
    throw new Refusal(409, '这笔和先前已入账的内容不同，请重新填写后提交', { code: 'KEY_REUSED' })
  if (first) return JSON.parse(first.answer) as unknown
  const result = handler(handled) ?? null
  db.keepAcceptedWrite(user.id, key, { digest, answer: JSON.stringify(result) })
  return result
}
