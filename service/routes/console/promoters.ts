/*
 * Sets the terms and individual rates of the referral programme, and works out a promoter's
 * customers, commissions and balance. No record makes someone a promoter: an account counts as one
 * when another account names it in `referred_by`. Amounts are stored in whole fen and divided by
 * 100 on the way out. The balance isn't stored but summed from commissions and withdrawals on each
 * request, so a new withdrawal row lowers it at once. Input is checked completely before anything
 * is written.
 */
import { exactFen } from '../../../src/core/format/typedNumber'
import type {
  PromoterProgrammeSettings,
  PromoterRateOverride,
  PromoterRateRow,
} from '../../../src/core/model/console'
import type {
  PromoterActivityReview,
  PromoterCommissionRow,
  PromoterInfo,
  PromoterTeamMember,
  PromoterWithdrawal,
  WithdrawalRequest,
} from '../../../src/core/model/promoter'
import type { Account } from '../../accounts'
import type { Api, ApiRequest } from '../../api'
import { today } from '../../clock'
import { definedOnly, not, since, within } from '../../conditions'
import type { Database, StoredForm, AllFields } from '../../database'
import { flag, isDay, mentions, number, sum, text } from '../../fields'
import { refuse } from '../../refusal'
import { requestedPage, paged } from '../../resource'

declare module '../../database' {
  interface Kinds {
    promoter_programme: StoredForm<PromoterProgrammeSettings, Programme>
    promoter_rate: StoredForm<PromoterRateOverride, PromoterRate>
    promoter_review: Review
    commission: Commission
    withdrawal: StoredForm<Omit<WithdrawalRequest, 'amount'>, Withdrawal>
  }
}

interface Programme {
  activity_active: boolean
  /** Local times as typed, "2027-01-31T08:00", or empty. */
  activity_start_at: string
  activity_end_at: string
  /** A fraction: 0.3 means 30 %. */
  commission_rate: number
  monthly_order_threshold: number
}

/** A promoter's own rate, instead of the programme's. */
interface PromoterRate {
  user_id: number
  commission_rate: number
  effective_at: string
}

/** Whether a promoter brought enough orders in a month. */
interface Review {
  user_id: number
  review_month: string
  /**
   * Only `missed` in the latest review suspends a promoter; `grace` still counts as active.
   */
  outcome: 'qualified' | 'grace' | 'missed'
}

/** A promoter's share of a customer's order. */
export interface Commission {
  user_id: number
  customer_id: number
  order_type: 'user_order' | 'factory_onboard'
  order_fen: number
  fen: number
  /**
   * A pending commission already counts in the monthly `total_amount` and the team totals, but
   * only a settled one adds to the balance. Cancelled ones count in none of these.
   */
  status: 'pending' | 'settled' | 'cancelled'
  note: string
}

export interface Withdrawal {
  user_id: number
  fen: number
  payment_method: string
  account: string
  account_name: string
  /**
   * Every status except `rejected` takes the amount off the balance, so a pending request already
   * reserves its money.
   */
  status: 'pending' | 'approved' | 'completed' | 'rejected'
  settled_at: string | null
}

const DEFAULT_PROGRAMME: Programme = {
  activity_active: false,
  activity_start_at: '',
  activity_end_at: '',
  commission_rate: 0.3,
  monthly_order_threshold: 10,
}
/**
 * The stored row wins over the defaults field by field. Before anything is saved, `db.first` finds
 * nothing and the defaults remain.
 */
const programmeOf = (db: Database): Programme => ({ ...DEFAULT_PROGRAMME, ...db.first('promoter_programme') })

/**
 * Takes empty text or a day with hours and minutes: "2027-01-31T08:00" splits into "2027-01-31"
 * and "T08:00". Seconds, a time zone or "T24:00" are refused.
 */
function requestedMoment(value: unknown) {
  const moment = text(value)
  const isMoment = isDay(moment.slice(0, 10)) && /^T([01]\d|2[0-3]):[0-5]\d$/.test(moment.slice(10))
  return !moment || isMoment ? moment : refuse('时间不正确')
}

/**
 * Expects the fraction, although the message speaks of 0 to 100: 0.3 passes, 30 is refused. NaN
 * fails both comparisons and is refused too.
 */
function requestedRate(value: unknown) {
  const rate = number(value)
  return rate >= 0 && rate <= 1 ? rate : refuse('分润比例须在 0 到 100 之间')
}

