import { serviceNow } from '@/core/clock'
import { formatDate } from '@/core/format/dates'
import { readWhole } from '@/core/format/typedNumber'
import type { PartnerTerms, SettlementTerms } from '@/core/model/trade/trade'
import type { ValidationErrors } from '@/ui/forms/faults'

/** Nothing chosen yet. */
export const NO_TERMS: SettlementTerms = {
  payment_mode: '',
  payment_days: 0,
  month_end_settlement: 0,
  due_date: '',
}

export type Period = '30' | '60' | '90' | 'month_end' | 'custom'
/** Choices for the credit period. */
export const PERIODS: { value: Period; title: string }[] = [
  { value: '30', title: '30天' },
  { value: '60', title: '60天' },
  { value: '90', title: '90天' },
  { value: 'month_end', title: '月底结' },
  { value: 'custom', title: '自定义天数' },
]

/** Values of the fields: mode, period, and the number of days for a custom period. */
interface TermsChoice {
  mode: SettlementTerms['payment_mode']
  period: Period
  days: string
}

const isPreset = (days: number) => [30, 60, 90].includes(days)

/** Field values for the given payment terms. */
export function choiceOf(terms: SettlementTerms): TermsChoice {
  const days = Number(terms.payment_days) || 0
  const isCredit = terms.payment_mode === 'credit'
  const custom = isCredit && !terms.month_end_settlement && days && !isPreset(days)
  const period = custom ? 'custom' : isCredit && isPreset(days) ? (String(days) as Period) : '30'
  return {
    mode: terms.payment_mode,
    period: isCredit && terms.month_end_settlement ? 'month_end' : period,
    days: custom ? String(days) : '',
  }
}

const daysOf = ({ period, days }: TermsChoice) => (period === 'custom' ? readWhole(days) : Number(period))

/** The chosen terms; undefined while they are incomplete. */
export function termsOf(choice: TermsChoice): SettlementTerms | undefined {
  const { mode, period } = choice
  if (mode === 'cash') return { ...NO_TERMS, payment_mode: mode }
  if (mode !== 'credit') return undefined
  if (period === 'month_end') return { ...NO_TERMS, payment_mode: mode, month_end_settlement: 1 }
  const payment_days = daysOf(choice)
  return payment_days > 0 ? { ...NO_TERMS, payment_mode: mode, payment_days } : undefined
}

/** Compares payment terms without their due dates. */
export const isSameTerms = (one?: SettlementTerms, other?: SettlementTerms) =>
  one?.payment_mode === other?.payment_mode &&
  (Number(one?.payment_days) || 0) === (Number(other?.payment_days) || 0) &&
  Boolean(one?.month_end_settlement) === Boolean(other?.month_end_settlement)

/** Credit period such as "30天"; empty while the number of days is missing. */
export function periodText({ period, days }: TermsChoice): string {
  if (period === 'month_end') return '月底结'
  const typed = period === 'custom' ? days.trim() : period
  return typed && `${typed}天`
}

/** Payment terms as text, such as "现款" or "赊账 30天". Expects terms with a mode. */
export const termsText = (terms: SettlementTerms) =>
  terms.payment_mode === 'cash' ? '现款' : `赊账 ${periodText(choiceOf(terms))}`

/**
 * Preview of the due date for the chosen credit period, also while cash is chosen; the service sets the real
 * one. Empty while the number of days is invalid.
 */
export function estimatedDueDate(choice: TermsChoice, today = new Date(serviceNow())): string {
  const [year, month, day] = [today.getFullYear(), today.getMonth(), today.getDate()]
  if (choice.period === 'month_end') return formatDate(new Date(year, month + 1, 0))
  const days = daysOf(choice)
  return days > 0 ? formatDate(new Date(year, month, day + days)) : ''
}

export const wrongTerms = (choice: TermsChoice): ValidationErrors<SettlementTerms> => ({
  payment_mode: !choice.mode && '请选择结算方式（现款/赊账）',
  payment_days: !termsOf(choice) && '请填写有效账期天数',
})

/** Default payment terms of a customer or supplier; their mode is empty if there are none. */
export const termsOfPartner = (partner?: PartnerTerms | null): SettlementTerms => ({
  payment_mode: partner?.default_payment_mode || '',
  payment_days: Number(partner?.default_payment_days) || 0,
  month_end_settlement: partner?.default_month_end_settlement ? 1 : 0,
  due_date: '',
})

/** Request fields for the default terms; none without a mode, so that the stored terms stay. */
export const partnerTermsBody = (terms: SettlementTerms): PartnerTerms =>
  terms.payment_mode
    ? {
        default_payment_mode: terms.payment_mode,
        default_payment_days: terms.payment_days || 0,
        default_month_end_settlement: terms.month_end_settlement ? 1 : 0,
      }
    : {}
