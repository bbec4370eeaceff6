import {
  type AccountFields,
  type SalaryType,
  type SessionFields,
  factoryNameOf,
  hashPassword,
  revokeSessions,
} from '../accounts'
import type { Api, Ask } from '../api'
import { now } from '../clock'
import type { Database } from '../database'
import { fenOf, flag, monthAsked, number, text, typedFen, without } from '../fields'
import { refuse } from '../refusal'
import { type Secrets, newPassword, phoneNumber } from '../secrets'
import { daysWorked, earningsOf, total } from '../workBook'
import { endMembership } from './factoryMembers'
import { monthlyWages } from './statistics'

const change = (db: Database, id: number, fields: Partial<AccountFields>) =>
  db.change<AccountFields>('account', id, fields)

const setPassword = (db: Database, id: number, typed: unknown) =>
  change(db, id, { password: hashPassword(newPassword(typed)), need_change_password: false })

function freePhone({ db, user }: Ask, value: unknown) {
  const phone = phoneNumber(value)
  const owner = db.first('account', { phone })
  return owner && owner.id !== user.id ? refuse('该手机号已绑定其他账号') : phone
}

/** Phone, password and devices of the signed-in person. */
export function answerAccountSecurity(api: Api, secrets: Secrets) {
  api.get('/independent/account-security', ({ user }) => ({
    phone: user.phone,
    phone_bound: Boolean(user.phone),
    wechat_bound: false,
    has_usable_password: Boolean(user.password),
    id_changed_count: user.id_changed_count,
  }))
  api.post('/independent/change-password', ({ db, user, body }) => {
    secrets.checkPassword(user, body.old_password, '', '旧密码不正确')
    setPassword(db, user.id, body.new_password)
    revokeSessions(db, user.id)
    return { force_relogin: true, data: { force_relogin: true } }
  })
  api.post('/independent/set-password', ({ db, user, body }) => {
    const phone = phoneNumber(body.phone)
    if (phone !== user.phone) refuse('请使用已绑定的手机号')
    secrets.checkSmsCode(phone, body.sms_code)
    setPassword(db, user.id, body.new_password)
  })
  api.post(
    '/independent/reset-password',
    ({ db, body }) => {
      const phone = phoneNumber(body.phone)
      secrets.checkSmsCode(phone, body.sms_code)
      const account = db.first<AccountFields>('account', { phone }) ?? refuse('该手机号还没有注册')
      setPassword(db, account.id, body.new_password)
      revokeSessions(db, account.id)
      return { reset: true }
    },
    { open: true },
  )
  api.post('/independent/bind-phone', (ask) => {
    const { db, user, body } = ask
    const phone = freePhone(ask, body.phone)
    // The number in use can only be left by showing that it is one's own.
    if (user.phone && user.phone !== phone) refuse('已绑定手机号，请使用「更换手机号」')
    secrets.checkSmsCode(phone, body.sms_code)
    const password = user.password ?? hashPassword(newPassword(body.new_password))
    change(db, user.id, { phone, password })
  })
  api.post('/independent/change-phone', (ask) => {
    const { db, user, body } = ask
    if (text(body.old_phone) !== user.phone) refuse('旧手机号不正确')
    const phone = freePhone(ask, body.new_phone)
    secrets.checkSmsCode(user.phone, body.sms_code)
    secrets.checkSmsCode(phone, body.new_sms_code)
    change(db, user.id, { phone })
  })
  api.post('/independent/unbind-phone', ({ db, user }) => {
    if (!user.password) refuse('请先设置登录密码，再解绑手机号')
    change(db, user.id, { phone: null })
    revokeSessions(db, user.id)
  })
  api.post('/independent/unbind-wechat', () => refuse('当前账号没有绑定微信'))

  api.post(
    '/independent/logout',
    ({ db, session }) => {
      if (session) db.change<SessionFields>('session', session.id, { revoked_at: now() })
    },
    { open: true },
  )
  api.post('/independent/delete-account', (ask) => {
    const { db, user } = ask
    if (user.factory_role === 'boss') refuse('您名下还有工厂，请先转让或注销工厂')
    if (user.factory_id) endMembership(ask, user, { phone: null, reason: '已注销账号' })
    revokeSessions(db, user.id)
    for (const kind of PERSONAL_KINDS)
      for (const row of db.find(kind, { user_id: user.id })) db.remove(kind, row.id)
    db.remove('account', user.id)
  })

  api.get('/devices', ({ db, user, session }) =>
    db
      .find<SessionFields>('session', { user_id: user.id })
      .reverse()
      .map((device) => ({
        ...without(device, 'token_hash'),
        last_active: device.last_seen_at,
        is_current: device.id === session?.id,
      })),
  )
  api.delete('/devices/:id', ({ db, user, id }) => {
    const device = db.first('session', { user_id: user.id, id }) ?? refuse('设备不存在', 404)
    db.change<SessionFields>('session', device.id, { revoked_at: now() })
  })
}

