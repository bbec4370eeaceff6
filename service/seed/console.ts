/*
 * Fills the operators' console with entries dated backwards from the present, so the data looks
 * recent whenever it is seeded. Constant tables hold the texts and their ages in minutes, and
 * `ago` turns an age into a timestamp. Feedback and commissions are tied to accounts found by
 * fixed phone numbers, so those accounts must exist first. Faults stand alone and need no account.
 */
import { lastMonths, minutesFromNow } from '../clock'
import type { Database } from '../database'
import { countFaults, type Fault } from '../routes/console/faults'
import type { Commission } from '../routes/console/promoters'
import { openTicket, addFeatureRequest } from '../routes/console/feedback'
import { seededNumbers } from './steadyNumbers'

const HOUR = 60
const DAY = 24 * HOUR
/**
 * Takes a positive age in minutes; a smaller number is a later moment.
 */
const ago = (minutes: number) => minutesFromNow(-minutes)

/** source, component, type, message, level, count, minutes since first and last seen, note if resolved */
type FaultLine = [string, string, string, string, string, number, number, number, string?]
const FAULTS: FaultLine[] = [
  ['frontend', 'POST /factory/records', 'ApiError', '服务暂时出错，请稍后重试', 'error', 14, 5 * DAY, 25],
  [
    'frontend',
    'render',
    'TypeError',
    "Cannot read properties of undefined (reading 'unit_price')",
    'error',
    9,
    3 * DAY,
    50,
  ],
  [
    'backend',
    'GET /reports/summary',
    'TimeoutError',
    '查询超过 10 秒仍未完成',
    'warning',
    31,
    6 * DAY,
    3 * HOUR,
  ],
  [
    'frontend',
    'promise',
    'QuotaExceededError',
    '本机存储空间已满，无法保存',
    'warning',
    6,
    4 * DAY,
    7 * HOUR,
  ],
  ['agent', 'backup', 'BackupDelayed', '夜间备份比计划晚了 42 分钟', 'info', 2, 2 * DAY, 13 * HOUR],
  ['guardian', 'release-check', 'SizeWarning', '首屏脚本超过预算 3 kB', 'warn', 1, DAY, DAY],
  ['frontend', 'scanner', 'NotAllowedError', '相机权限被拒绝', 'info', 22, 6 * DAY, 30 * HOUR],
  [
    'backend',
    'POST /attendance/punch',
    'LockError',
    '同一行被两次写入，已自动重试',
    'error',
    4,
    6 * DAY,
    2 * DAY,
    '已排查修复',
  ],
]
const TRACE = `  at priceOf (prices.js:41:18)
  at bookOutput (output.js:112:9)
  at answer (api.js:201:22)`

function seedFaults(db: Database) {
  for (const [source, component, error_type, error_message, level, count, first, last, note] of FAULTS) {
    // Optional fields are spread in, so a fault without a note has no `resolution_note` key at
    // all, and one from outside the backend has no `stack_trace`.
    const fault: Fault = {
      source,
      component,
      error_type,
      error_message,
      level,
      url: source === 'frontend' ? '/factory/worker-home' : '',
      occurrence_count: count,
      first_seen: ago(first),
      last_seen: ago(last),
      resolved: note ? 1 : 0,
      ...(note && { resolution_note: note }),
      ...(source === 'backend' && { stack_trace: `${error_type}: ${error_message}\n${TRACE}` }),
    }
    db.insert('fault', { ...fault, created_at: ago(first) })
    // Besides the total in the row, each occurrence is counted at its own time, spread evenly back
    // from the last one. For 14 occurrences between 7200 and 25 minutes ago, the steps give 25,
    // 538 and so on up to 6688 minutes.
    for (let time = 0; time < count; time++)
      countFaults(db, ago(last + Math.round(((first - last) * time) / count)))
  }
}

const FEATURE_REQUESTS: [string, string | null, number, string[], string?][] = [
  ['希望工资条能直接发到微信', '工资', 5 * DAY, ['13800000003', '13800000002', '13800000007']],
  ['产品多的时候，想把常用的排在最前面', '记工', 3 * DAY, ['13800000001', '13800000003'], 'planned'],
  ['能不能按班组导出出勤表？', '考勤', 9 * DAY, ['13800000004'], 'done'],
  ['想要粤语的语音播报', null, 2 * DAY, ['13800000001', '13800000001']],
]

