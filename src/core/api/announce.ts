/*
 * Connects notices to three routes: writes go through the outbox under an action name, the list, a
 * notice and its read statistics go through the mirror, and the other reads go directly to the
 * HTTP client. The mirror receives a function instead of a reply, so the request starts only if
 * the mirror calls it.
 */
import { factoryToday } from '../format/dates'
import { httpClient as http, path, type WriteOptions } from '../http/client'
import type { ListReply } from '../http/readList'
import * as mirror from '../mirror/announcements'
import { outbox } from '../outbox/outbox'
import type {
  Announcement,
  AnnouncementReadStats,
  NewAnnouncement,
  SendTarget,
  TeamWorkbench,
} from '../model/office/announcements'
import type { Id, PageAsked } from './types'

/** The factory's notices, and who has read them. */
export const announceApi = {
  create: (body: NewAnnouncement, options?: WriteOptions) =>
    outbox.post<Announcement>('announce.create', '/factory/announce', body, options),
  list: (query: PageAsked = {}) =>
    mirror.announcements(query, () =>
      http.get<ListReply<Announcement>>('/factory/announce', { params: query }),
    ),
  detail: (id: Id) => mirror.announcement(id, () => http.get<Announcement>(path`/factory/announce/${id}`)),
  readStats: (id: Id) =>
    mirror.readStats(id, () => http.get<AnnouncementReadStats>(path`/factory/announce/${id}/read-stats`)),
  markRead: (id: Id, options?: WriteOptions) =>
    outbox.post('announce.mark-read', path`/factory/announce/${id}/read`, {}, options),
  // The number may come as `count` or as `unread`.
  unreadCount: () => http.get<{ count?: number; unread?: number }>('/factory/announce/unread-count'),
  // Targets come as a bare array or under `list` or `targets`.
  sendTargets: () =>
    http.get<SendTarget[] | { list?: SendTarget[]; targets?: SendTarget[] }>(
      '/factory/announce/send-targets',
    ),
  teamDashboard: (groupId: Id) =>
    http.get<TeamWorkbench>(path`/factory/groups/${groupId}/dashboard`, {
      params: { today: factoryToday() },
    }),
}
