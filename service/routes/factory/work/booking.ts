import { DAYS_LATE, type Ask } from '../../../api'
import { flag, isDay, number, text, workDay } from '../../../fields'
import { refuse } from '../../../refusal'
import { configOf } from '../base/config'
import { isBoss, positive } from '../base/shared'
import type { Fields, Row } from '../../../database'
import { unitsIn, rounded } from '../base/measures'
import { type Product, isWeighed } from '../base/products'
import { addDays, minutesFromNow, monthOf, today } from '../../../clock'
import type { Account } from '../../../accounts'
import type { OutputRecord, Weights } from '../base/output'
import { noteWages } from '../pay/statements'
import { payingMonth } from '../pay/payMonths'
import { type AgreedPrice, payFor } from '../pay/prices'
import { excuse } from '../people/attendance'
import { teamOn } from '../people/lending'
import { needTeamInCharge } from '../base/inCharge'

/** A report begun before midnight and sent after it counts as entered later, and may then wait over a weekend. */
const DAYS_PAST_MIDNIGHT = 3

const QUALITIES = ['good', 'defective', 'returned']
export const qualityAsked = (value: unknown) =>
  QUALITIES.includes(text(value)) ? text(value) : refuse('品质只能是好品、次品或退回品')

const mayEnterPast = (ask: Ask) =>
  isBoss(ask) ||
  ask.user.can_retro_record ||
  ask.may('member_mgmt') ||
  configOf(ask).values.backfill_enabled === '1'

const COUNTED: Weights = { gross_weight: null, tare_weight: null, net_weight: null }

/** The measured part of a report: a count, or the net of two weights in kilograms. */
export function measured(product: Product, body: Fields, quantity: unknown): Weights & { quantity: number } {
  if (!isWeighed(product)) {
    const { name, unit } = product
    const told = text(body.unit) || unit
    const each = unitsIn(told, unit) ?? refuse(`「${name}」按「${unit}」计量，不能按「${told}」录入`)
    return { ...COUNTED, quantity: rounded(each.times(positive(quantity, '请填写有效数量'))) }
  }
  const [gross, tare] = [number(body.gross_weight), number(body.tare_weight)]
  if (!(gross > 0) || !(tare >= 0)) refuse('请填写毛重和皮重')
  if (gross <= tare) refuse('毛重必须大于皮重')
  const net = positive(Math.round((gross - tare) * 100) / 100, '净重必须大于0')
  return { quantity: net, gross_weight: gross, tare_weight: tare, net_weight: net }
}

/** Who enters a day further back needs the right to it. */
export function reportedDay(
  ask: Ask,
  asked: unknown = ask.body.work_date || ask.enteredAt.slice(0, 10),
  daysBack = DAYS_LATE,
) {
  const day = workDay(asked)
  // A price that held when it was entered holds for no work after that.
  if (day > ask.enteredAt.slice(0, 10)) refuse('不能选择未来时间')
  if (day < addDays(today(), -daysBack) && !mayEnterPast(ask)) refuse('没有补记权限，请联系老板开通')
  return day
}

/** When the work was done, by the worker's own clock; night work may pay more, so it can't lie ahead. */
function momentTold(value: unknown) {
  const moment = text(value, 16)
  const isMoment = isDay(moment.slice(0, 10)) && /^T([01]\d|2[0-3]):[0-5]\d$/.test(moment.slice(10))
  return isMoment && moment.replace('T', ' ') <= minutesFromNow(60) ? moment : null
}

type Made = Partial<OutputRecord> & { quantity: number }

/** When the work was done: as it was told, or when its own people reported it. The office's entries tell no time. */
function workTime({ body, user, enteredAt }: Ask, worker: Account, { group_report_id }: Made, day: string) {
  const isOwn = worker.id === user.id || (group_report_id && worker.group_id === user.group_id)
  const told = momentTold(body.work_time)
  return told ?? (isOwn && enteredAt.startsWith(day) ? enteredAt.slice(0, 16).replace(' ', 'T') : null)
}

/** Work changes the wages that pay for it, and those of its own month: being there, or there at night, may pay by itself. */
export function noteWork(ask: Ask, ...records: OutputRecord[]) {
  const months = records.flatMap(({ work_date, salary_month }) => [monthOf(work_date), salary_month])
  for (const month of new Set(months)) noteWages(ask, records[0]!.user_id, month)
}

/** Writes down what a worker made, and what it pays; a dispatch order has a price of its own. */
export function book(ask: Ask, worker: Account, product: Row<Product>, made: Made, agreed?: AgreedPrice) {
  const { body, db, factoryId } = ask
  if (product.status !== 'active') refuse('产品已停用，不能报工')
  if (worker.id !== ask.user.id) needTeamInCharge(ask, worker.group_id)
  // A form opened on that very day and finished after midnight may wait on the phone as long as any other.
  const isBegunThen = Boolean(body.work_date) && text(body.work_time).startsWith(text(body.work_date))
  const isOwnPast = flag(body.is_retroactive) && worker.id === ask.user.id && !isBegunThen
  const work_date =
    text(made.work_date) || reportedDay(ask, undefined, isOwnPast ? DAYS_PAST_MIDNIGHT : DAYS_LATE)
  const output = {
    factory_id: factoryId,
    user_id: worker.id,
    user_name: worker.nickname,
    reported_by: ask.user.id,
    group_id: teamOn(ask, worker, work_date),
    product_id: product.id,
    product_name: product.name,
    unit: isWeighed(product) ? '千克' : product.unit,
    work_date,
    salary_month: payingMonth(ask, worker.id, work_date.slice(0, 7)),
    work_time: workTime(ask, worker, made, work_date),
    is_retroactive: flag(body.is_retroactive) ? 1 : 0,
    quality: QUALITIES.includes(text(body.quality)) ? text(body.quality) : 'good',
    privacy: flag(body.privacy) ? 1 : 0,
    judged_by: null,
    idempotency_key: ask.writeKey,
    ...COUNTED,
    ...made,
  } as const
  const record = db.insert('output', { ...output, ...payFor(ask, output, agreed) })
  excuse(ask, worker.id, [work_date])
  noteWork(ask, record)
  return record
}
