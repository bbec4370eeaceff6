import { changesOfEdit } from '@/core/edits'
import { shortDayText } from '@/core/format/dates'
import { fenText, formatMoney } from '@/core/format/money'
import { isDecision } from '@/core/outbox/facts'
import { hasUnsettledOutbox, listOutboxItems, outboxStatusLabel, type OutboxItem } from '@/core/outbox/outbox'
import type { StatusTable, Tone } from '@/ui/lists/StatusTag.vue'

/** The writes that the service hasn't accepted yet, the last sent or changed first. */
export async function listPendingWrites(): Promise<OutboxItem[]> {
  const items = await listOutboxItems()
  return items
    .filter((item) => hasUnsettledOutbox([item]))
    .sort((a, b) => (b.updatedAt || 0) - (a.updatedAt || 0))
}

/** Names for the outbox domains of writes. The first match counts. */
const DOMAINS: [RegExp, string][] = [
  [/^records\./, '报工'],
  [/^bookkeeping/, '记账'],
  [/^groups/, '班组'],
  [/other-income$/, '其他收入'],
  [/salary|allowance/, '工资档'],
  [/purchase|sale/, '销采'],
  [/^arap\./, '账款'],
  [/^supplier\./, '送货'],
  [/^tools\./, '工具'],
  [/\.overtime$/, '加班'],
  [/\.penalty$/, '罚款'],
  [/\.leave$/, '请假'],
  [/\.attendance$/, '出勤'],
  [/\.piece$/, '计件'],
  [/\.daily$/, '日工'],
  [/\.hourly$/, '小时工'],
  [/\.monthly$/, '月薪'],
  [/\.payment$/, '收款'],
  [/\.bonus$/, '奖金'],
  [/^attendance/, '打卡'],
  [/^borrowing/, '借支'],
  [/^former-/, '补改工价'],
  [/^independent\./, '记工'],
  [/^(staff|roles|exits|secondments|contracts)/, '员工'],
  [/^products/, '产品'],
  [/^production/, '生产'],
  [/^bom/, '配方'],
  [/inventory|^multi-warehouse|^materials/, '库存'],
  [/^equipment/, '设备'],
  [/^quality/, '质检'],
  [/^announce/, '公告'],
  [/^dispatch/, '工单'],
  [/^shift-handovers/, '交接班'],
  [/invite/, '邀请码'],
]

const domainLabel = (domain: string) => DOMAINS.find(([pattern]) => pattern.test(domain))?.[1] ?? '其它'

const STATUS_TEXTS: Record<string, string> = {
  work: '上班',
  rest: '休息',
  leave: '请假',
  approved: '同意',
  rejected: '拒绝',
}

const DATE_FIELDS = [
  'work_date',
  'start_date',
  'payment_date',
  'production_date',
  'purchase_date',
  'sale_date',
  'date',
] as const

type Data = Partial<
  Record<(typeof DATE_FIELDS)[number] | 'name' | 'type' | 'status', string> &
    Record<'quantity' | 'work_hours' | 'amount_cents' | 'amount', number>
>

/** Describes a write by its data, if its form gave no summary. */
const factsOf = ({ name, type, status = '', quantity, work_hours, amount_cents, amount }: Data) => [
  name ?? type ?? STATUS_TEXTS[status],
  quantity && `数量 ${quantity}`,
  work_hours && `${work_hours}小时`,
  amount_cents ? fenText(amount_cents) : amount && `${formatMoney(amount)}元`,
]

/**
 * Describes a write by kind, day, subject and amount, such as "加班 · 1月5日 · ¥88.80元". Users need this to
 * enter a rejected write again.
 */
export function writeTitle({ domain, summary, payload, createdAt }: OutboxItem): string {
  const data = Object(payload.data) as Data
  // An edit also contains dates that it doesn't change, such as a machine's purchase date.
  const changes = payload.method === 'put' ? (changesOfEdit(data) as Data) : data
  const day =
    DATE_FIELDS.map((name) => changes[name]).find(Boolean) ?? /\d{4}-\d\d-\d\d$/.exec(payload.url)?.[0]
  const facts = summary ? [summary] : factsOf(data)
  return [
    domainLabel(domain),
    payload.method === 'delete' && '删除',
    shortDayText(day ?? new Date(createdAt)),
    ...facts,
  ]
    .filter(Boolean)
    .join(' · ')
}

/**
 * Whether a colleague may have reported the same batch for the team. Sent again, this report counts as
 * another batch.
 */
const isPerhapsSameBatch = ({ conflict, domain }: OutboxItem) =>
  Boolean(conflict) && domain === 'records.group-report'

/** Why the service hasn't accepted a write yet. Empty if it hasn't failed yet. */
export function waitReason(item: OutboxItem): string {
  const { conflict, lastError, retries } = item
  if (isPerhapsSameBatch(item)) return `${conflict!.message}。是另外一批请点重试，是同一批请丢弃。`
  return conflict?.message || lastError || (retries > 0 ? `已重试 ${retries} 次` : '')
}

const TONES = {
  pending: 'warn',
  syncing: 'info',
  failed: 'bad',
  dead: 'bad',
  rejected: 'warn',
} satisfies Record<string, Tone>

/** Labels and colours for the status of a write. */
export const WRITE_STATUSES: StatusTable = {
  ...Object.fromEntries(
    Object.entries(TONES).map(([status, tone]) => [status, [outboxStatusLabel(status), tone]]),
  ),
  conflict: [outboxStatusLabel('', { conflict: true }), 'warn'],
}

/** Whether another person has already decided differently. The user can only acknowledge that. */
export const isOverruled = (item: OutboxItem) => Boolean(item.conflict) && isDecision(item)

/**
 * Whether the user can send a write now. Not if the service has rejected it or another person has decided.
 */
export const isRetryable = (item: OutboxItem) =>
  ['pending', 'syncing', 'failed', 'dead'].includes(item.status) && !isOverruled(item)

/**
 * Whether "retry all" includes a write. It leaves out a team's report that a colleague may already have sent:
 * only the user knows whether it is the same batch.
 */
export const isRetriedWithAll = (item: OutboxItem) => isRetryable(item) && !isPerhapsSameBatch(item)

/** The message after "retry all", with the numbers of accepted and failed writes. */
export function retryAllText(done: number, failed: number): string {
  if (done && failed) return `成功 ${done}，失败 ${failed}`
  if (failed) return '重试仍失败'
  return done ? `已同步 ${done} 条` : '无可重试项'
}
