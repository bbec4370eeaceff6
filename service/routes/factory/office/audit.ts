/*
 * Gives the boss two views: the audit log, and the teams in which workers got different prices for
 * the same product. For the second, payEquity groups paid output by team and product, then by
 * worker, and rateOf converts prices to a common unit before they are compared.
 */
import type { PayEquityGroup } from '../../../../src/core/model/office/audit'
import type { Api, ApiRequest } from '../../../api'
import { lastMonths } from '../../../clock'
import { containsText, since } from '../../../conditions'
import type { Row } from '../../../database'
import { fenOf, sum } from '../../../fields'
import { rounded } from '../base/measures'
import type { OutputRecord } from '../base/output'
import { isWeighed, type Product, unitsPerKilogram } from '../base/products'
import { byId, groupBy, needBoss, ownPage, ownRows, yuanOf } from '../base/shared'

/** Pay for one of the product's own units, so that prices for different units can be compared. */
function rateOf(record: OutputRecord, product: Product) {
  if (!isWeighed(product)) return record.unit_price
  // With 4 units per kilogram, a weight_factor of 1 and a price of 8, the result is 8 / 4 = 2.
  // Without a conversion, every record of the product gets 0, so no difference is found and the
  // product isn't listed.
  const units = unitsPerKilogram(product)
  return units ? rounded(units.pow(-1).times(record.weight_factor).times(record.unit_price)) : 0
}

/**
 * Teams in which the same work has had different prices since the start of last month, largest difference
 * first.
 */
function payEquity(request: ApiRequest): { list: PayEquityGroup[]; total: number } {
  needBoss(request)
  const lastMonth = lastMonths(2)[0]!
  const products = byId(ownRows(request, 'product'))
  const groups = byId(ownRows(request, 'group'))
  // The lookups marked with ! below depend on this filter, which drops records whose team or
  // product can't be found.
  const paid = ownRows(request, 'output', { work_date: since(lastMonth) }).filter(
    ({ unit_price, group_id, product_id }) =>
      unit_price > 0 && groups.has(Number(group_id)) && products.has(product_id),
  )
  const list = [...groupBy(paid, ({ group_id, product_id }) => `${group_id} ${product_id}`).values()].flatMap(
    (records: Row<OutputRecord>[]) => {
      const { group_id, product_id, product_name } = records[0]!
      const product = products.get(product_id)!
      // Amounts are added up in fen and converted at the end, so that fractions of a yuan don't
      // build up rounding errors.
      const workers = [...groupBy(records, ({ user_id }) => user_id)].map(([user_id, own]) => ({
        user_id,
        user_name: own[0]!.user_name,
        prices: [...new Set(own.map((record) => rateOf(record, product)))].map((price) => ({ price })),
        total_amount: yuanOf(sum(own, ({ amount }) => fenOf(amount))),
      }))
      // A price counts once for each worker who had it, regardless of quantity. If one had 2 and 3
      // and another 3, the average is taken from 2, 3 and 3, and the spread is 1.
      const prices = workers.flatMap((worker) => worker.prices.map(({ price }) => price))
      const [min_price, max_price] = [Math.min(...prices), Math.max(...prices)]
      // Different prices for one worker alone aren't a difference within the team.
      if (min_price === max_price || workers.length < 2) return []
      return {
        group_id: Number(group_id),
        group_name: groups.get(Number(group_id))!.name,
        product_id,
        product_name,
        product_unit: product.unit,
        price_spread: rounded(max_price - min_price),
        min_price,
        avg_price: rounded(sum(prices, (price) => price) / prices.length),
        max_price,
        workers,
      }
    },
  )
  return { list: list.sort((a, b) => b.price_spread - a.price_spread), total: list.length }
}

/** Endpoints that list the audit log, and the teams in which the same work has different prices. */
export function addAuditRoutes(api: Api) {
  api.get('/factory/audit-logs', (request) => {
    needBoss(request)
    const { module } = request.query
    return ownPage(request, 'audit', module ? { module: containsText(module) } : {}, {
      newest: 'created_at',
      defaultSize: 50,
    })
  })
  api.get('/factory/staff/pay-equity', payEquity)
}
