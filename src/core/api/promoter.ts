/*
 * Gives a promoter's pages their data over direct HTTP calls and sends withdrawal requests. The
 * share code comes from the independent API's own function, so both APIs use one implementation.
 */
import { httpClient as http, type WriteOptions } from '../http/client'
import type { ListReply } from '../http/readList'
import type {
  PromoterActivityReview,
  PromoterCommissionRow,
  PromoterInfo,
  PromoterTeamMember,
  PromoterWithdrawal,
  WithdrawalRequest,
} from '../model/promoter'
import { independentApi } from './independent'
import type { PageQuery, Rows } from './types'

/**
 * The sums sit beside the rows and may be missing, which is not the same as an amount of 0.
 */
type Commissions = ListReply<PromoterCommissionRow> & {
  /** This month's commissions, without cancelled ones. */
  total_amount?: number
  settled_amount?: number
}

/** A promoter's own team, commissions and withdrawals. */
export const promoterApi = {
  getPromoterInfo: () => http.get<PromoterInfo>('/promoter/info'),
  getActivityReview: () => http.get<PromoterActivityReview>('/promoter/activity-review'),
  // The rows come alone or as a page, so read both forms.
  getPromoterTeam: (query: PageQuery & { type?: 'promoters' | 'users' }) =>
    http.get<Rows<PromoterTeamMember>>('/promoter/team', { params: query }),
  getPromoterCommissions: (query: PageQuery & { type?: string; start_date?: string }) =>
    http.get<Commissions>('/promoter/commissions', { params: query }),
  // Posted directly and not through the outbox, so the caller's promise settles with this request.
  submitWithdraw: (request: WithdrawalRequest, options?: WriteOptions) =>
    http.post('/promoter/withdraw', request, options),
  getWithdrawals: (query: PageQuery) =>
    http.get<Rows<PromoterWithdrawal>>('/promoter/withdrawals', { params: query }),
  getPromoterShareCode: independentApi.getShareCode,
}
