/*
 * Serves the user's own profile: wage statistics, employment history, skills, nickname, pay
 * settings and referral link. It also lets a factory rate its workers, and these ratings feed the
 * average in the profile statistics. Most handlers read the signed-in account and write through
 * changeAccount. Wage figures are not stored here but calculated on each request from wagesOf,
 * which both the profile and its statistics use. Amounts are handled in fen and leave in yuan.
 */
import type {
  SalarySettings,
  SalaryStats,
  WorkProfile,
  WorkProfileStats,
} from '../../src/core/model/independent'
import { type Account, type AccountFields, changeAccount, ownPayTerms } from '../accounts'
import type { Api, ApiRequest } from '../api'
import { monthOf, now } from '../clock'
import type { Database, Fields, AllFields } from '../database'
import { daysWorked, earningsIn, total } from '../earnings'
import { ordersDone, pastEmployments, skillsOf } from '../employments'
import { fenOf, flag, requestedMonth, number, sum, text } from '../fields'
import { type PayTerms, salaryType, wageRate } from '../payTerms'
import { refuse } from '../refusal'
import { idLevel } from './factory/base/roster'
import { wagesOf } from './book'

/** The requested pay settings. Missing fields keep their values. */
function requestedPay(body: Fields, before: PayTerms): PayTerms {
  const rate = (field: 'daily_salary' | 'monthly_salary' | 'hourly_rate') =>
    text(body[field]) ? wageRate(body[field]) : before[field]
  // The defaults replace only fields that are undefined. A field sent as null or as an empty
  // string goes on to the checks below.
  const {
    full_attendance_enabled: rewards = before.full_attendance_enabled,
    full_attendance_days = before.full_attendance_days,
    full_attendance_bonus = before.full_attendance_bonus,
  } = body
  const [days, bonus] = [number(full_attendance_days), number(full_attendance_bonus)]
  if (!(Number.isInteger(days) && days >= 1 && days <= 31)) refuse('满勤天数须为1～31的正整数')
  // Written as a negated range so that NaN is refused as well.
  if (!(bonus >= 0 && bonus <= 1_000_000)) refuse('满勤奖须为≥0的数字')
  return {
    salary_type: salaryType(body.salary_type, before.salary_type),
    daily_salary: rate('daily_salary'),
    monthly_salary: rate('monthly_salary'),
    hourly_rate: rate('hourly_rate'),
    full_attendance_enabled: flag(rewards),
    full_attendance_days: days,
    full_attendance_bonus: fenOf(bonus) / 100,
  }
}

/**
 * The account is compared in the form describeSalary gives, before anything is written, so that
 * settings changed in the meantime aren't overwritten. For a member of a factory, the terms go
 * into own_pay and leave the account's direct pay fields alone; anyone else has them in those
 * fields.
 */
function salarySettings(request: ApiRequest) {
  const { db, user, body } = request
  request.needUnchanged(describeSalary(user))
  const terms = requestedPay(body, ownPayTerms(user))
  return describeSalary(changeAccount(db, user.id, user.factory_id ? { own_pay: terms } : terms))
}

function describeSalary(account: AccountFields): AllFields<SalarySettings> {
  const terms = ownPayTerms(account)
  return { ...terms, full_attendance_enabled: terms.full_attendance_enabled ? 1 : 0 }
}

/** A person's wages from all sources, by month and for the latest year with wages. */
function salaryStatsOf(db: Database, user: Account): AllFields<SalaryStats> {
  // Months are taken from the days of the wages, so gaps produce no empty rows. Each amount is
  // converted to yuan, but the yearly total converts back to fen before adding: 0.1 + 0.2 in
  // floating point would not give exactly 0.3.
  const wages = wagesOf(db, user)
  const monthly = [...new Set(wages.map(({ day }) => monthOf(day)))]
    .map((name) => {
      const [year, month] = name.split('-').map(Number) as [number, number]
      const ofMonth = earningsIn(wages, name)
      // 123450 fen become 1234.5 yuan. Months with neither an amount nor a working day are dropped
      // afterwards.
      return { year, month, amount: total(ofMonth) / 100, work_days: daysWorked(ofMonth) }
    })
    .filter(({ amount, work_days }) => amount || work_days)
    .sort((one, other) => other.year - one.year || other.month - one.month)
  // The list is sorted newest first, so its first row holds the latest year with wages. Without
  // any wages, the current year is shown with zero totals.
  const year = monthly[0]?.year ?? Number(now().slice(0, 4))
  // The filter creates a new array, so reversing it into calendar order leaves the order of
  // monthly unchanged.
  const months = monthly.filter((row) => row.year === year).reverse()
  return {
    monthly,
    yearly: {
      year,
      total: sum(months, ({ amount }) => fenOf(amount)) / 100,
      work_days: sum(months, ({ work_days }) => work_days),
      months,
    },
  }
}

