/*
 * Reads and changes a user's notifications, memos and platform notices with direct HTTP calls.
 * Reads send their filters as query parameters, while writes pass the caller's write options on to
 * the client. Nothing here goes through the outbox, so a caller deals with a failed request
 * itself.
 */
import { httpClient as http, path, type WriteOptions } from '../http/client'
import type { ListReply } from '../http/readList'
import type { MemoItem, NotificationItem, PlatformNotice } from '../model/messages'
import type { PageQuery } from './types'

interface MemoQuery extends PageQuery {
  tag?: string
  search?: string
  /** "0" open only, "1" done only. */
  done?: '0' | '1'
}

/**
 * A new memo may leave out `is_done`.
 */
type NewMemo = Pick<MemoItem, 'title' | 'content' | 'tags' | 'remind_at'> & Partial<Pick<MemoItem, 'is_done'>>

/** The message centre, the user's memos and notices from the platform's operators. */
export const messagesApi = {
  // `unreadOnly` takes only the value 1; leave it out to get read messages as well.
  getNotifications: (query: PageQuery & { unreadOnly?: 1 }) =>
    http.get<ListReply<NotificationItem>>('/notifications', { params: query }),
  getUnreadNotificationCount: () => http.get<{ count: number }>('/notifications/unread-count'),
  /** Also marks the message as read. */
  getNotificationDetail: (id: number) => http.get<NotificationItem>(path`/notifications/${id}`),
  markNotificationRead: (id: number, options?: WriteOptions) =>
    http.post(path`/notifications/${id}/read`, undefined, options),
  markAllNotificationsRead: (options?: WriteOptions) =>
    http.post('/notifications/read-all', undefined, options),

  getMemoTags: () => http.get<{ tags: string[] }>('/memos/tags'),
  // The reply may be a bare array or a page of rows, so callers must accept both shapes.
  getMemos: (query: MemoQuery) => http.get<MemoItem[] | ListReply<MemoItem>>('/memos', { params: query }),
  createMemo: (memo: NewMemo, options?: WriteOptions) => http.post('/memos', memo, options),
  // `changes` may hold just the edited fields, and it is sent as given.
  updateMemo: (id: number, changes: Partial<MemoItem>, options?: WriteOptions) =>
    http.put(path`/memos/${id}`, changes, options),
  deleteMemo: (id: number, options?: WriteOptions) => http.delete(path`/memos/${id}`, options),

  getUnreadPlatformNotices: () => http.get<{ list: PlatformNotice[] }>('/platform-notices/unread'),
  markPlatformNoticeRead: (id: number, options?: WriteOptions) =>
    http.post(path`/platform-notices/${id}/read`, undefined, options),
}
