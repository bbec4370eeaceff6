/*
 * Records what workers make, prices it, and serves lists, corrections and quality decisions on
 * those records. New work goes from report or reportForTeam through measured into book; later
 * edits pass changeable or inspected and then changeOutput. Pay is worked out again by payFor
 * whenever a record is booked, changed or split. needOpenMonth comes before each write to an
 * output record, so a closed month keeps its figures. Records are returned through outputView,
 * which decides whether the asker sees prices.
 */
import type { Account } from '../../accounts'
import type { Api, Ask } from '../../api'
import { addDays, today } from '../../clock'
import type { Fields, Row } from '../../database'
import { fenOf, flag, number, pick, sum, text, tidy, workDay } from '../../fields'
import { checkSnapshot, refuse } from '../../refusal'
import { paged } from '../../resource'
import { type Group, memberOf, membersOf } from './members'
import { ownProduct, payFor, pricesFor, type Product } from './prices'
import { changeConfig, configOf } from './settings'
import { audit, isBoss, needBoss, own, ownRows, positive, readsWages, yuanOf } from './shared'

/**
 * The unit price and amount are stored on the record itself, so a later price change doesn't alter
 * it until the record is edited. Product name and unit are copies as well.
 */
export interface OutputRecord extends Fields {
  user_id: number
  product_id: number
  product_name: string
  quantity: number
  unit: string
  unit_price: number
  weight_factor?: number
  amount: number
  work_date: string
  quality: string
}

/** Records made without a connection may arrive some days late; older ones need the right to enter the past. */
const DAYS_LATE = 3

/**
 * Handled in two ways: qualityAsked refuses a value outside this list, while book silently falls
 * back to 'good'.
 */
const QUALITIES = ['good', 'defective', 'returned']
const qualityAsked = (value: unknown) =>
  QUALITIES.includes(text(value)) ? text(value) : refuse('品质只能是好品、次品或退回品')

export const sealOf = (ask: Ask, userId: number, month: string) =>
  ownRows(ask, 'person_seal', { user_id: userId, month })[0]

/** What a month was paid by must stay as it is. */
function needOpenMonth(ask: Ask, userId: number, day: string) {
  // Cuts a date to its month, so '2024-05-17' is looked up as '2024-05'.
  const month = day.slice(0, 7)
  if (sealOf(ask, userId, month)) refuse('该员工这个月的工资已封存，不能再改动产量')
  const statement = ownRows(ask, 'salary', { user_id: userId, salary_month: month })[0]
  // A statement that is neither locked nor paid doesn't block changes, and neither does a missing
  // one.
  if (statement?.locked || statement?.status === 'paid')
    refuse('该员工这个月的工资已锁定或发放，不能再改动产量')
}

/**
 * Any one of these is enough: being the boss, the personal permission, the right to manage
 * members, or the factory-wide switch.
 */
const mayEnterPast = (ask: Ask) =>
  isBoss(ask) ||
  ask.user.can_retro_record ||
  ask.may('member_mgmt') ||
  configOf(ask).values.backfill_enabled === '1'

/** The measured part of a report: a count, or the net of two weights in kilograms. */
function measured(product: Product, body: Fields, quantity: unknown) {
  // Products not priced by weight ignore any weights sent and use the plain quantity.
  if (product.price_mode !== 'per_weight') return { quantity: positive(quantity, '请填写有效数量') }
  // Without a gross weight the quantity itself is taken as the result, and no weights are stored.
  if (body.gross_weight === undefined) return { quantity: positive(quantity, '请填写毛重和皮重') }
  const [gross, tare] = [number(body.gross_weight), number(body.tare_weight)]
  // Written as a negation so that NaN is refused too; `tare < 0` would let it through.
  if (!(tare >= 0)) refuse('请填写毛重和皮重')
  // Rounding to two decimals removes floating-point residue: 0.3 - 0.1 gives 0.19999999999999998,
  // which becomes 0.2. It happens before the check, so a difference that rounds to zero is judged
  // as zero.
  const net = positive(Math.round((gross - tare) * 100) / 100, '毛重必须大于皮重')
  return { quantity: net, gross_weight: gross, tare_weight: tare, net_weight: net }
}

/**
 * Exactly three days back still counts as on time: on the 10th, the 7th passes and the 6th needs
 * the right. A report flagged as retroactive needs the right whatever its date. Days are compared
 * as text, which relies on workDay and addDays giving the same format.
 */
function reportedDay(ask: Ask, asked: unknown = ask.body.work_date || today()) {
  const day = workDay(asked)
  const late = day < addDays(today(), -DAYS_LATE)
  if ((late || flag(ask.body.is_retroactive)) && !mayEnterPast(ask)) refuse('没有补记权限，请联系老板开通')
  return day
}

