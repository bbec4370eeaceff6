import { type Account, type AccountFields, changeAccount } from '../../../accounts'
import type { ApiRequest } from '../../../api'
import {
  type AgreedPay,
  type WageField,
  WAGE_FIELDS,
  wageOf,
  TIME_WAGES,
  wageText,
} from '../../../../src/core/model/pay/agreedWage'
import { today } from '../../../clock'
import { since } from '../../../conditions'
import { fenOf, text } from '../../../fields'
import { type SalaryType, salaryType } from '../../../payTerms'
import type { AllFields } from '../../../database'
import { audit, notNegative, ownRows, yuanOf } from '../base/shared'
import { needSuperior } from '../base/managedPeople'
import { reprice } from './reprice'

/** Pay fields for one time wage, or for piecework. They clear the other wages, because only one can apply. */
const payFieldsFor = (field?: WageField, yuan: number | null = null) =>
  ({
    salary_type: (field && yuan ? TIME_WAGES[field].type : 'piece') as SalaryType,
    monthly_salary: null,
    daily_salary: null,
    hourly_rate: null,
    ...(field && { [field]: yuan }),
  }) satisfies AllFields<AgreedPay>

/**
 * Returns the pay fields that the request changes, after checking the right to do so and logging the change.
 * Entering a monthly, daily or hourly wage switches the member to it; if several were entered, the last one
 * applies. Clearing the current wage switches him to piecework.
 */
export function changedPayFields(request: ApiRequest, member: Account): Partial<AccountFields> {
  const { body } = request
  const current = wageOf(member)
  const typed = Object.keys(body)
    .filter((field): field is WageField => WAGE_FIELDS.some((wage) => wage === field))
    .map((field) => ({ field, yuan: yuanOf(fenOf(notNegative(body[field]))) || null }))
  const changed = typed.filter(({ field, yuan }) => yuan !== (current?.field === field ? current.yuan : null))
  const type = text(body.salary_type) && salaryType(body.salary_type, 'piece')
  const named = WAGE_FIELDS.find((field) => TIME_WAGES[field].type === type)
  const wanted = named
    ? (typed.find(({ field }) => field === named) ?? { field: named, yuan: member[named] })
    : changed.findLast(({ yuan }) => yuan)
  const isUnchanged = !wanted && type !== 'piece' && !changed.length
  if (isUnchanged) return {}
  const next = payFieldsFor(wanted?.field, wanted?.yuan)
  const changes = Object.entries(next).filter(([field, value]) => value !== member[field as keyof Account])
  if (!changes.length) return {}
  request.demand('salary.rate.manage')
  needSuperior(request, member.id, '工资')
  audit(request, '工资', `${member.nickname}改为${wageText(next)}`)
  return Object.fromEntries(changes) as Partial<AccountFields>
}

/** Updates a member. If the pay type changes, today's output is recalculated by the new terms. */
export function changeMember(request: ApiRequest, id: number, fields: Partial<AccountFields>) {
  const member = changeAccount(request.db, id, fields)
  if (fields.salary_type)
    reprice(request, ownRows(request, 'output', { user_id: id, work_date: since(today()) }))
  return member
}
