/*
 * Stores and serves the messages, announcements and memos of each user. Messages and announcements
 * are rows of the same kind, one per recipient, and an announcement differs by its type, so the
 * message centre and the notice endpoints share one read state. Other code adds rows through
 * `sendMessage` and `sendPlatformNotice`; the endpoints read them through the filters `arrived`
 * and `unread`, which hide rows dated in the future. Memos are separate and use the generic
 * resource endpoints, with their own listing and tags.
 */
import type { BroadcastNotice } from '../../src/core/model/console'
import type { MemoItem, NotificationItem } from '../../src/core/model/messages'
import type { Api, ApiRequest } from '../api'
import { minutesFromNow, now } from '../clock'
import { since, until } from '../conditions'
import type { Database, StoredForm, AllFields } from '../database'
import { flag, mentions, requestedMoment, text, without } from '../fields'
import { refuse } from '../refusal'
import { type StoredFields, requestedPage, paged, resource } from '../resource'

declare module '../database' {
  interface Kinds {
    /**
     * `invite_answer` isn't stored. It is worked out from the invitation whenever a message is
     * read.
     */
    notification: StoredForm<
      Omit<NotificationItem, 'id' | 'created_at' | 'invite_answer'>,
      NotificationFields
    >
    memo: StoredForm<Omit<MemoItem, 'id' | 'created_at'>, MemoFields>
  }
}

export interface NotificationFields {
  user_id: number
  type: string
  title: string
  summary: string
  content: string
  is_read: 0 | 1
  /** The page that an announcement links to. No client uses it yet. */
  target_path?: string
}

export interface MemoFields {
  user_id: number
  title: string | null
  content: string
  /**
   * One string with the tags separated by commas, as typed. `tagsOf` splits it.
   */
  tags: string | null
  remind_at: string | null
  is_done: 0 | 1
}

/** Adds a message to the message centre of each of these people. */
export function sendMessage(
  db: Database,
  people: { id: number }[],
  {
    type,
    title,
    content,
    summary = content.split('\n', 1)[0]!.slice(0, 60),
  }: Pick<NotificationFields, 'type' | 'title' | 'content'> & { summary?: string },
) {
  const fields = {
    type,
    title,
    content,
    summary,
    is_read: 0 as const,
  }
  // Everyone gets a separate row, so one person's reading doesn't affect the others. An id that
  // occurs twice gets two messages.
  for (const { id } of people) db.insert('notification', { user_id: id, ...fields })
}

/** The type of announcements by the operator. Clients show them on opening until they are read. */
const NOTICE = 'platform_notice'

/** Sends an announcement to these users. With `from`, they only see it from that time on. */
export function sendPlatformNotice(
  db: Database,
  userIds: Iterable<number>,
  notice: AllFields<BroadcastNotice, 'audience'>,
  from = now(),
) {
  const summary = notice.content.split('\n', 1)[0]!.slice(0, 60)
  // `created_at` is set explicitly, because a later time keeps the row out of `arrived`, and so
  // out of lists and counts, until then.
  const fields = { ...notice, type: NOTICE, summary, is_read: 0 as const, created_at: from }
  for (const user_id of userIds) db.insert('notification', { user_id, ...fields })
}

/** Messages dated in the future aren't delivered yet. */
const arrived = ({ user }: ApiRequest) => ({ user_id: user.id, created_at: until(now()) })
const unread = (request: ApiRequest) => ({ ...arrived(request), is_read: 0 as const })

/** The person's response to an invitation, once given. */
function invitationAnswer({ db, user }: ApiRequest, { type, content }: NotificationFields) {
  // Must come before the parsing: the content of an invitation is JSON, while that of an
  // announcement is plain text and would make `JSON.parse` throw.
  if (type !== 'employment_invite') return {}
  const { invite_id } = JSON.parse(content) as { invite_id: number }
  const status = db.first('employment_invite', { id: invite_id, user_id: user.id })?.status
  // A pending invitation adds no field at all, so clients can tell "not answered" from an answer.
  return status && status !== 'pending' ? { invite_answer: status } : {}
}

/**
 * Serves the message centre and the notices alike. A message of someone else, or one dated in the
 * future, gives the same 404 as an unknown id.
 */
function readNotification(request: ApiRequest) {
  const row =
    request.db.first('notification', { ...arrived(request), id: request.id }) ?? refuse('消息不存在', 404)
  const read = row.is_read ? row : request.db.change('notification', row.id, { is_read: 1 })
  return { ...read, ...invitationAnswer(request, read) }
}

