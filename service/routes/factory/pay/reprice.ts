import type { ApiRequest } from '../../../api'
import type { Row } from '../../../database'
import type { OutputRecord } from '../base/output'
import { ownProduct } from '../base/products'
import { ownRows } from '../base/shared'
import { payingMonth } from './payMonths'
import { personOf } from './payLines'
import { membersOf, memberTerms } from '../base/members'
import { type PayRate, payFor, priceOfOrder } from './prices'
import { updateWages } from './statements'

/**
 * The price that a record keeps when it's recalculated: the one at which it was booked, or else the one of
 * its order. Undefined without either.
 */
export function priceAgreed(request: ApiRequest, record: OutputRecord): PayRate | undefined {
  if (record.unit_price) return record
  const [order] = ownRows(request, 'dispatch_order', { id: Number(record.dispatch_order_id) || 0 })
  return order && priceOfOrder(ownProduct(request, record.product_id), order)
}

/**
 * Recalculates the pay of records after a change of terms, or when a missing price was set. Amounts in closed
 * months stay; records without a price are then paid with the next open month.
 */
export function reprice(request: ApiRequest, records: Row<OutputRecord>[]) {
  const termsOf = new Map(
    [...new Set(records.map(({ user_id }) => user_id))].map((id) => [
      id,
      memberTerms(request, personOf(request, id)),
    ]),
  )
  for (const record of records) {
    const { id, user_id, unit_price, amount, work_date } = record
    const isByTime = termsOf.get(user_id)!(work_date).salary_type !== 'piece'
    if (isByTime && !unit_price) continue
    const salary_month = payingMonth(request, user_id, record.salary_month)
    if (salary_month !== record.salary_month && unit_price) continue
    const pay = payFor(request, record, priceAgreed(request, record))
    if (pay.amount === amount) continue
    request.db.change('output', id, { ...pay, salary_month })
    updateWages(request, user_id, salary_month)
  }
}

/** Pays for output of a product or person that was booked without a price, however old it is. */
export const payUnpriced = (request: ApiRequest, of: { product_id: number } | { user_id: number }) =>
  reprice(request, ownRows(request, 'output', { ...of, unit_price: 0 }))

/** Returns a filter for output of pieceworkers that isn't paid because its price is missing. */
export function unpaidOutputFilter(request: ApiRequest) {
  const byPiece = new Set(
    membersOf(request)
      .filter(({ salary_type }) => salary_type === 'piece')
      .map(({ id }) => id),
  )
  return ({ unit_price, quality, byproduct_of, user_id }: OutputRecord) =>
    !unit_price && quality !== 'returned' && !byproduct_of && byPiece.has(user_id)
}
