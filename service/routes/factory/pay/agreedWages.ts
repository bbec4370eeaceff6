import { type Account, type AccountFields, changeAccount } from '../../../accounts'
import type { Ask } from '../../../api'
import {
  type AgreedPay,
  type Wage,
  WAGE_FIELDS,
  wageOf,
  TIME_WAGES,
  wageText,
} from '../../../../src/core/model/pay/agreedWage'
import { today } from '../../../clock'
import { since } from '../../../conditions'
import { fenOf, text } from '../../../fields'
import { type SalaryType, salaryType } from '../../../payTerms'
import type { Kinds, Row, AllFields } from '../../../database'
import { audit, type Books, notNegative, ownRows, yuanOf } from '../base/shared'
import { needSuperior } from '../base/managedPeople'
import { membersOf, tiersOn } from '../base/members'
import { reprice } from './reprice'

/** Somebody has one wage: the others end with it. */
const paidBy = (field?: Wage, yuan: number | null = null) =>
  ({
    salary_type: (field && yuan ? TIME_WAGES[field].type : 'piece') as SalaryType,
    monthly_salary: null,
    daily_salary: null,
    hourly_rate: null,
    ...(field && { [field]: yuan }),
  }) satisfies AllFields<AgreedPay>

/**
 * The pay that was typed for a member, as far as it is another than before. What is typed decides: a wage by the month, day or
 * hour is how he is paid from now on, of several the last one, and nothing in the place of the one that he has ends it.
 */
export function wagesAsked(ask: Ask, member: Account): Partial<AccountFields> {
  const { body } = ask
  const present = wageOf(member)
  const typed = Object.keys(body)
    .filter((field): field is Wage => WAGE_FIELDS.some((wage) => wage === field))
    .map((field) => ({ field, yuan: yuanOf(fenOf(notNegative(body[field]))) || null }))
  const changed = typed.filter(({ field, yuan }) => yuan !== (present?.field === field ? present.yuan : null))
  const type = text(body.salary_type) && salaryType(body.salary_type, 'piece')
  const named = WAGE_FIELDS.find((field) => TIME_WAGES[field].type === type)
  const wanted = named
    ? (typed.find(({ field }) => field === named) ?? { field: named, yuan: member[named] })
    : changed.findLast(({ yuan }) => yuan)
  const isKept = !wanted && type !== 'piece' && !changed.length
  if (isKept) return {}
  const next = paidBy(wanted?.field, wanted?.yuan)
  const changes = Object.entries(next).filter(([field, value]) => value !== member[field as keyof Account])
  if (!changes.length) return {}
  ask.demand('salary.rate.manage')
  needSuperior(ask, member.id, '工资')
  audit(ask, '工资', `${member.nickname}改为${wageText(next)}`)
  return Object.fromEntries(changes) as Partial<AccountFields>
}

/** Work of today is paid by the terms of today, also what was reported before they changed. */
export function changeMember(ask: Ask, id: number, fields: Partial<AccountFields>) {
  const member = changeAccount(ask.db, id, fields)
  if (fields.salary_type) reprice(ask, ownRows(ask, 'output', { user_id: id, work_date: since(today()) }))
  return member
}

/** A tier that was given a day's wage, and no price for any product, pays by the day; its `piece_rate` is for reference. */
export const dayWageOf = (books: Books, { id, daily_wage }: Row<Kinds['tier']>) =>
  ownRows(books, 'tier_price', { tier_id: id }).some(({ unit_price }) => unit_price) ? 0 : daily_wage

/**
 * A person without a wage of his own is paid the day's wage of his tier, if he is in one that pays it. `formerWage` is what
 * the tier paid until now, or the tier that he comes from: it ends.
 */
export function applyTierWage(ask: Ask, member: Account, tier?: Row<Kinds['tier']>, formerWage = 0) {
  const present = wageOf(member)
  const isOfTier = present?.field === 'daily_salary' && present.yuan === formerWage
  if (present && !isOfTier) return
  const next = paidBy('daily_salary', (tier && dayWageOf(ask, tier)) || null)
  if (wageText(next) !== wageText(member)) changeMember(ask, member.id, next)
}

/** Pays the people of a tier by its day's wage, after that was `formerWage` until now. */
export function payPeopleOf(ask: Ask, tier: Row<Kinds['tier']>, formerWage: number) {
  if (dayWageOf(ask, tier) === formerWage) return
  const bound = tiersOn(ask)
  for (const member of membersOf(ask))
    if (bound.get(member.id) === tier.id) applyTierWage(ask, member, tier, formerWage)
}
