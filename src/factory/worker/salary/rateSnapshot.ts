import { formatMoney, formatPrice } from '@/core/format/money'
import type { RateSnapshot } from '@/core/model/pay/wages'

const BY_TIME = [
  { field: 'daily_wage', name: '日薪', per: '元/天' },
  { field: 'monthly_salary', name: '月薪', per: '元/月' },
  { field: 'hourly_rate', name: '时薪', per: '' },
] as const

/** The rate at which a month was paid. */
function rateOf(snapshot: RateSnapshot) {
  const { salary_type, piece_rate } = snapshot
  if (salary_type === 'piece' && piece_rate != null)
    return { name: '计件', per: '元/件', money: formatPrice(piece_rate) }
  const rate = BY_TIME.find(({ field }) => Number(snapshot[field]) > 0)
  return rate && { ...rate, money: formatMoney(snapshot[rate.field]) }
}

/** Accepts an object or its JSON text. */
function read(snapshot: unknown): RateSnapshot {
  try {
    return Object(typeof snapshot === 'string' ? JSON.parse(snapshot) : snapshot) as RateSnapshot
  } catch {
    return {}
  }
}

/**
 * Tier and rate as a short tag, such as "A档 ¥200.00元/天"; only the tier for hourly wages. Empty if the stored
 * terms are missing or unreadable.
 */
export function rateTag(storedTerms: unknown): string {
  const snapshot = read(storedTerms)
  const rate = rateOf(snapshot)
  return [snapshot.tier_name, rate?.per && rate.money + rate.per].filter(Boolean).join(' ')
}

/** Tier and rate for the month's details, such as "A档 · 时薪 ¥25.00元". Can be empty, like `rateTag`. */
export function rateLine(storedTerms: unknown): string {
  const snapshot = read(storedTerms)
  const rate = rateOf(snapshot)
  const per = rate?.name === '计件' ? rate.per : '元'
  return [snapshot.tier_name, rate && `${rate.name} ${rate.money}${per}`].filter(Boolean).join(' · ')
}
