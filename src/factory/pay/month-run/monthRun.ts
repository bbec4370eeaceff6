import { errorText, isRejection } from '@/core/http/errors'
import type { WriteOptions } from '@/core/http/client'
import { formatMoney } from '@/core/format/money'
import type { StatementSummary } from '@/core/model/pay/wages'

/** The summary of a month without statements. */
export const emptyStatementSummary: Readonly<StatementSummary> = Object.freeze({
  total: 0,
  calculated: 0,
  reviewed: 0,
  approved: 0,
  partially_paid: 0,
  paid: 0,
  other: 0,
  can_approve: false,
  can_mark_paid: false,
})

const COUNTS = ['total', 'calculated', 'reviewed', 'approved', 'partially_paid', 'paid', 'other'] as const
const countOf = (value: unknown) => Math.max(0, Number(value) || 0)

/**
 * Completes the service's summary: counts may be missing or text, and missing flags are derived from them.
 */
export function normalizeStatementSummary(
  summary?: { [Field in keyof StatementSummary]?: unknown } | null,
  paid = false,
): StatementSummary {
  const counts = Object.fromEntries(COUNTS.map((name) => [name, countOf(summary?.[name])])) as Pick<
    StatementSummary,
    (typeof COUNTS)[number]
  >
  const open = counts.calculated + counts.reviewed
  const { can_approve, can_mark_paid } = summary ?? {}
  return {
    ...counts,
    can_approve: typeof can_approve === 'boolean' ? can_approve : open > 0,
    can_mark_paid:
      typeof can_mark_paid === 'boolean'
        ? can_mark_paid
        : !paid && !open && counts.approved + counts.partially_paid > 0,
  }
}

/** The state of the month's statements, such as "已批准·待发放". */
export function statementStatusText(summary: StatementSummary, paid: boolean): string {
  const open = summary.calculated + summary.reviewed
  if (paid || (summary.paid > 0 && !open && !summary.approved && !summary.partially_paid)) return '已发放'
  if (summary.can_approve) return open ? `待审核批准（${open} 条）` : '待审核批准'
  if (summary.partially_paid) return '部分已发放'
  if (summary.can_mark_paid || summary.approved) return '已批准·待发放'
  return summary.total ? '待处理' : '暂无工资单'
}

/** Whether the month has no statements yet and isn't paid. */
export const canGenerateStatements = (summary: StatementSummary, paid = false) => !paid && !summary.total

/** Statements with wrong figures from an old database. They are never approved. */
export const excludedStatementIds: readonly number[] = Object.freeze([675, 678, 1021, 1029, 1048])

const isId = (id: number) => Number.isInteger(id) && id > 0

/** The valid ids, each once, without the excluded ones. */
export const sanitizeApprovalIds = (ids: readonly unknown[]): number[] =>
  [...new Set(ids.map(Number))].filter((id) => isId(id) && !excludedStatementIds.includes(id))

interface StatementRow {
  id: unknown
  status?: unknown
}
const APPROVABLE = ['calculated', 'reviewed', 'pending']
const isPendingApproval = ({ status }: StatementRow) => APPROVABLE.includes(String(status ?? '').trim())

/** Ids of the statements that wait for approval, without the excluded ones. */
export const approvableStatementIds = (rows: readonly StatementRow[]) =>
  sanitizeApprovalIds(rows.filter(isPendingApproval).map(({ id }) => id))

/** How many excluded statements wait for approval. */
export const excludedCount = (rows: readonly StatementRow[]) =>
  rows.filter((row) => isPendingApproval(row) && excludedStatementIds.includes(Number(row.id))).length

/** Whether only excluded statements are left to approve. */
export const isHeldUpByExcluded = (rows: readonly StatementRow[]) =>
  !approvableStatementIds(rows).length && excludedCount(rows) > 0

/**
 * The result if the month has statements and all are approved or paid, as another user may have done it;
 * otherwise undefined.
 */