const TICKETS: [string, string, number][] = [
  ['13800000003', '昨天报的 120 件少了 20 件，帮我看看是不是没有传上去。', 1],
  ['13800000002', '新来的工人扫码后看不到我们厂\n他用的是旧手机，换了两个浏览器都一样。', 2],
  ['13800000005', '打印工资条时，名字长的那一列被截断了。', 4],
]

function seedFeedback(db: Database) {
  const writer = (phone: string) => db.first('account', { phone })!
  for (const [content, category, minutes, phones, status] of FEATURE_REQUESTS) {
    // Each further phone asks an hour after the one before: an age of 5 days gives 7200, 7140 and
    // 7080 minutes ago. A phone listed twice sends the same text twice.
    const ids = phones.map((phone, index) =>
      addFeatureRequest(db, content, writer(phone).id, { at: ago(minutes - index * HOUR), category }),
    )
    // The status is set on the id returned for the first phone.
    if (status) db.change('feature_request', ids[0]!, { status })
  }
  for (const [phone, content, rating] of TICKETS)
    openTicket({ db, account: writer(phone), body: { rating } }, content)
}

/** This service sells nothing, so the orders behind the commissions are made up. */
function seedPromoters(db: Database) {
  const [promoter, partner] = ['13800000001', '13900000151'].map((phone) => db.first('account', { phone })!)
  // An account without a phone is compared as an empty string and drops out.
  const customers = db.find('account').filter(({ phone }) => /^139000001(1\d|5\d)$/.test(phone ?? ''))
  for (const { id } of customers.slice(2)) db.change('account', id, { referred_by: promoter!.id })
  for (const { id } of customers.slice(0, 2)) db.change('account', id, { referred_by: partner!.id })
  const between = seededNumbers(30)
  // The loop needs at least three customers, as the first two belong to the partner. With exactly
  // two, the remainder by zero is NaN and the customer lookup fails.
  for (let number = 0; number < 26; number++) {
    // Orders run from 75 days ago down to today in steps of three days. The last one, number 25,
    // is 0 days and 30 minutes old.
    const days = 75 - number * 3
    const order_type = number % 6 === 5 ? 'factory_onboard' : 'user_order'
    const order_fen = order_type === 'factory_onboard' ? 39_900 : between(2, 9) * 990
    // The commission is 30 percent, rounded to whole fen: 39900 gives 11970. Orders older than 30
    // days are settled, so numbers 0 to 14 are, except number 8, because the cancelled case is
    // tested first.
    const commission: Commission = {
      user_id: promoter!.id,
      customer_id: customers[2 + (number % (customers.length - 2))]!.id,
      order_type,
      order_fen,
      fen: Math.round(order_fen * 0.3),
      status: number % 9 === 8 ? 'cancelled' : days > 30 ? 'settled' : 'pending',
      note: order_type === 'factory_onboard' ? '工厂入驻' : '用户订单',
    }
    db.insert('commission', { ...commission, created_at: ago(days * DAY + number + 5) })
  }
  const review = { user_id: promoter!.id, review_month: lastMonths(2)[0]! }
  db.insert('promoter_review', { ...review, outcome: 'grace' })
  const paid = { payment_method: 'wechat', account: 'linxiaoman', account_name: '林小满' }
  db.insert('withdrawal', {
    ...paid,
    user_id: promoter!.id,
    fen: 6000,
    status: 'completed',
    settled_at: ago(12 * DAY),
    created_at: ago(14 * DAY),
  })
}

/** Data for the operators' console: sign-ins, errors, feature requests, tickets and promoters. */
export function seedConsole(db: Database) {
  // The further down the list, the longer ago the last sign-in.
  for (const [place, { id }] of db.find('account').entries())
    if (place < 20) db.insert('sign_in', { user_id: id, signed_in_at: ago(place * place * 4 * HOUR + 7) })
  // The two calls after this one look up accounts by phone and rely on finding them.
  seedFaults(db)
  seedFeedback(db)
  seedPromoters(db)
}
