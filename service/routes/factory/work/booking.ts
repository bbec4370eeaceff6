import { monthText } from '../../../../src/core/format/dates'
import { DAYS_LATE, type ApiRequest } from '../../../api'
import { flag, isDay, number, plainText, text, workDay } from '../../../fields'
import { refuse } from '../../../refusal'
import { configOf } from '../base/config'
import { isBoss, ownRows, positive } from '../base/shared'
import type { Fields, Row } from '../../../database'
import { unitsIn, rounded } from '../base/measures'
import { type Product, isWeighed, outputUnit } from '../base/products'
import { addDays, minutesFromNow, monthOf } from '../../../clock'
import type { Account } from '../../../accounts'
import type { OutputRecord, Weights } from '../base/output'
import { sendMessage } from '../../messages'
import { bossesOf } from '../base/members'
import { updateWages } from '../pay/statements'
import { payingMonth } from '../pay/payMonths'
import { type PayRate, payFor } from '../pay/prices'
import { removeAbsences } from '../people/attendance'
import { teamOn } from '../people/secondments'
import { needManagedTeam } from '../base/managedPeople'

/** How many days back workers may report their own output, to cover night shifts and weekends. */
const WORKER_DAYS_BACK = 3

const FAULTY = ['defective', 'returned']
const QUALITIES = ['good', ...FAULTY]
/** Parses the quality of output, or refuses the request if it's missing or unknown. */
export const requestedQuality = (value: unknown) =>
  QUALITIES.includes(text(value)) ? text(value) : refuse('品质只能是好品、次品或退回品')

const mayEnterPast = (request: ApiRequest) =>
  isBoss(request) ||
  request.user.can_retro_record ||
  request.may('member_mgmt') ||
  configOf(request).values.backfill_enabled === '1'

const NO_WEIGHTS: Weights = { gross_weight: null, tare_weight: null, net_weight: null }

/**
 * Parses the quantity and weights of a report: a count in the product's unit, or kilograms if it's weighed.
 */
export function requestedQuantity(
  product: Product,
  body: Fields,
  quantity: unknown,
): Weights & { quantity: number } {
  if (!isWeighed(product)) {
    const { name, unit } = product
    const reportedUnit = text(body.unit) || unit
    const each =
      unitsIn(reportedUnit, unit) ?? refuse(`「${name}」按「${unit}」计量，不能按「${reportedUnit}」录入`)
    return { ...NO_WEIGHTS, quantity: rounded(each.times(positive(quantity, '请填写有效数量'))) }
  }
  const [gross, tare] = [number(body.gross_weight), number(body.tare_weight)]
  if (!(gross > 0) || !(tare >= 0)) refuse('请填写毛重和皮重')
  if (gross <= tare) refuse('毛重必须大于皮重')
  const net = positive(Math.round((gross - tare) * 100) / 100, '净重必须大于0')
  return { quantity: net, gross_weight: gross, tare_weight: tare, net_weight: net }
}

const dayEntered = ({ enteredAt }: ApiRequest) => enteredAt.slice(0, 10)

/** Parses the day of the work. Days further back than `daysBack` need a permission. */
export function reportedDay(
  request: ApiRequest,
  value: unknown = request.body.work_date || dayEntered(request),
  daysBack = WORKER_DAYS_BACK,
) {
  const day = workDay(value)
  // Prices are those of the time of entry, so they can't apply to later work.
  if (day > dayEntered(request)) refuse('不能选择未来时间')
  if (day < addDays(dayEntered(request), -daysBack) && !mayEnterPast(request))
    refuse('没有补记权限，请联系老板开通')
  return day
}

/**
 * Notifies the bosses if the output was entered for a past day, and names the months whose wages it changes.
 */
export function notifyOfPastOutput(request: ApiRequest, description: string, records: OutputRecord[]) {
  if (!records[0]?.is_retroactive) return
  const months = [...new Set(records.map(({ salary_month }) => monthText(salary_month)))].join('、')
  const content = `${request.user.nickname}补记：${description}，算入${months}的工资`
  sendMessage(request.db, bossesOf(request), { type: 'record', title: '补记产量', content })
}

/**
 * Parses the time of the work, by the worker's own clock. Ignores future times, because night work may pay
 * more.
 */
function workMoment(value: unknown) {
  const moment = plainText(value).slice(0, 16)
  const isMoment = isDay(moment.slice(0, 10)) && /^T([01]\d|2[0-3]):[0-5]\d$/.test(moment.slice(10))
  return isMoment && moment.replace('T', ' ') <= minutesFromNow(60) ? moment : null
}

type Made = Partial<OutputRecord> & { quantity: number }

/**
 * The time of the work: as reported, or the time of entry if the worker or his team reports it on the same
 * day. Otherwise that of a deleted record that this one may replace, because an allowance may depend on it.
 */
function workTime(
  request: ApiRequest,
  worker: Account,
  product: Row<Product>,
  made: Made,
  work_date: string,
) {
  const { body, user, enteredAt } = request
  const isOwn = worker.id === user.id || (made.group_report_id && worker.group_id === user.group_id)
  const reported = workMoment(body.work_time)
  if (reported) return reported
  if (isOwn && enteredAt.startsWith(work_date)) return enteredAt.slice(0, 16).replace(' ', 'T')
  const deleted = ownRows(request, 'deleted_output', {
    user_id: worker.id,
    product_id: product.id,
    work_date,
  })
  return deleted.at(-1)?.work_time ?? null
}

/**
 * Updates the wages that pay for these records of one person, and those of the month of the work, where
 * attendance may count.
 */
export function updateWagesOfRecords(request: ApiRequest, ...records: OutputRecord[]) {
  const months = records.flatMap(({ work_date, salary_month }) => [monthOf(work_date), salary_month])
  for (const month of new Set(months)) updateWages(request, records[0]!.user_id, month)
}

/**
 * Creates an output record with its pay, deletes an absence recorded for that day, and updates the wages.
 * `agreed` is the price of a work order, if it has its own.
 */
export function bookOutput(
  request: ApiRequest,
  worker: Account,
  product: Row<Product>,
  made: Made,
  agreed?: PayRate,
) {
  const { body, db, factoryId } = request
  const isOther = worker.id !== request.user.id
  if (product.status !== 'active') refuse('产品已停用，不能报工')
  if (isOther) needManagedTeam(request, worker.group_id)
  const work_date = text(made.work_date) || reportedDay(request, undefined, isOther ? DAYS_LATE : undefined)
  const output = {
    factory_id: factoryId,
    user_id: worker.id,
    user_name: worker.nickname,
    reported_by: request.user.id,
    group_id: teamOn(request, worker, work_date),
    product_id: product.id,
    product_name: product.name,
    unit: outputUnit(product),
    work_date,
    salary_month: payingMonth(request, worker.id, work_date.slice(0, 7)),
    work_time: workTime(request, worker, product, made, work_date),
    is_retroactive: work_date < dayEntered(request) ? 1 : 0,
    quality: QUALITIES.includes(text(body.quality)) ? text(body.quality) : 'good',
    privacy: flag(body.privacy) ? 1 : 0,
    judged_by: isOther && FAULTY.includes(text(body.quality)) ? request.user.id : null,
    idempotency_key: request.writeKey,
    ...NO_WEIGHTS,
    ...made,
  } as const
  const record = db.insert('output', { ...output, ...payFor(request, output, agreed) })
  removeAbsences(request, worker.id, [work_date])
  updateWagesOfRecords(request, record)
  return record
}