function changeProgramme({ db, body }: ApiRequest) {
  const threshold = number(body.monthly_order_threshold)
  if (!Number.isInteger(threshold) || threshold < 0) refuse('月有效订单数须为整数')
  const programme = {
    activity_active: flag(body.activity_active),
    activity_start_at: requestedMoment(body.activity_start_at),
    activity_end_at: requestedMoment(body.activity_end_at),
    commission_rate: requestedRate(body.commission_rate),
    monthly_order_threshold: threshold,
  }
  // Keeps a single row, which `programmeOf` reads with `db.first`.
  const before = db.first('promoter_programme')
  if (before) db.change('promoter_programme', before.id, programme)
  else db.insert('promoter_programme', programme)
  return programme
}

const customersOf = (db: Database, userId: number) => db.find('account', { referred_by: userId })

/**
 * The last row counts as the latest, which relies on `db.find` returning reviews oldest first.
 */
const reviewOf = (db: Database, userId: number) => db.find('promoter_review', { user_id: userId }).at(-1)
/**
 * Without a review the outcome is undefined, so new promoters are active.
 */
const isActivePromoter = (db: Database, userId: number) => reviewOf(db, userId)?.outcome !== 'missed'

/** All users who have referred others. */
function promoters(db: Database) {
  const ids = new Set(db.find('account', { referred_by: not(null) }).map(({ referred_by }) => referred_by!))
  return [...ids].flatMap((id) => db.get('account', id) ?? [])
}

const describePromoter = (db: Database, { id, nickname, phone }: Account): AllFields<PromoterRateRow> => {
  const own = db.first('promoter_rate', { user_id: id })
  return {
    id,
    user_id: id,
    name: nickname,
    phone,
    status: isActivePromoter(db, id) ? 'active' : '已暂停',
    override: own ? { commission_rate: own.commission_rate, effective_at: own.effective_at } : null,
  }
}

/** Changes a promoter's rate. Commissions already recorded stay the same. */
function changeRate({ db, id, body }: ApiRequest) {
  // Looks among the promoters instead of all accounts, so someone who has referred nobody gets a
  // 404.
  const promoter = promoters(db).find((each) => each.id === id) ?? refuse('推广员不存在', 404)
  // `requestedMoment` lets empty text through; the extra `||` makes the moment compulsory here.
  const rate = {
    user_id: id,
    commission_rate: requestedRate(body.commission_rate),
    effective_at: requestedMoment(body.effective_at) || refuse('请选择生效时间'),
  }
  const before = db.first('promoter_rate', { user_id: id })
  if (before) db.change('promoter_rate', before.id, rate)
  else db.insert('promoter_rate', rate)
  return describePromoter(db, promoter)
}

/** Settled commissions minus withdrawals. */
function balanceFen(db: Database, user_id: number) {
  // With 12000 fen settled, a pending withdrawal of 5000 and a rejected one of 3000, the balance
  // is 12000 - 5000 = 7000 fen.
  const settled = db.sum('commission', { user_id, status: 'settled' }, 'fen')
  const paid = db.find('withdrawal', { user_id }).filter(({ status }) => status !== 'rejected')
  return settled - sum(paid, ({ fen }) => fen)
}

function activityReview({ db, user }: ApiRequest): PromoterActivityReview {
  const review = reviewOf(db, user.id)
  const ofMonth = { user_id: user.id, created_at: within(today().slice(0, 7)) }
  // Counts commission rows, pending ones included. Without a review the spread adds nothing, so
  // `latest_review` is absent rather than null.
  return {
    current_month: db.count('commission', { ...ofMonth, status: not('cancelled') }),
    threshold: programmeOf(db).monthly_order_threshold,
    status: isActivePromoter(db, user.id) ? 'active' : 'suspended',
    ...(review && { latest_review: { review_month: review.review_month, outcome: review.outcome } }),
  }
}

function team({ db, user, query }: ApiRequest) {
  // `total_commission` is what the asker earned from this customer, not what the customer earned.
  // A customer who has referred someone in turn is shown as a promoter.
  const list = customersOf(db, user.id).map(
    ({ id, username, nickname, created_at }): AllFields<PromoterTeamMember, 'contributed_commission'> => ({
      id,
      username,
      nickname,
      name: nickname,
      relation_type: customersOf(db, id).length ? 'promoter' : 'user',
      created_at,
      total_commission:
        db.sum('commission', { user_id: user.id, customer_id: id, status: not('cancelled') }, 'fen') / 100,
    }),
  )
  // A missing `type`, or one such as "all", finds no entry, and an undefined `wanted` lets
  // everybody through.
  const wanted = { promoters: 'promoter', users: 'user' }[query.type ?? '']
  return paged(list.filter(({ relation_type }) => !wanted || relation_type === wanted).reverse(), query, 20)
}

