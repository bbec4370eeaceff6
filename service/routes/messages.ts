import type { Api, Ask } from '../api'
import { now } from '../clock'
import type { Fields, Row } from '../database'
import { flag, text, without } from '../fields'
import { refuse } from '../refusal'
import { paged, resource } from '../resource'

export interface NotificationFields {
  user_id: number
  type: string
  title: string
  summary: string
  content: string
  is_read: 0 | 1
}

export interface MemoFields {
  user_id: number
  title: string | null
  content: string
  tags: string | null
  remind_at: string | null
  is_done: 0 | 1
}

const notificationsOf = ({ db, user }: Ask) =>
  db.find<NotificationFields>('notification', { user_id: user.id }).reverse()
const ownNotification = ({ db, user, id }: Ask) =>
  db.first<NotificationFields>('notification', { user_id: user.id, id }) ?? refuse('消息不存在', 404)

const tagsOf = (memo: MemoFields) =>
  (memo.tags ?? '')
    .split(/[,，]/)
    .map((tag) => tag.trim())
    .filter(Boolean)

function remindAt(value: unknown) {
  const moment = text(value).replace('T', ' ')
  if (!moment) return null
  return Number.isNaN(Date.parse(moment)) ? refuse('提醒时间不正确') : moment.padEnd(19, ':00')
}

/** Open memos come with the earliest reminder first, because reminders are looked for among the first fifty only. */
function memos({ db, user, query }: Ask) {
  const word = (query.search ?? '').trim().toLowerCase()
  const rows = db
    .find<MemoFields>('memo', { user_id: user.id })
    .filter((memo) => !query.done || memo.is_done === Number(query.done))
    .filter((memo) => !query.tag || tagsOf(memo).includes(query.tag))
    .filter((memo) => `${memo.title ?? ''}\n${memo.content}`.toLowerCase().includes(word))
    .reverse()
  if (query.done === '0') rows.sort((a, b) => (a.remind_at ?? '9999').localeCompare(b.remind_at ?? '9999'))
  return paged(rows, query)
}

const unreadNotices = ({ db, user }: Ask): Row<Fields>[] => {
  const read = new Set(db.find('notice_read', { user_id: user.id }).map((row) => row.notice_id))
  return db.find('notice').filter((notice) => !read.has(notice.id) && notice.created_at <= now())
}

/** The message centre, memos, and what the operators announce to everybody. */
export function answerMessages(api: Api) {
  api.get('/notifications', (ask) => {
    const rows = notificationsOf(ask).filter((row) => !flag(ask.query.unreadOnly) || !row.is_read)
    const { list, total } = paged(rows, ask.query)
    return { list: list.map((row) => without(row, 'content')), total }
  })
  api.get('/notifications/unread-count', (ask) => ({
    count: notificationsOf(ask).filter((row) => !row.is_read).length,
  }))
  api.get('/notifications/:id', ownNotification)
  api.post('/notifications/read-all', (ask) => {
    for (const row of notificationsOf(ask))
      if (!row.is_read) ask.db.change('notification', row.id, { is_read: 1 })
  })
  api.post('/notifications/:id/read', (ask) => {
    ask.db.change('notification', ownNotification(ask).id, { is_read: 1 })
  })

  api.get('/memos', memos)
  api.get('/memos/tags', ({ db, user }) => ({
    tags: [...new Set(db.find<MemoFields>('memo', { user_id: user.id }).flatMap(tagsOf))],
  }))
  resource(api, '/memos', 'memo', {
    of: 'user',
    required: { content: '请输入备忘内容' },
    check: (fields) => ({
      title: text(fields.title) || null,
      content: text(fields.content, 8000),
      tags: text(fields.tags) || null,
      remind_at: remindAt(fields.remind_at),
      is_done: flag(fields.is_done) ? 1 : 0,
    }),
  })

  api.get('/platform-notices/unread', (ask) => ({ list: unreadNotices(ask) }))
  api.post('/platform-notices/:id/read', (ask) => {
    const notice = unreadNotices(ask).find(({ id }) => id === ask.id)
    if (notice) ask.db.insert('notice_read', { user_id: ask.user.id, notice_id: notice.id })
  })
}
