import { httpClient as http, type WriteOptions } from '../http/client'
import type { ListReply } from '../http/readList'
import type { ReputationLog, ReputationRow } from '../model/people/reputation'
import type { Id, PageAsked } from './types'

/** How far people can be relied on, by attendance, quality and output. */
export const reputationApi = {
  summary: () =>
    http.get<Pick<ReputationRow, 'reputation_score' | 'reputation_level'>>('/factory/reputation'),
  list: (query: PageAsked) =>
    http.get<ListReply<ReputationRow>>('/factory/reputation/list', { params: query }),
  /** Without a person, the asker's own. */
  logs: (query: { targetUserId?: Id; p: number; ps: number }) =>
    http.get<ListReply<ReputationLog>>('/factory/reputation/logs', { params: query }),
  calculate: (options?: WriteOptions) =>
    http.post<{ message?: string }>('/factory/reputation/calculate', {}, options),
}