/**
 * The quantity is required because pay is worked out from it; callers add weights or a link to a
 * group report beside it.
 */
type Made = Fields & { quantity: number }

/** Writes down what a worker made; a dispatch order may set a price of its own. */
export function book(ask: Ask, worker: Account, product: Row<Product>, fields: Made, ownPrice = 0) {
  const { body, db, factoryId } = ask
  if (product.status !== 'active') refuse('产品已停用，不能报工')
  // Worker, team and product details are copied as they stand now, so later renames or moves leave
  // the record alone. The caller's fields are spread last and win over the defaults above them.
  const output = {
    factory_id: factoryId,
    user_id: worker.id,
    user_name: worker.nickname,
    group_id: worker.group_id ?? null,
    product_id: product.id,
    product_name: product.name,
    unit: product.unit,
    work_date: reportedDay(ask),
    work_time: text(body.work_time) || null,
    is_retroactive: Number(flag(body.is_retroactive)),
    quality: QUALITIES.includes(text(body.quality)) ? text(body.quality) : 'good',
    privacy: Number(flag(body.privacy)),
    ...fields,
  }
  // Uses the day already checked by reportedDay and must run before the insert, or a closed month
  // would gain a record.
  needOpenMonth(ask, worker.id, output.work_date)
  // A price of 0 means that no own price is set, and payFor then gets no agreed terms. Otherwise
  // only unit_price is replaced, and the rest of what pricesFor found for this worker and day is
  // kept.
  const agreed = ownPrice
    ? { ...pricesFor(ask, worker.id, output.work_date)(product), unit_price: ownPrice }
    : undefined
  return outputView(ask)(db.insert<OutputRecord>('output', { ...output, ...payFor(ask, output, agreed) }))
}

/** The records the asker may see: a worker's own, everybody's for those who read wages or manage people. */
const visibleOutput = (ask: Ask, where: Fields = {}) =>
  ownRows<OutputRecord>(ask, 'output', seesOutput(ask) ? where : { ...where, user_id: ask.user.id })
/**
 * Either right is enough. Without one, visibleOutput writes the asker's user_id over whatever the
 * filter holds, so a filter can't widen the result.
 */
export const seesOutput = (ask: Ask) => ask.may('production.report.view') || ask.may('quality.read')

/** A price is a wage: others see quantities only, unless they may read wages. */
export function outputView(ask: Ask) {
  // Looked up once per view, so mapping a long list doesn't repeat the check. Hidden prices are
  // left out of the object altogether rather than set to null.
  const seesWages = readsWages(ask)
  return ({ unit_price, amount, ...record }: Row<OutputRecord>) =>
    seesWages || record.user_id === ask.user.id ? { ...record, unit_price, amount } : record
}

/**
 * Gate for correcting and deleting: the record must be the asker's own unless he manages members,
 * must match what he last saw, and must lie in an open month.
 */
function changeable(ask: Ask) {
  const record = own<OutputRecord>(ask, 'output', ask.id)
  if (record.user_id !== ask.user.id && !ask.may('member_mgmt')) refuse('只能修改自己的记录', 403)
  // The comparison uses the asker's view, because someone who can't read wages never received the
  // prices and couldn't send them back.
  checkSnapshot(outputView(ask)(record), ask.body.expected_snapshot)
  needOpenMonth(ask, record.user_id, record.work_date)
  return record
}

function changeOutput(ask: Ask, record: Row<OutputRecord>, changes: Partial<OutputRecord>) {
  const next = { ...record, ...changes }
  // Checks the month the record will end up in. For a moved date this differs from the month
  // changeable has checked, and after inspected it is the only month check.
  needOpenMonth(ask, next.user_id, next.work_date)
  // The same product keeps the price it was booked with, so fixing a quantity doesn't bring in a
  // newer price. A changed product, or a stored price of 0, gives payFor no agreed price.
  const agreed = record.unit_price && next.product_id === record.product_id ? record : undefined
  const changed = { ...changes, ...payFor(ask, next, agreed) }
  return outputView(ask)(ask.db.change<OutputRecord>('output', record.id, changed))
}

/** A record that the asker may judge. */
function inspected(ask: Ask) {
  // Unlike changeable, this asks for a right even on the asker's own record, so workers can't
  // judge their own work by owning it.
  ask.demand('quality.result.submit', 'member_mgmt')
  const record = own<OutputRecord>(ask, 'output', ask.id)
  checkSnapshot(outputView(ask)(record), ask.body.expected_snapshot)
  return record
}

function myProducts(ask: Ask) {
  // Builds the price lookup for this worker once and applies it to each product.
  const price = pricesFor(ask, ask.user.id)
  const list = ownRows<Product>(ask, 'product', { status: 'active' })
    .filter(({ product_type }) => product_type === 'finished' || product_type === 'semi_finished')
    .map((product) => ({
      ...pick(product, 'id', 'name', 'specification', 'unit', 'price_mode', 'category'),
      unit_price: price(product).unit_price,
    }))
  return { list, total: list.length }
}

