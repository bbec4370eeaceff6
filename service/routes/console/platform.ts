/*
 * Answers the console's questions about the whole platform: totals, figures by day, and accounts.
 * It only reads, and works out each answer from the tables at the time of the request. Work is
 * kept in two tables, `work_record` and `output`, whose figures are reported separately and added
 * up. Sales and purchases count only while they are active, so reversing one also changes the
 * figures of past days.
 */
import type {
  AdminUser,
  AdminUserDetail,
  PlatformDailyRow,
  PlatformStats,
} from '../../../src/core/model/console'
import { groupBy } from '../../../src/core/groupBy'
import type { Account } from '../../accounts'
import type { Api, ApiRequest } from '../../api'
import { addDays, today } from '../../clock'
import { not, oneOf, since } from '../../conditions'
import type { Database, AllFields } from '../../database'
import { fenOf, plainText, roundQuantity } from '../../fields'
import { refuse } from '../../refusal'
import { requestedPage } from '../../resource'

/** Records of work. The same table also contains leave and penalties. */
const WORK = { record_type: oneOf(['normal', 'overtime']), deleted_at: null }

/** Number and amount of sales or purchases, without reversed ones. */
function tradeOf(db: Database, side: 'sale' | 'purchase') {
  // A reversed trade is no longer active, so neither its total nor its refund counts. One of 25
  // yuan with 5 refunded adds 20 to the amount and still counts as one trade.
  const valid = { status: 'active' }
  const yuan = db.sum(side, valid, 'total') - db.sum(side, valid, 'refunded')
  return { total_amount: fenOf(yuan) / 100, total: db.count(side, valid) }
}

function stats({ db }: ApiRequest): AllFields<PlatformStats> {
  const registered = { created_at: since(today()) }
  // Each record adds one of its two figures: the quantity if it has no net weight, otherwise the
  // weight. A record of 40 pieces weighing 12.5 kilograms adds 12.5.
  const independent = {
    // Weighed work counts in kilograms.
    total_quantity: roundQuantity(
      db.sum('work_record', { ...WORK, net_weight: null }, 'quantity') +
        db.sum('work_record', WORK, 'net_weight'),
    ),
    total_records: db.count('work_record', WORK),
  }
  const factory = {
    total_quantity: roundQuantity(db.sum('output', {}, 'quantity')),
    total_records: db.count('output', {}),
  }
  // Rows without a punch-in don't count as attendance. The set below counts a user with several
  // punches today once.
  const punches = db.find('attendance', { punch_date: today(), punch_in: not(null) })
  // `bom` counts products that have at least one item, not the items. Warehouses and materials
  // count only while active.
  return {
    total_users: db.count('account', {}),
    new_users_today: db.count('account', registered),
    total_factories: db.count('factory', {}),
    new_factories_today: db.count('factory', registered),
    production: {
      combined_quantity: roundQuantity(independent.total_quantity + factory.total_quantity),
      combined_records: independent.total_records + factory.total_records,
      independent,
      factory,
    },
    purchases: tradeOf(db, 'purchase'),
    sales: tradeOf(db, 'sale'),
    attendance: {
      total_records: db.count('attendance', { punch_in: not(null) }),
      today_users: new Set(punches.map(({ user_id }) => user_id)).size,
    },
    warehouse: {
      warehouses: db.count('warehouse', { status: 'active' }),
      materials: db.count('material', { status: 'active' }),
    },
    bom: { total: new Set(db.find('bom_item').map(({ product_id }) => product_id)).size },
  }
}

const DAYS = 30

/** Figures for each of the last thirty days, including days with none. */
function daily({ db }: ApiRequest) {
  // Offsets run from -29 to 0, which gives thirty days with today as the last.
  const days = Array.from({ length: DAYS }, (_, index) => addDays(today(), index + 1 - DAYS))
  const first = since(days[0]!)
  // The first ten characters are the date, so this takes plain dates as well as timestamps.
  const perDay = (moments: string[]) => groupBy(moments, (moment) => moment.slice(0, 10))
  // Both tables go into one list, because a day's figure doesn't tell them apart. Work belongs to
  // its `work_date`, even if it was entered on another day.
  const work = perDay([
    ...db.find('work_record', { ...WORK, work_date: first }).map(({ work_date }) => work_date),
    ...db.find('output', { work_date: first }).map(({ work_date }) => work_date),
  ])
  const users = perDay(db.find('account', { created_at: first }).map(({ created_at }) => created_at))
  const trades = perDay([
    ...db.find('sale', { status: 'active', sale_date: first }).map((sale) => plainText(sale.sale_date)),
    ...db
      .find('purchase', { status: 'active', purchase_date: first })
      .map((purchase) => plainText(purchase.purchase_date)),
  ])
  // Starts from the days and not from the records, so a day without records still gets a row with
  // zeros.
  return days.map((date): AllFields<PlatformDailyRow> => ({
    date,
    total_records: work.get(date)?.length ?? 0,
    new_users: users.get(date)?.length ?? 0,
    transactions: trades.get(date)?.length ?? 0,
  }))
}

/**
 * Names its fields one by one, so that others, such as `share_code`, stay out of the list of
 * users.
 */
const summaryOf = ({ id, nickname, phone, created_at }: Account): AllFields<AdminUser> => ({
  id,
  name: nickname,
  phone,
  created_at,
})

function users({ db, query }: ApiRequest) {
  const { list, total } = db.page(
    'account',
    {},
    { ...requestedPage(query, 20), searched: ['nickname', 'phone'] },
  )
  return { list: list.map(summaryOf), total }
}

function userDetail({ db, id }: ApiRequest): AdminUserDetail {
  const account = db.get('account', id) ?? refuse('用户不存在', 404)
  const { factory_id, factory_role, referred_by } = account
  const isOwner = factory_role === 'boss'
  // Factories the user has left, plus the present one. The set counts a factory once if the user
  // left and came back. A boss's own factory is left out, as it counts as owned.
  const joined = new Set(db.find('exit', { user_id: id }).map((exit) => exit.factory_id))
  if (factory_id && !isOwner) joined.add(factory_id)
  // The role is tested before the factory, so a boss with a `factory_id` is a `factory_owner` and
  // not a `worker`.
  return {
    ...summaryOf(account),
    user_type: isOwner ? 'factory_owner' : factory_id ? 'worker' : 'individual',
    // The code of the user who referred this person.
    referral_code: (referred_by && db.get('account', referred_by)?.share_code) || null,
    independent_record_count: db.count('work_record', { ...WORK, user_id: id }),
    factory_record_count: db.count('output', { user_id: id }),
    owned_factory_count: Number(isOwner),
    joined_factory_count: joined.size,
    last_login_at: db.first('sign_in', { user_id: id })?.signed_in_at ?? null,
  }
}

/** Endpoints for the operators: statistics of the whole platform, and the list of users. */
export function addPlatformRoutes(api: Api) {
  // None of these routes is `open`: they answer 401 without a sign-in, and 403 to anyone but the
  // operator.
  api.get('/admin/stats', stats)
  api.get('/admin/daily', daily)
  api.get('/admin/users', users)
  api.get('/admin/users/:id', userDetail)
}