/** What goes when a person ends the account. What a factory has booked stays with the factory. */
const PERSONAL_KINDS = [
  'work_record',
  'work_product',
  'work_place',
  'work_payment',
  'work_day',
  'work_month',
  'bonus',
  'book_category',
  'book_entry',
  'borrowing',
  'wage_paid',
  'memo',
  'notification',
  'supplier_relation',
  'supplier_delivery',
  'share_link',
  'wecom_identity',
]

const SALARY_TYPES: SalaryType[] = ['piece', 'daily', 'monthly', 'hourly']
export const salaryType = (asked: unknown, otherwise: SalaryType) =>
  text(asked) ? (SALARY_TYPES.find((type) => type === asked) ?? refuse('薪资方式不正确')) : otherwise

/** What a day, a month or an hour pays, in yuan. */
export const wageRate = (value: unknown) => typedFen(value, '请输入有效的工资标准') / 100

function salarySettings({ db, user, body }: Ask) {
  const fields: Partial<AccountFields> = { salary_type: salaryType(body.salary_type, user.salary_type) }
  for (const field of ['daily_salary', 'monthly_salary', 'hourly_rate'] as const)
    if (body[field] != null && body[field] !== '') fields[field] = wageRate(body[field])
  if (body.full_attendance_enabled !== undefined)
    fields.full_attendance_enabled = flag(body.full_attendance_enabled)
  if (body.full_attendance_days !== undefined) {
    const days = number(body.full_attendance_days)
    fields.full_attendance_days =
      Number.isInteger(days) && days >= 1 && days <= 31 ? days : refuse('满勤天数须为1～31的正整数')
  }
  if (body.full_attendance_bonus !== undefined) {
    const bonus = number(body.full_attendance_bonus)
    fields.full_attendance_bonus =
      bonus >= 0 && bonus <= 1_000_000 ? fenOf(bonus) / 100 : refuse('满勤奖须为≥0的数字')
  }
  return describeSalary(change(db, user.id, fields))
}

const describeSalary = (account: AccountFields) => ({
  salary_type: account.salary_type,
  daily_salary: account.daily_salary,
  monthly_salary: account.monthly_salary,
  hourly_rate: account.hourly_rate,
  full_attendance_enabled: account.full_attendance_enabled ? 1 : 0,
  full_attendance_days: account.full_attendance_days,
  full_attendance_bonus: account.full_attendance_bonus,
})