/** A page of commissions. The totals are always for the current month, regardless of filters. */
function commissions({ db, user, query }: ApiRequest) {
  const { type, start_date } = query
  // Undefined fields are taken out by `definedOnly` below, so a filter that wasn't asked for
  // doesn't restrict the page.
  const where = {
    user_id: user.id,
    order_type: type ? (type as Commission['order_type']) : undefined,
    created_at: start_date ? since(start_date) : undefined,
  }
  const { list, total } = db.page('commission', definedOnly(where), {
    ...requestedPage({ page: query.page, pageSize: query.pageSize }, 20),
    newest: 'created_at',
  })
  const ofMonth = { user_id: user.id, created_at: within(today().slice(0, 7)) }
  // With 1250 fen settled and 750 pending this month, `total_amount` is 20 and `settled_amount`
  // 12.5.
  const yuanOfMonth = (status: ReturnType<typeof not> | 'settled') =>
    db.sum('commission', { ...ofMonth, status }, 'fen') / 100
  return {
    list: list.map(({ fen, order_fen, ...row }): AllFields<PromoterCommissionRow, 'description'> => ({
      ...row,
      amount: fen / 100,
      commission_amount: fen / 100,
      order_amount: order_fen / 100,
    })),
    total,
    total_amount: yuanOfMonth(not('cancelled')),
    settled_amount: yuanOfMonth('settled'),
  }
}

/**
 * 50 yuan. The refusal in `withdraw` spells out this amount, so change both together.
 */
const MIN_WITHDRAWAL_FEN = 5000

function withdraw({ db, user, body }: ApiRequest) {
  // Only text is accepted, because the amount is checked exactly as typed.
  const typed = typeof body.amount === 'string' ? body.amount : ''
  const fen = exactFen(typed) ?? refuse('请输入最多两位小数的有效金额')
  if (fen < MIN_WITHDRAWAL_FEN) refuse('最低提现金额50元')
  // Earlier pending requests are already deducted here. With 7000 fen left, "70.00" passes and
  // "70.01" is refused.
  if (fen > balanceFen(db, user.id)) refuse('超出可提现余额')
  const payment_method =
    ['wechat', 'alipay'].find((method) => method === body.payment_method) ?? refuse('请选择收款方式')
  // The refusals inside the object run before `insert` is called, so a missing account or name
  // stores nothing.
  const { id } = db.insert('withdrawal', {
    user_id: user.id,
    fen,
    payment_method,
    account: text(body.account, 'title') || refuse('请输入收款账号'),
    account_name: text(body.account_name, 'partner') || refuse('请输入收款人姓名'),
    status: 'pending',
    settled_at: null,
  })
  return { id }
}

/**
 * Endpoints for promoters, who see their customers and commissions and request withdrawals, and for
 * operators, who set the rates and terms of the programme.
 */
export function addPromoterRoutes(api: Api) {
  api.get('/admin/promoter/activity-settings', ({ db }) => programmeOf(db))
  api.put('/admin/promoter/activity-settings', changeProgramme)
  api.get('/admin/promoter/rates', ({ db, query }) =>
    promoters(db)
      .filter(({ nickname, phone }) => mentions(query.q, nickname, phone))
      .map((account) => describePromoter(db, account)),
  )
  api.put('/admin/promoter/rates/:id', changeRate)

  api.get('/promoter/info', ({ db, user }): AllFields<PromoterInfo> => {
    const balance = balanceFen(db, user.id) / 100
    return { direct_count: customersOf(db, user.id).length, balance, withdrawable: balance }
  })
  api.get('/promoter/activity-review', activityReview)
  api.get('/promoter/team', team)
  api.get('/promoter/commissions', commissions)
  api.get('/promoter/withdrawals', ({ db, user, query }) => {
    const { list, total } = db.page('withdrawal', { user_id: user.id }, requestedPage(query, 20))
    return {
      list: list.map(({ id, created_at, fen, status, settled_at }): AllFields<PromoterWithdrawal> => ({
        id,
        created_at,
        status,
        settled_at,
        amount: fen / 100,
      })),
      total,
    }
  })
  api.post('/promoter/withdraw', withdraw)
}
