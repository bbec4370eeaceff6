import { readDecimal, readFen, wholeFen } from './typedNumber'

/** Amounts are yuan, as numbers or numeric text, or whole fen in wire fields whose names end in "_cents". */

interface NumberForm {
  decimals?: number
  /** Whether to separate thousands with commas. */
  grouped?: boolean
}

const finite = (value: unknown) => {
  const number = Number(value ?? 0)
  return Number.isFinite(number) ? number : 0
}

/** 1,234.50; 0.00 for anything that isn't a number. */
export function formatNumberGrouped(
  value: unknown,
  { decimals = 2, grouped = true }: NumberForm = {},
): string {
  const [whole = '', fraction] = finite(value).toFixed(decimals).split('.')
  const thousands = grouped ? whole.replace(/\B(?=(\d{3})+$)/g, ',') : whole
  return fraction ? `${thousands}.${fraction}` : thousands
}

/** Adds the yuan sign to an amount, after a minus. */
export const formatYuanText = (text?: unknown) => String(text ?? '').replace(/^-?/, '$&¥')

/** ¥1,234.50 */
export const formatMoney = (value: unknown, form?: NumberForm) =>
  formatYuanText(formatNumberGrouped(value, form))

/**
 * A unit price such as ¥0.125, with two to four decimals: a fraction of a fen matters for a thousand pieces.
 */
export function formatPrice(value: unknown): string {
  const [, fraction = ''] = String(Number(finite(value).toFixed(4))).split('.')
  return formatMoney(value, { decimals: Math.max(2, fraction.length) })
}

/** 1234.50 */
export const formatAmount2 = (value: unknown) => finite(value).toFixed(2)

/** Fen in yuan; 0 for anything that isn't a number. */
export const centsToYuan = (cents: unknown) => finite(cents) / 100
/** Yuan in whole fen; 0 for anything that isn't a number. */
export const fenOfYuan = (yuan: unknown) => wholeFen(finite(yuan) * 100)

/** The total of yuan amounts in whole fen. Adding them as binary fractions could lose a fen. */
export const sumFen = (amounts: readonly unknown[]) =>
  amounts.reduce<number>((fen, yuan) => fen + fenOfYuan(yuan), 0)
/** The total of amounts in yuan, in yuan. */
export const sumYuan = (amounts: readonly unknown[]) => centsToYuan(sumFen(amounts))

/** ¥1,234.50元 */
export const yuanText = (yuan: unknown) => `${formatMoney(yuan)}元`
/** ¥1,234.50元 for 123450 fen */
export const fenText = (fen: unknown) => yuanText(centsToYuan(fen))

/** Fen as a yuan amount for an input field; empty for zero or less. */
export const centsToYuanText = (cents: unknown) => (finite(cents) > 0 ? String(centsToYuan(cents)) : '')

/** Typed yuan, rounded to whole fen: null if empty, "invalid" unless positive and up to `maxYuan`. */
export function yuanToCents(text: unknown, { maxYuan = 100_000 } = {}): number | null | 'invalid' {
  const typed = String(text ?? '').trim()
  if (!typed) return null
  const fen = readFen(typed) ?? 0
  return fen > 0 && readDecimal(typed)! <= maxYuan ? fen : 'invalid'
}
