import type { ApiRequest } from '../../../api'
import { between } from '../../../conditions'
import type { Row } from '../../../database'
import { requestedDay, fenOf, sum, roundQuantity } from '../../../fields'
import { needFactoryWideRight, visiblePeople } from '../base/managedPeople'
import { ownPage, ownRows, yuanOf } from '../base/shared'
import { peopleWithVisibleOutput, outputView } from '../work/output'
import { mostFrequentUnit, withoutTeamDuplicates, type OutputRecord, quantitiesOf } from '../base/output'
import { byDay, pagination, type Period, requestedPeriod } from './reporting'

/** Output records of a period that the user may see, including defective and returned output. */
export const outputBetween = (request: ApiRequest, { start, end }: Period) =>
  ownRows(request, 'output', { work_date: between(start, end), ...peopleWithVisibleOutput(request).rows() })

/** The unit of most records and the total output in it, because pieces and kilograms can't be added up. */
export function usualQuantity(records: OutputRecord[]) {
  const usual = mostFrequentUnit(records)
  const { quantity, unit } = quantitiesOf(records.filter((record) => record.unit === usual))
  return { quantity: quantity ?? 0, unit }
}

/** The weights of a record, null if unknown. A quantity in kilograms counts as the net weight. */
const weighed = ({ gross_weight, tare_weight, net_weight, quantity, unit }: OutputRecord) => ({
  gross_weight: gross_weight ?? null,
  tare_weight: tare_weight ?? null,
  net_weight: net_weight ?? (unit === '千克' ? quantity : null),
})
function weightOf(records: OutputRecord[], field: 'gross_weight' | 'tare_weight' | 'net_weight') {
  const weights = withoutTeamDuplicates(records)
    .map((record) => weighed(record)[field])
    .filter((weight) => weight !== null)
  return weights.length ? roundQuantity(sum(weights, Number)) : null
}

function figuresOf(records: OutputRecord[]) {
  const different = (field: 'product_id' | 'group_id' | 'user_id') =>
    new Set(records.map((record) => record[field]).filter(Boolean)).size
  return {
    submission_count: records.length,
    gross_weight: weightOf(records, 'gross_weight'),
    tare_weight: weightOf(records, 'tare_weight'),
    net_weight: weightOf(records, 'net_weight'),
    total_amount: yuanOf(sum(records, ({ amount }) => fenOf(amount))),
    // Sorted, so that the units have the same order on each day.
    quantity_totals: quantitiesOf(records).quantities.sort((one, other) =>
      one.unit.localeCompare(other.unit),
    ),
    product_count: different('product_id'),
    group_count: different('group_id'),
    worker_count: different('user_id'),
  }
}

export function productionDaily(request: ApiRequest) {
  // In a team of two, the day's total minus his own is his colleague's wage.
  if (!request.may('reports-center.view')) needFactoryWideRight(request, 'production.report.view')
  const period = requestedPeriod(request)
  const people = visiblePeople(request, 'factory.reports.view')
  const records = outputBetween(request, period).filter(({ user_id }) => people.has(user_id))
  return {
    range: period,
    state: records.length ? 'ready' : 'empty',
    days: byDay(records, ({ work_date }) => work_date, figuresOf),
    totals: figuresOf(records),
  }
}

/** The output records of the requested day that the user may see. */
export function productionDetail(request: ApiRequest) {
  const groups = new Map(ownRows(request, 'group').map(({ id, name }) => [id, name]))
  const show = outputView(request)
  const where = {
    work_date: requestedDay(request.query.date || request.query.start),
    ...peopleWithVisibleOutput(request).rows(),
  }
  const { list, total } = ownPage(request, 'output', where, { newest: 'created_at', defaultSize: 50 })
  const records = list.map((row: Row<OutputRecord>) => ({
    id: row.id,
    work_date: row.work_date,
    work_time: row.work_time ?? null,
    created_at: row.created_at,
    product: { id: row.product_id, name: row.product_name },
    producer: { id: row.user_id, name: row.user_name },
    group: row.group_id ? { id: row.group_id, name: groups.get(row.group_id) ?? null } : null,
    ...weighed(row),
    quantity: row.quantity,
    unit: row.unit,
    unit_price: null,
    authoritative_amount: null,
    quality: row.quality,
    ...priceOf(show(row)),
  }))
  return { records, ...pagination(request, total) }
}

const priceOf = (shown: ReturnType<ReturnType<typeof outputView>>) =>
  'amount' in shown ? { unit_price: shown.unit_price, authoritative_amount: shown.amount } : {}