function myToday(ask: Ask) {
  const records = ownRows<OutputRecord>(ask, 'output', { user_id: ask.user.id, work_date: today() })
  // Quantities in different units can't be added: 5 件 and 3 套 give a null total and the label
  // '多单位'. With no records the unit falls back to '件'. Amounts can be summed regardless of unit.
  const units = new Set(records.map(({ unit }) => unit))
  return {
    total_quantity: units.size > 1 ? null : tidy(sum(records, ({ quantity }) => quantity)),
    unit: units.size > 1 ? '多单位' : ([...units][0] ?? '件'),
    total_amount: yuanOf(sum(records, ({ amount }) => fenOf(amount))),
    count: records.length,
  }
}

function listRecords(ask: Ask) {
  const { user_id, product_id, group_id, work_date = '', year, month = '', keyword = '' } = ask.query
  // Builds a prefix for work_date: year 2024 with month 5 gives '2024-05', the year alone '2024',
  // and a month without a year is used as sent. If both are missing the prefix is empty and
  // matches every date.
  const period = year ? `${year}${month && `-${month.padStart(2, '0')}`}` : month
  // Visibility is settled first, so the user_id filter below only narrows what the asker may see.
  // Missing filters let everything through, an empty keyword included.
  const rows = visibleOutput(ask, work_date ? { work_date: work_date.slice(0, 10) } : {})
    .filter((record) => record.work_date.startsWith(period))
    .filter((record) => !user_id || record.user_id === Number(user_id))
    .filter((record) => !product_id || record.product_id === Number(product_id))
    .filter((record) => !group_id || record.group_id === Number(group_id))
    .filter((record) => `${record.product_name}${record.user_name}`.includes(keyword.trim()))
    .sort((a, b) => b.created_at.localeCompare(a.created_at) || b.id - a.id)
  // Paging comes before the view, so only the returned page is converted while total still counts
  // all matches.
  const { list, total } = paged(rows, ask.query, 20)
  return { list: list.map(outputView(ask)), total }
}

function report(ask: Ask) {
  const { body, user } = ask
  // Sending one's own id counts as reporting for oneself and needs no extra right.
  const other = body.user_id && Number(body.user_id) !== user.id
  if (other && !ask.may('member_mgmt')) refuse('只能为自己报工', 403)
  const product = ownProduct(ask, body.product_id)
  return book(
    ask,
    other ? memberOf(ask, body.user_id) : user,
    product,
    measured(product, body, body.quantity),
  )
}

/** One report for a whole team: everybody on it gets the same quantity. */
function reportForTeam(ask: Ask) {
  const { body, db, factoryId, user } = ask
  const group = own<Group>(ask, 'group', body.group_id, '班组不存在')
  if (user.group_id !== group.id && group.leader_id !== user.id && !ask.may('member_mgmt'))
    refuse('只能为自己的班组上报', 403)
  // Without a list the whole team is booked. With one, the ids are matched against the team's
  // members, so strangers drop out, and an empty list is refused below.
  const named = Array.isArray(body.worker_ids) ? body.worker_ids.map(Number) : undefined
  const workers = membersOf(ask).filter(
    ({ id, group_id }) => group_id === group.id && (!named || named.includes(id)),
  )
  if (!workers.length) refuse('花名册为空，无法上报')
  const product = ownProduct(ask, body.product_id)
  // The figure is what each worker is booked with, not a sum to share out: 50 for three workers
  // makes three records of 50.
  const output = measured(product, body, body.total_quantity)
  // The summary is inserted first because each worker's record carries its id, by which the group
  // page finds them again.
  const summary = db.insert('group_report', {
    factory_id: factoryId,
    group_id: group.id,
    group_name: group.name,
    reported_by: user.id,
    product_id: product.id,
    product_name: product.name,
    unit: product.unit,
    work_date: reportedDay(ask),
    ...output,
    total_quantity: output.quantity,
    worker_count: workers.length,
  })
  for (const worker of workers) book(ask, worker, product, { ...output, group_report_id: summary.id })
  return { group_report_id: summary.id, ...summary }
}

function correct(ask: Ask) {
  const record = changeable(ask)
  const { body } = ask
  // The product is loaded even when it stays the same, since measured needs its price mode. Its
  // current name and unit are then written to the record.
  const product = ownProduct(ask, body.product_id ?? record.product_id)
  const changes: Partial<OutputRecord> = {
    product_id: product.id,
    product_name: product.name,
    unit: product.unit,
  }
  if (body.quantity !== undefined || body.gross_weight !== undefined)
    Object.assign(changes, measured(product, body, body.quantity))
  // An unchanged date skips reportedDay, so an older record can be corrected in place without
  // being judged late again.
  if (text(body.work_date || record.work_date) !== record.work_date)
    changes.work_date = reportedDay(ask, body.work_date)
  // Left out, the quality stays as it is; an unknown value is refused rather than turned into
  // 'good' as in book.
  if (body.quality !== undefined) changes.quality = qualityAsked(body.quality)
  return changeOutput(ask, record, changes)
}