/**
 * Accepts Western and Chinese commas and drops empty parts: '急， 工资,' gives 急 and 工资, and null
 * gives an empty list.
 */
const tagsOf = (memo: MemoFields) =>
  (memo.tags ?? '')
    .split(/[,，]/)
    .map((tag) => tag.trim())
    .filter(Boolean)

/** The user's memos. Open ones are sorted by reminder, because clients only check the first fifty. */
function memos({ db, user, query }: ApiRequest) {
  // Query values are strings, so `done=0` is truthy here and does select the open memos. Without
  // the parameter, both open and done ones pass.
  const rows = db
    .find('memo', { user_id: user.id })
    .filter((memo) => !query.done || memo.is_done === Number(query.done))
    .filter((memo) => !query.tag || tagsOf(memo).includes(query.tag))
    .filter((memo) => mentions(query.search, memo.title, memo.content))
    .reverse()
  // Stored moments compare correctly as text, and '9999' puts memos without a reminder last.
  // Sorting has to come before paging, or an early reminder could end up on a later page.
  if (query.done === '0') rows.sort((a, b) => (a.remind_at ?? '9999').localeCompare(b.remind_at ?? '9999'))
  return paged(rows, query)
}

/** A user counts as active for this many days after signing in. */
const ACTIVE_DAYS = 30

function audienceOf({ db, body }: ApiRequest) {
  if (body.audience === 'active') {
    const monthAgo = minutesFromNow(-ACTIVE_DAYS * 24 * 60)
    return db.find('sign_in', { signed_in_at: since(monthAgo) }).map(({ user_id }) => user_id)
  }
  // A missing audience means everyone. An unknown value is refused, so that a mistyped one doesn't
  // reach all accounts.
  return [undefined, 'all'].includes(body.audience as string)
    ? db.find('account').map(({ id }) => id)
    : refuse('请选择受众')
}

function broadcast(request: ApiRequest) {
  const { db, body } = request
  const title = text(body.title, 'title') || refuse('请填写公告标题')
  const content = text(body.content, 'page') || refuse('请填写公告正文')
  // Title, content and audience are all checked before the first row is stored, so a refused
  // announcement reaches nobody.
  const reached = audienceOf(request)
  sendPlatformNotice(db, reached, { title, content, target_path: text(body.target_path) })
  return { total_recipients: reached.length, success_count: reached.length, failed_count: 0, failures: [] }
}

/** Endpoints for the message centre, memos, and announcements by the platform's operator. */
export function addMessageRoutes(api: Api) {
  api.get('/notifications', (request) => {
    const where = flag(request.query.unreadOnly) ? unread(request) : arrived(request)
    const { list, total } = request.db.page('notification', where, requestedPage(request.query))
    return { list: list.map((row) => without(row, 'content')), total }
  })
  api.get('/notifications/unread-count', (request) => ({
    count: request.db.count('notification', unread(request)),
  }))
  api.get('/notifications/:id', readNotification)
  api.post('/notifications/read-all', (request) => {
    // Goes through `unread`, so a message dated in the future stays unread and still shows up as
    // new when its time comes.
    for (const { id } of request.db.find('notification', unread(request)))
      request.db.change('notification', id, { is_read: 1 })
  })
  api.post('/notifications/:id/read', readNotification)

  api.get('/memos', memos)
  // Includes the tags of memos that are done. The set keeps a tag once, where it first occurs.
  api.get('/memos/tags', ({ db, user }) => ({
    tags: [...new Set(db.find('memo', { user_id: user.id }).flatMap(tagsOf))],
  }))
  resource(api, '/memos', 'memo', {
    of: 'user',
    // Blank titles, tags and reminders are stored as null, which the sorting and `tagsOf` expect.
    // Content is the one required field.
    check: (fields): StoredFields<MemoFields> => ({
      title: text(fields.title) || null,
      content: text(fields.content, 'memo') || refuse('请输入备忘内容'),
      tags: text(fields.tags) || null,
      remind_at: text(fields.remind_at) ? requestedMoment(fields.remind_at, '', '提醒时间不正确') : null,
      is_done: flag(fields.is_done) ? 1 : 0,
    }),
  })

  // Returns whole rows with their content, unlike the message list.
  api.get('/platform-notices/unread', (request) => ({
    list: request.db.find('notification', { ...unread(request), type: NOTICE }),
  }))
  api.post('/platform-notices/:id/read', readNotification)
  api.post('/admin/notifications/broadcast', broadcast)
}