export function resultIfDoneElsewhere(month: string, rows: readonly StatementRow[]) {
  if (!rows.length || rows.some(isPendingApproval)) return undefined
  const isPaid = rows.every(({ status }) => status === 'paid')
  return { ok: true as const, message: `${month} 工资${isPaid ? '已经发放' : '单已经批准'}` }
}

type Send<Body, Reply> = (body: Body, options: WriteOptions) => Promise<Reply>
interface Failed {
  ok: false
  message: string
  /** No response: the request may have succeeded, so a retry uses the same idempotency key. */
  noResponse?: boolean
}

const NO_MONTH: Failed = { ok: false, message: '请先选择月份' }
const refused = (message: string): Failed => ({ ok: false, message })
const failed = (failure: unknown, text: string): Failed => ({
  ok: false,
  message: errorText(failure, text),
  noResponse: !isRejection(failure),
})

interface Generated {
  count?: unknown
  data?: { count?: unknown } | null
}
/**
 * Generates a month's statements. Never throws: the result has `ok` and a message, and counts as failed if no
 * statement was generated.
 */
export async function generateMonthStatements<Reply extends Generated>({
  month,
  generateApi,
  idempotencyKey = `salary.generate:${month}:${Date.now()}`,
}: {
  month: string
  generateApi: Send<{ month: string }, Reply>
  idempotencyKey?: string
}) {
  if (!month) return NO_MONTH
  try {
    const result = await generateApi({ month }, { idempotencyKey, quiet: true })
    const count = countOf(result?.data?.count ?? result?.count)
    if (!count) return refused('该月没有可生成工资的在职员工或有效收入')
    return { ok: true as const, message: `${month} 已生成 ${count} 条工资单，请审核批准`, result, count }
  } catch (failure) {
    return failed(failure, '生成工资单失败')
  }
}

interface Approved {
  approved?: boolean
  already?: boolean
  count?: unknown
}
/**
 * Approves the given statements, without the excluded ones; never throws. A retry with the same ids in the
 * same order has the same idempotency key.
 */
export async function approveMonthStatements<Reply extends Approved>({
  month,
  ids: requestedIds,
  approveApi,
}: {
  month: string
  ids: readonly unknown[]
  approveApi: Send<{ ids: number[] }, Reply>
}) {
  if (!month) return NO_MONTH
  const ids = sanitizeApprovalIds(requestedIds)
  if (!ids.length) return refused('没有可批准的工资单')
  try {
    const idempotencyKey = `salary.report.approve:${month}:${ids.join(',')}`
    const result = await approveApi({ ids }, { idempotencyKey, quiet: true })
    if (result?.approved !== true && result?.already !== true) return refused('服务器未确认工资已批准')
    const count = typeof result.count === 'number' ? result.count : ids.length
    const message = count ? `${month} 已批准 ${count} 条` : `${month} 工资单已是批准状态`
    return { ok: true as const, message, result, ids }
  } catch (failure) {
    return failed(failure, '批准失败')
  }
}

interface Paid {
  paid?: boolean
  paid_amount?: unknown
}
/** Marks a month's wages as paid. Never throws: the result has `ok` and a message. */
export async function markMonthPaid<Reply extends Paid>({
  month,
  payApi,
  idempotencyKey = `salary.report.pay:${month}:${Date.now()}`,
}: {
  month: string
  payApi: Send<{ month: string }, Reply>
  idempotencyKey?: string
}) {
  if (!month) return NO_MONTH
  try {
    const result = await payApi({ month }, { idempotencyKey, quiet: true })
    if (result?.paid !== true) return refused('服务器未确认工资已发放')
    const returnedAmount = result.paid_amount ?? ''
    const paidAmount =
      returnedAmount !== '' && Number.isFinite(Number(returnedAmount)) ? Number(returnedAmount) : undefined
    const amount = paidAmount === undefined ? '¥--' : formatMoney(paidAmount, { grouped: false })
    return { ok: true as const, message: `${month} 已发放 ${amount} 元`, result, paidAmount }
  } catch (failure) {
    return failed(failure, '发放失败')
  }
}
