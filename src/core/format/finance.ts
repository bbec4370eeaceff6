import { uniqueKey } from '@/platform/device/keys'
import { serviceNow } from '../clock'
import { currentYear, monthOf } from './dates'
import { centsToYuan, formatNumberGrouped, formatYuanText } from './money'

export { errorText as apiErrorMessage } from '../http/errors'
export { readList as unwrapList } from '../http/readList'

/** The permissions to view and to manage the factory's accounts. */
export const FINANCE_PERMISSIONS = { READ: 'finance.report.view', MANAGE: 'finance.manage' } as const

/** A unique key that begins with the action and a colon. */
export const makeIdempotencyKey = (action = 'finance') => uniqueKey(`${action}:`)

/** The ways to calculate profit that reports offer. */
export const PROFIT_BASES = [
  { key: 'operating', label: '经营利润', desc: '现有经营报表口径，供日常经营趋势参考' },
  { key: 'accounting', label: '核算中利润', desc: '凭证已生成但期间尚未结账，允许补录与差异' },
  {
    key: 'closed',
    label: '已结账税前利润',
    desc: '期间凭证、库存成本、工资与对账完成后结转的税前口径',
  },
] as const

const VOUCHER_STATUS: Record<string, string> = {
  draft: '草稿',
  submitted: '待审核',
  reviewed: '已审核',
  posted: '已过账',
  rejected: '已拒绝',
  reversed: '已冲正',
  voided: '已作废',
}

/** Options for filtering vouchers by status; the first one shows all. */
export const VOUCHER_STATUS_OPTIONS = [
  { text: '全部状态', value: '' },
  ...Object.entries(VOUCHER_STATUS).map(([value, text]) => ({ text, value })),
]

/** The status of a voucher as text: "未知" if it is missing, and an unknown status as it is. */
export const voucherStatusLabel = (status?: string | null) =>
  status ? (VOUCHER_STATUS[status.toLowerCase()] ?? status) : '未知'

export const currentFinanceYear = currentYear

/** The current accounting period, or that of a date, as YYYY-MM. */
export const currentFinancePeriod = monthOf

/** The given number of months up to that of `date`, newest first, as YYYY-MM. */
export const recentPeriods = (count = 18, date = new Date(serviceNow())) =>
  Array.from({ length: count }, (_, back) => monthOf(new Date(date.getFullYear(), date.getMonth() - back)))

/** 1,234.50 for 123450 fen */
export const formatCents = (cents: unknown) => formatNumberGrouped(centsToYuan(cents))

/** ¥1,234.50 for 123450 fen, or `fallback`, by default a dash, if there is no value. */
export const formatCentsYuan = (cents: unknown, fallback = '—') =>
  cents == null || cents === '' ? fallback : formatYuanText(formatCents(cents))