function workProfile({ db, user }: Ask) {
  const earnings = earningsOf(db, user)
  const thisYear = Number(now().slice(0, 4))
  const { months, year_total: yearTotal, year_days: yearDays } = monthlyWages(earnings, thisYear)
  const monthly = [...new Set(earnings.map(({ month }) => month))]
    .sort()
    .reverse()
    .map((month) => {
      const ofMonth = earnings.filter((earning) => earning.month === month)
      const [year, number] = month.split('-').map(Number)
      return { year, month: number, amount: total(ofMonth) / 100, work_days: daysWorked(ofMonth) }
    })
  const salaryStats = {
    monthly,
    yearly: {
      year: thisYear,
      total: Number(yearTotal),
      work_days: yearDays,
      months: months.filter((month) => month.work_days),
    },
  }
  const history = db.find('exit', { user_id: user.id }).map((exit) => ({
    exit_id: exit.id,
    factory_name: db.get('factory', Number(exit.factory_id))?.name ?? '',
    start_date: text(exit.joined_at).slice(0, 10),
    end_date: exit.date,
  }))
  return {
    profile: {
      username: user.username,
      permanent_id: String(user.id),
      id_level: 0,
      id_type: 'free',
      work_type: null,
      entry_date: user.created_at.slice(0, 10),
      status: user.factory_id ? '在职' : '自由职业',
      factory_name: factoryNameOf(db, user),
    },
    factory_history: history,
    factoryHistory: history,
    skills: [],
    salary_stats: salaryStats,
    salaryStats,
    isInFactory: Boolean(user.factory_id),
    salary_settings: describeSalary(user),
  }
}

function skillTags(value: unknown) {
  let tags = value
  try {
    if (typeof value === 'string') tags = JSON.parse(value)
  } catch {
    // refused below
  }
  if (!Array.isArray(tags)) return refuse('技能标签格式不正确')
  return [...new Set(tags.map((tag) => text(tag, 20)).filter(Boolean))]
}

/** Name, pay settings, work file and referral code of the signed-in person. */
export function answerProfile(api: Api) {
  api.get('/independent/profile', workProfile)
  api.get('/independent/profile/stats', ({ db, user }) => {
    const ratings = db.find<{ rating: number }>('rating', { worker_id: user.id })
    const rated = ratings.reduce((all, { rating }) => all + rating, 0) / (ratings.length || 1)
    return {
      total_work_days: daysWorked(earningsOf(db, user)),
      rating_avg: Number(rated.toFixed(1)),
      order_count: 0,
      factory_history: [],
      skill_tags: JSON.stringify(user.skill_tags),
    }
  })
  api.put('/independent/profile/skills', ({ db, user, body }) => {
    const tags = skillTags(body.skill_tags)
    change(db, user.id, { skill_tags: tags })
    return { skill_tags: JSON.stringify(tags) }
  })
  api.post('/independent/profile/rating', (ask) => {
    const { db, user, body } = ask
    ask.demand('member_mgmt')
    const worker = db.first('account', { id: number(body.worker_id), factory_id: ask.factoryId })
    const rating = number(body.rating)
    if (!worker) refuse('员工不存在', 404)
    if (!(rating >= 1 && rating <= 5)) refuse('评分须为 1～5 分')
    const month = {
      factory_id: ask.factoryId,
      worker_id: worker.id,
      work_month: monthAsked({ month: text(body.work_month) }),
    }
    const fields = { ...month, rating, comment: text(body.comment, 500), rated_by: user.id }
    const before = db.first('rating', month)
    return before ? db.change('rating', before.id, fields) : db.insert('rating', fields)
  })
  api.get('/independent/nickname', ({ user }) => ({ nickname: user.nickname }))
  api.post('/independent/update-nickname', ({ db, user, body }) => {
    const nickname = text(body.nickname, 30) || refuse('请输入昵称')
    change(db, user.id, { nickname })
    return { nickname }
  })
  api.put('/independent/salary-settings', salarySettings)
  api.put('/independent/user/balance', ({ db, user, body }) => {
    const yuan = number(body.initial_balance)
    if (!(Math.abs(yuan) <= 100_000_000)) refuse('请输入有效金额')
    const fen = fenOf(yuan)
    change(db, user.id, { initial_balance_cents: fen })
    return { initial_balance: fen / 100 }
  })
  api.get('/independent/user/share-code', ({ user }) => ({ share_code: user.share_code }))
  api.post('/independent/user/mini-invite-link', ({ user, headers }) => {
    const origin = headers.get('origin') ?? `http://${headers.get('host') ?? 'localhost'}`
    return { url: `${origin}/register?ref=${user.share_code}`, ref: user.share_code }
  })
}
