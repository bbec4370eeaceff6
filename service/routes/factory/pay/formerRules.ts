/*
 * Finds former allowance terms and full attendance rules that still cover open months, and
 * describes each as a correction. Both lists take the same path: stored rows go to formerTerms
 * with the first open day and a test for equal pay, and each result is turned into texts and two
 * callbacks. Nothing is written until replace is called; concerned separately tells whose pay the
 * period touches.
 */
import { centsToYuan, formatMoney } from '../../../../src/core/format/money'
import type { ApiRequest } from '../../../api'
import { monthsBetween } from '../../../clock'
import { type Former, formerTerms, replaceFormer } from '../../../datedTerms'
import type { Allowance, SalaryRules } from '../base/config'
import { groupBy, ownRows } from '../base/shared'
import type { FormerPayCorrection } from './replaceable'
import { peopleToPay } from './payLines'
import { firstOpenMonth } from './payMonths'

/**
 * Someone paid in several months of the period is listed once: people 1 and 2 in March and 2 and 3
 * in April give 1, 2, 3.
 */
const everyoneToPay = (request: ApiRequest, { from, until }: Former<object>) => [
  ...new Set(monthsBetween(from, until).flatMap((month) => peopleToPay(request, month).map(({ id }) => id))),
]

/**
 * Terms are dated by day, so the month 2027-03 becomes 2027-03-01.
 */
const openSince = (request: ApiRequest) => `${firstOpenMonth(request)}-01`

/**
 * Only these fields make two versions differ in pay. A new name alone leads to no correction.
 */
const PAYING = ['amount', 'enabled', 'start_time', 'end_time'] as const
/**
 * The hours are shown only if they differ from the other version, so that a change of the amount
 * alone stays short. A disabled allowance reads as 0, whatever amount it stores.
 */
function allowanceText({ enabled, amount, start_time, end_time }: Allowance, other: Allowance) {
  if (!enabled) return `每班 ${formatMoney(0)}`
  const hours = start_time === other.start_time && end_time === other.end_time
  return `每班 ${formatMoney(amount)}${hours ? '' : `（${start_time}–${end_time}）`}`
}

/** Former terms of allowances that still apply to days of open months. */
export function formerAllowances(request: ApiRequest): FormerPayCorrection[] {
  // Versions are compared within one rule; mixed together, two different allowances would look
  // like a change of terms.
  const rules = groupBy(ownRows(request, 'allowance_terms'), ({ rule_id }) => rule_id)
  return [...rules].flatMap(([rule_id, written]) =>
    formerTerms(
      written,
      openSince(request),
      (one, other) =>
        (!one.enabled && !other.enabled) || PAYING.every((field) => one[field] === other[field]),
    ).map((former) => ({
      key: `${rule_id} ${former.from}`,
      about: `「${former.now.name}」`,
      from: former.from,
      until: former.until,
      what: `「${former.now.name}」`,
      was: allowanceText(former.terms, former.now),
      now: allowanceText(former.now, former.terms),
      replace: () =>
        void replaceFormer(request.db, 'allowance_terms', { factory_id: request.factoryId, rule_id }, former),
      concerned: () => everyoneToPay(request, former),
    })),
  )
}

/**
 * With 0 full days the calendar month is the measure. The bonus is stored in cents, unlike the
 * allowance amount above.
 */
const rulesText = ({ fullDays, bonus }: SalaryRules) =>
  `${fullDays ? `${fullDays} 天` : '自然月'}、满勤奖 ${formatMoney(centsToYuan(bonus))}`

/** Former rules for full attendance (days and bonus) that still apply to salaries of open months. */
export const formerSalaryRules = (request: ApiRequest): FormerPayCorrection[] =>
  formerTerms(
    ownRows(request, 'salary_rules'),
    openSince(request),
    (one, other) => one.fullDays === other.fullDays && one.bonus === other.bonus,
  ).map((former) => ({
    key: former.from,
    about: '满勤',
    from: former.from,
    until: former.until,
    what: '月薪',
    was: rulesText(former.terms),
    now: rulesText(former.now),
    // The factory alone identifies these rules, whereas an allowance also needs its rule_id.
    replace: () => void replaceFormer(request.db, 'salary_rules', { factory_id: request.factoryId }, former),
    concerned: () => everyoneToPay(request, former),
  }))
