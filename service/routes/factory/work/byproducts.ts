import type { Account } from '../../../accounts'
import type { ApiRequest } from '../../../api'
import type { Row } from '../../../database'
import { fenOf, sum } from '../../../fields'
import { KILOGRAM, rounded, converted } from '../base/measures'
import { withoutTeamDuplicates, type OutputRecord } from '../base/output'
import { toProductUnits, ownProduct, isWeighed } from '../base/products'
import { ownRows, groupBy, ownRow } from '../base/shared'
import { isMonthClosed } from '../pay/payMonths'
import { byproductsOf, updateStockAfterReport } from '../products/recipes'
import { updateWagesOfRecords, bookOutput } from './booking'

/**
 * Credits a worker with the paid by-products of a report, at the price of earlier credits. Credits in closed
 * months stay, and only additional by-products are credited.
 */
function creditByproducts(
  request: ApiRequest,
  worker: Account,
  report: number,
  records: Row<OutputRecord>[],
) {
  const before = ownRows(request, 'output', { byproduct_of: report, user_id: worker.id })
  const isPaid = ({ salary_month }: OutputRecord) => isMonthClosed(request, worker.id, salary_month)
  const paid = new Map(
    [...groupBy(before.filter(isPaid), ({ product_id }) => product_id)].map(([id, rows]) => [
      id,
      sum(rows, ({ quantity }) => quantity),
    ]),
  )
  const open = before.filter((row) => !isPaid(row))
  for (const { id } of open) request.db.remove('output', id)
  if (open.length) updateWagesOfRecords(request, ...open)
  for (const { product_id, quantity: made, work_date } of records) {
    const units = toProductUnits(ownProduct(request, product_id), made)
    for (const line of byproductsOf(request, product_id).filter(({ payable }) => payable)) {
      const product = ownRow(request, 'product', line.product_id)
      const unit = isWeighed(product) ? KILOGRAM : product.unit
      const due = rounded(converted(units.times(line.quantity), line.unit, unit))
      const covered = Math.min(due, paid.get(product.id) ?? 0)
      paid.set(product.id, (paid.get(product.id) ?? 0) - covered)
      const quantity = rounded(due - covered)
      if (!quantity) continue
      const agreed = before.find((row) => row.product_id === product.id && row.unit_price)
      const credited = { quantity, quality: 'good', work_date, byproduct_of: report }
      bookOutput(request, worker, { ...product, status: 'active' }, credited, agreed)
    }
  }
}

/**
 * The id that links the goods and by-products of a report: of the team report, or of the record that was
 * split.
 */
const reportOf = ({ id, group_report_id, split_from }: Row<OutputRecord>) =>
  group_report_id ?? split_from ?? id

/** All records of the report that this one belongs to: those of a team, or those split from one record. */
export function recordsOfSameReport(request: ApiRequest, record: Row<OutputRecord>) {
  const report = reportOf(record)
  if (record.group_report_id) return ownRows(request, 'output', { group_report_id: report })
  return [
    ...ownRows(request, 'output', { id: report }),
    ...ownRows(request, 'output', { split_from: report }),
  ]
}

/**
 * The goods of a report with the wages per unit. A team's goods count once, although each member is paid for
 * them.
 */
function goodsIn(request: ApiRequest, records: Row<OutputRecord>[]) {
  const goods = withoutTeamDuplicates(records).map(({ product_id, quantity, quality }) => {
    const product = ownProduct(request, product_id)
    return { product, units: toProductUnits(product, quantity), isGood: quality === 'good' }
  })
  const wages = sum(records, ({ amount }) => fenOf(amount)) / 100
  const wage = wages / sum(goods, ({ units }) => units.toNumber())
  return goods.map((each) => ({ ...each, wage }))
}

/**
 * Updates the stock and the workers' pay for by-products after a report was created, changed or deleted.
 * `before` contains its former records. If only the quality has changed, `workers` is empty: the pay stays.
 */
export function updateStockAndCredits(
  request: ApiRequest,
  record: Row<OutputRecord>,
  workers: Account[],
  before: Row<OutputRecord>[] = [],
) {
  const report = reportOf(record)
  const records = recordsOfSameReport(request, record)
  updateStockAfterReport(request, report, goodsIn(request, before), goodsIn(request, records))
  for (const worker of workers)
    creditByproducts(
      request,
      worker,
      report,
      records.filter(({ user_id }) => user_id === worker.id),
    )
}
