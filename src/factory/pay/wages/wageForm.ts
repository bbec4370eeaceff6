import { formatMoney } from '@/core/format/money'
import { currentSalaryMonth } from '@/core/format/salaryMonth'
import { readTyped } from '@/core/format/typedNumber'
import { type WageField, WAGE_FIELDS, wageOf, TIME_WAGES } from '@/core/model/pay/agreedWage'
import type { SalaryType } from '@/core/model/user'

type Agreed = Parameters<typeof wageOf>[0]
/** The typed monthly, daily and hourly wage, of which at most one is filled in. */
export type TypedWages = Record<WageField, string>

const each = <Value>(value: (field: WageField) => Value) =>
  Object.fromEntries(WAGE_FIELDS.map((field) => [field, value(field)])) as Record<WageField, Value>

/** The current wage as field values; all empty for people paid by the piece. */
export function typedWages(agreed: Agreed = {}): TypedWages {
  const present = wageOf(agreed)
  return each((field) => (present?.field === field ? String(present.yuan) : ''))
}

/**
 * Updates a field. A typed amount empties the others, because a person has only one wage. Deleting it brings
 * the current wage back, which is in `agreed`.
 */
export function typeWage(fields: TypedWages, field: WageField, typed: string, agreed: Agreed | undefined) {
  if (readTyped(typed) > 0) Object.assign(fields, typedWages())
  else if (readTyped(fields[field]) > 0) Object.assign(fields, typedWages(agreed))
  fields[field] = typed
}

/** For each field a message if it isn't a valid amount, otherwise false. Empty fields are valid. */
export const wrongInWages = (fields: TypedWages) =>
  each((field) => !(readTyped(fields[field]) >= 0) && `请填写有效的${TIME_WAGES[field].name}`)

/**
 * Converts the fields to the service's format: empty ones are 0, and `salary_type` tells which wage is valid
 * (`piece` if all are empty).
 */
export function wagesFromFields(fields: TypedWages) {
  const typed = WAGE_FIELDS.find((field) => readTyped(fields[field]))
  const salary_type: SalaryType = typed ? TIME_WAGES[typed].type : 'piece'
  return { salary_type, ...each((field) => readTyped(fields[field])) }
}

const HOW: Record<WageField, (money: string) => string> = {
  monthly_salary: (money) => `每月 ${money}，请假按天扣`,
  daily_salary: (money) => `每天 ${money}，打了卡或报了工就算一天`,
  hourly_rate: (money) => `每小时 ${money}，按上下班打卡的时间算`,
}

/** What applies to a wage while employees don't clock in and out. */
const WITHOUT_PUNCHES: Partial<Record<WageField, string>> = {
  daily_salary: '报了工才算一天',
  hourly_rate: '算不出工时',
}

/**
 * Explains how the person is paid, or will be after saving, by time or by the piece. `punches`: whether
 * employees clock in and out. If not, the text says what that means for the wage.
 */
export function wageNote(
  agreed: Agreed & { joined_at?: string | null },
  fields: TypedWages,
  punches: boolean,
): string {
  const present = wageOf(agreed)
  const typed = WAGE_FIELDS.find((field) => readTyped(fields[field]) > 0)
  const yuan = typed ? readTyped(fields[typed]) : 0
  const isKept = typed === present?.field && yuan === (present?.yuan ?? 0)
  const pays = typed
    ? `${HOW[typed](formatMoney(yuan))}；报工只记产量，不另算计件`
    : '按计件：报工数量 × 工价'
  const former = !isKept && present ? `，不再按${present.name} ${formatMoney(present.yuan)}` : ''
  const limit = !punches && typed && WITHOUT_PUNCHES[typed]
  const missing = limit ? `。工厂还没开启考勤打卡，开启前${limit}` : ''
  const joinedThisMonth = agreed.joined_at?.startsWith(currentSalaryMonth())
  const earlier = joinedThisMonth
    ? '；本月入职、还没挣过计件的，从入职那天算起'
    : '；以前未批准的月份，保存后可以补发'
  const first = typed && !present ? earlier : ''
  return `${isKept ? '现在' : '从今天起'}${pays}${former}${first}${missing}`
}