function workProfile({ db, user }: ApiRequest): AllFields<WorkProfile> {
  return {
    profile: {
      username: user.username,
      permanent_id: String(user.id),
      id_level: idLevel(user.id),
      id_type: 'free',
      work_type: user.work_type ?? null,
      entry_date: user.created_at.slice(0, 10),
      status: user.factory_id ? '在职' : '自由职业',
    },
    factory_history: pastEmployments(db, user.id),
    skills: skillsOf(db, user.id),
    salary_stats: salaryStatsOf(db, user),
    isInFactory: Boolean(user.factory_id),
    salary_settings: describeSalary(user),
  }
}

/**
 * Accepts an array or its JSON text. Text that can't be parsed stays a string and is refused
 * because it isn't an array, as is valid JSON of another type, such as a number. Blank tags are
 * dropped and duplicates kept once, in the order of their first appearance.
 */
function skillTags(value: unknown) {
  let tags = value
  try {
    if (typeof value === 'string') tags = JSON.parse(value)
  } catch {
    // Rejected below.
  }
  if (!Array.isArray(tags)) return refuse('技能标签格式不正确')
  return [...new Set(tags.map((tag) => text(tag, 'word')).filter(Boolean))]
}

/**
 * Endpoints for nickname, pay settings, work profile and referral code, and for a factory's ratings of its
 * workers.
 */
export function addProfileRoutes(api: Api) {
  api.get('/independent/profile', workProfile)
  api.get('/independent/profile/stats', ({ db, user }): AllFields<WorkProfileStats> => {
    const employments = pastEmployments(db, user.id)
    const ratings = db.find('rating', { worker_id: user.id })
    // Dividing by at least 1 gives an average of 0 instead of NaN when there are no ratings.
    // Ratings of 4, 4 and 5 give 4.333, which is returned as 4.3.
    const rated = sum(ratings, ({ rating }) => rating) / (ratings.length || 1)
    return {
      total_work_days: daysWorked(wagesOf(db, user)),
      rating_avg: Number(rated.toFixed(1)),
      order_count: ordersDone(db, user.id).length,
      factory_history: employments.map(({ factory_name, days, orders }) => ({ factory_name, days, orders })),
      skill_tags: JSON.stringify(user.skill_tags),
    }
  })
  // Tags are stored as an array but returned as JSON text, the same form in which the statistics
  // return them.
  api.put('/independent/profile/skills', ({ db, user, body }) => {
    const tags = skillTags(body.skill_tags)
    changeAccount(db, user.id, { skill_tags: tags })
    return { skill_tags: JSON.stringify(tags) }
  })
  api.post('/independent/profile/rating', (request) => {
    const { db, user, body } = request
    request.demand('member_mgmt')
    // The search includes the factory, so a worker of another factory is reported as not found.
    const worker = db.first('account', { id: number(body.worker_id), factory_id: request.factoryId })
    const rating = number(body.rating)
    if (!worker) refuse('员工不存在', 404)
    if (!(rating >= 0.5 && rating <= 5)) refuse('评分须为 0.5～5 分')
    // These three fields identify a rating. Rating the same worker again for the same month
    // replaces score, comment and rater instead of adding a row, so a month counts once per
    // factory in the average.
    const month = {
      factory_id: request.factoryId,
      worker_id: worker.id,
      work_month: requestedMonth({ month: text(body.work_month) }),
    }
    const fields = { ...month, rating, comment: text(body.comment, 'note'), rated_by: user.id }
    const before = db.first('rating', month)
    return before ? db.change('rating', before.id, fields) : db.insert('rating', fields)
  })
  api.get('/independent/nickname', ({ user }) => ({ nickname: user.nickname }))
  api.post('/independent/update-nickname', ({ db, user, body }) => {
    const nickname = text(body.nickname, 'name') || refuse('请输入昵称')
    changeAccount(db, user.id, { nickname })
    return { nickname }
  })
  api.put('/independent/salary-settings', salarySettings)
  api.put('/independent/user/balance', ({ db, user, body }) => {
    const yuan = number(body.initial_balance)
    // The balance may be negative, for someone who starts with debts: -12.5 is stored as -1250
    // fen. The negation also refuses NaN.
    if (!(Math.abs(yuan) <= 100_000_000)) refuse('请输入有效金额')
    const fen = fenOf(yuan)
    changeAccount(db, user.id, { initial_balance_cents: fen })
    return { initial_balance: fen / 100 }
  })
  api.get('/id/info', ({ user }) => ({ has_id: true, permanent_id: String(user.id) }))
  api.get('/independent/user/share-code', ({ user }) => ({ share_code: user.share_code }))
  api.post('/independent/user/mini-invite-link', ({ user, headers }) => {
    // Requests without an Origin header get a link built from the host they were sent to.
    const origin = headers.get('origin') ?? `http://${headers.get('host') ?? 'localhost'}`
    return { url: `${origin}/share?ref=${user.share_code}`, ref: user.share_code }
  })
}
