import { readDecimal, readFen, wholeFen } from './typedNumber'

/** Amounts are yuan, as numbers or numeric text, or whole fen in wire fields whose names end in "_cents". */

interface NumberForm {
  decimals?: number
  /** "," between the thousands. */
  grouped?: boolean
}

const finite = (value: unknown) => {
  const number = Number(value ?? 0)
  return Number.isFinite(number) ? number : 0
}

export function formatNumberGrouped(
  value: unknown,
  { decimals = 2, grouped = true }: NumberForm = {},
): string {
  const [whole = '', fraction] = finite(value).toFixed(decimals).split('.')
  const thousands = grouped ? whole.replace(/\B(?=(\d{3})+$)/g, ',') : whole
  return fraction ? `${thousands}.${fraction}` : thousands
}

/** Puts the yuan sign before an amount text, behind its minus. */
export const formatYuanText = (text?: unknown) => String(text ?? '').replace(/^-?/, '$&¥')

export const formatMoney = (value: unknown, form?: NumberForm) =>
  formatYuanText(formatNumberGrouped(value, form))

/** A price for one of something may be finer than a fen: over a thousand pieces that counts. */
export function formatPrice(value: unknown): string {
  const [, fraction = ''] = String(Number(finite(value).toFixed(4))).split('.')
  return formatMoney(value, { decimals: Math.max(2, fraction.length) })
}

export const formatAmount2 = (value: unknown) => finite(value).toFixed(2)

export const centsToYuan = (cents: unknown) => finite(cents) / 100
export const fenOfYuan = (yuan: unknown) => wholeFen(finite(yuan) * 100)

/** What amounts in yuan come to, in whole fen: adding up binary fractions would lose one now and then. */
export const sumFen = (amounts: readonly unknown[]) =>
  amounts.reduce<number>((fen, yuan) => fen + fenOfYuan(yuan), 0)
/** The same in yuan. */
export const sumYuan = (amounts: readonly unknown[]) => centsToYuan(sumFen(amounts))

/** ¥1,234.50元 */
export const yuanText = (yuan: unknown) => `${formatMoney(yuan)}元`
export const fenText = (fen: unknown) => yuanText(centsToYuan(fen))

/** Fen as the shortest text for an amount field, which stays empty for nothing owed. */
export const centsToYuanText = (cents: unknown) => (finite(cents) > 0 ? String(centsToYuan(cents)) : '')

/** What was typed in whole fen; null when nothing was typed, "invalid" when it is no amount to book. */
export function yuanToCents(text: unknown, { maxYuan = 100_000 } = {}): number | null | 'invalid' {
  const typed = String(text ?? '').trim()
  if (!typed) return null
  const fen = readFen(typed) ?? 0
  return fen > 0 && readDecimal(typed)! <= maxYuan ? fen : 'invalid'
}
