import { financeApi } from '@/core/api/factory/books'
import { todayIsoDate } from '@/core/format/dates'
import { formatCentsYuan } from '@/core/format/finance'
import { readFen, readTyped } from '@/core/format/typedNumber'
import type { Voucher, VoucherDraft } from '@/core/model/books/finance'
import { faultIn, type ValidationErrors } from '@/ui/forms/faults'
import type { StatusTable } from '@/ui/lists/StatusTag.vue'

export interface VoucherAction {
  label: string
  /** The user has to give a reason, because the action rejects or reverses a voucher. */
  withReason?: boolean
  send: typeof financeApi.submitVoucher
}

const ACTIONS: Record<string, VoucherAction[]> = {
  draft: [{ label: '提交', send: financeApi.submitVoucher }],
  submitted: [
    { label: '审核通过', send: financeApi.approveVoucher },
    { label: '拒绝', withReason: true, send: financeApi.rejectVoucher },
  ],
  reviewed: [{ label: '过账', send: financeApi.postVoucher }],
  posted: [{ label: '冲正', withReason: true, send: financeApi.reverseVoucher }],
}
/** The possible next steps for a voucher, by its status; none if it is rejected or reversed. */
export const actionsOf = ({ status }: Voucher) => ACTIONS[status?.toLowerCase()] ?? []

/** Colours of voucher states; a draft has none. */
export const TONES: Record<string, StatusTable[string][1]> = {
  submitted: 'warn',
  reviewed: 'info',
  posted: 'good',
  rejected: 'bad',
  reversed: 'bad',
}

/** Number of a voucher, or its id if it has no number yet. */
export const numberOf = ({ id, voucherNo }: Voucher) => voucherNo || `#${id}`

/** Input for a line of a voucher. Only one of the two amounts may be filled in. */
export interface DraftLine {
  account_id: number | undefined
  debit: string
  credit: string
}
interface DraftFields {
  date: string
  description: string
  lines: DraftLine[]
}

export const blankLine = (): DraftLine => ({ account_id: undefined, debit: '', credit: '' })
/** Initial form values: today's date and two empty lines. */
export const blankDraft = (): DraftFields => ({
  date: todayIsoDate(),
  description: '',
  lines: [blankLine(), blankLine()],
})

const fenIn = (typed: string) => readFen(typed) ?? 0

/**
 * Totals of debits and credits in fen; `unclear` if an amount is invalid, `balanced` if they are equal and
 * above 0.
 */
export function balanceOf(lines: DraftLine[]) {
  const sum = (side: 'debit' | 'credit') => lines.reduce((fen, line) => fen + fenIn(line[side]), 0)
  const [debit, credit] = [sum('debit'), sum('credit')]
  const unclear = lines.some((line) => Number.isNaN(readTyped(line.debit) + readTyped(line.credit)))
  return { debit, credit, unclear, balanced: !unclear && debit > 0 && debit === credit }
}

/**
 * Says that debits and credits are equal, how much is missing on which side, or that an amount is invalid.
 * Empty without amounts.
 */
export function balanceText({ debit, credit, unclear, balanced }: ReturnType<typeof balanceOf>) {
  if (balanced) return '已平衡'
  if (unclear) return '金额只能填大于零的数字'
  if (!debit && !credit) return ''
  const side = debit > credit ? '贷方' : '借方'
  return `借贷不平衡 · ${side}还差 ${formatCentsYuan(Math.abs(debit - credit))}`
}

/** Accounting month of a date ("YYYY-MM"); empty if the date is invalid. */
export const periodOf = (date: string) => (/^\d{4}-\d{2}-\d{2}$/.test(date) ? date.slice(0, 7) : '')

/** Errors by field and line. The totals are only compared if each line is valid. */
export function faultsOf({ date, lines }: DraftFields): ValidationErrors<DraftFields> {
  const inLines = lines.map(({ account_id, debit, credit }, place) => ({
    account_id: !account_id && `第 ${place + 1} 行未选择科目`,
    debit: fenIn(debit) > 0 === fenIn(credit) > 0 && `第 ${place + 1} 行必须且只能填写借方或贷方`,
  }))
  const isAnyWrong = inLines.some((line) => faultIn(line))
  return {
    date: !periodOf(date) && '请选择有效的业务日期',
    lines:
      lines.length < 2
        ? '至少需要两条分录'
        : isAnyWrong
          ? inLines
          : !balanceOf(lines).balanced && '借贷合计必须相等且大于零',
  }
}

/** Request for saving a valid form as a draft. */
export const draftOf = ({ date, description, lines }: DraftFields): VoucherDraft => ({
  period: periodOf(date),
  businessDate: date,
  description: description.trim() || undefined,
  lines: lines.map(({ account_id, debit, credit }) => ({
    accountId: account_id!,
    debitCents: fenIn(debit),
    creditCents: fenIn(credit),
  })),
})