function remove(ask: Ask) {
  const record = changeable(ask)
  ask.db.remove('output', record.id)
  const reason = text(ask.body.reason)
  // The audit entry spells out the record in words, because after the removal its id leads
  // nowhere.
  const what = `${record.user_name} ${record.work_date} ${record.product_name} ${record.quantity}${record.unit}`
  audit(ask, '产量', `删除报工记录：${what}${reason && `（${reason}）`}`)
  return { id: record.id }
}

/** Takes the defective part out of a record, as a record of its own. */
function splitOffDefective(ask: Ask) {
  const record = inspected(ask)
  const defective = positive(ask.body.defective_qty, '请填写次品数量')
  // Strictly less, so that some good quantity remains. A wholly defective record is marked through
  // the quality route instead.
  if (defective >= record.quantity) refuse('次品数量必须小于记录数量')
  // Splitting 7 off 100 leaves 93 here and makes a new record of 7. This step runs first because
  // changeOutput also checks the month, which guards the insert below.
  const good = changeOutput(ask, record, { quantity: tidy(record.quantity - defective) })
  // Drops the identity and creation time so that the copy is stored as a new record; worker, day
  // and product carry over.
  const { id: _, created_at: __, ...copy } = record
  const part = { ...copy, quantity: defective, quality: 'defective', split_from: record.id }
  // The original record serves as the agreed price, so the split itself doesn't move the defective
  // part to a newer price.
  const bad = ask.db.insert<OutputRecord>('output', { ...part, ...payFor(ask, part, record) })
  return { good, defective: outputView(ask)(bad) }
}

function teamRoster(ask: Ask) {
  const group = own<Group>(ask, 'group', ask.id, '班组不存在')
  // The sort only lifts the leader to the top; being stable, it keeps the others in their order.
  const roster = membersOf(ask)
    .filter(({ group_id }) => group_id === group.id)
    .map(({ id, nickname }) => ({ id, name: nickname, role: id === group.leader_id ? 'leader' : 'worker' }))
    .sort((a, b) => Number(b.role === 'leader') - Number(a.role === 'leader'))
  return { group_id: group.id, group_name: group.name, roster }
}

/** What workers make, day by day, and what it pays. */
export function answerOutput(api: Api) {
  api.get('/worker/products', myProducts)
  api.post('/factory/price-preview', (ask) =>
    pricesFor(ask, ask.user.id)(ownProduct(ask, ask.body.product_id)),
  )
  api.get('/factory/records/today', myToday)
  api.get('/factory/records/rework-pending', (ask) =>
    paged(visibleOutput(ask, { status: 'rework' }).map(outputView(ask)).reverse(), ask.query),
  )
  api.get('/factory/records/group/:id', (ask) => {
    // The summary is loaded for the asker's factory, but the records under it still follow
    // visibleOutput, so a plain worker finds only his own.
    const summary = own(ask, 'group_report', ask.id)
    const records = visibleOutput(ask, { group_report_id: summary.id }).map(outputView(ask))
    return { ...summary, records, list: records }
  })
  api.get('/factory/records', listRecords)
  api.post('/factory/records', report)
  api.post('/factory/records/group-report', reportForTeam)
  api.put('/factory/records/:id', correct)
  api.delete('/factory/records/:id', remove)
  api.put('/factory/records/:id/quality', (ask) =>
    changeOutput(ask, inspected(ask), { quality: qualityAsked(ask.body.quality) }),
  )
  // Sets the status as well as the quality, because the pending list above selects by status
  // 'rework'.
  api.post('/factory/records/:id/rework', (ask) =>
    changeOutput(ask, inspected(ask), { quality: 'returned', status: 'rework' }),
  )
  api.post('/factory/records/:id/quality-split', splitOffDefective)
  api.get('/factory/group-roster/:id', teamRoster)

  // Reading the switch needs no right here, while changing it is for the boss. It is stored as '1'
  // or '0', the form mayEnterPast compares with.
  api.get('/factory/backfill-switch', (ask) => ({ enabled: configOf(ask).values.backfill_enabled === '1' }))
  api.put('/factory/backfill-switch', (ask) => {
    needBoss(ask)
    const enabled = flag(ask.body.enabled)
    changeConfig(ask, { backfill_enabled: enabled ? '1' : '0' })
    return { enabled }
  })
}
