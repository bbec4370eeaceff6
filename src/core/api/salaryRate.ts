/*
 * Manages wage tiers, their prices and the people bound to them. Reads go directly to the service,
 * while the writes written out here go through the outbox. Saving prices is the involved case,
 * because one call may become several writes.
 */
import { httpClient as http, path, type WriteOptions } from '../http/client'
import { outbox, outboxSeries } from '../outbox/outbox'
import type { NewSalaryTier, SalaryTier, TierBinding, TierPrice, TierPriceEntry } from '../model/pay/wages'
import { bindPerson, createBinding } from './factory/peopleUpdate'
import type { Id, Rows } from './types'

/**
 * Shared by both branches of `batchPrices`, so that they use the same domain and address.
 */
const PRICES = { domain: 'salary-rate.tier-prices.save', url: '/salary-rate/tier-prices' }

/** Wage tiers, what they pay for a product, and who belongs to them. */
export const salaryRateApi = {
  getTiers: (query?: object) => http.get<Rows<SalaryTier>>('/salary-rate/tiers', { params: query }),
  createTier: (tier: NewSalaryTier, options?: WriteOptions) =>
    outbox.post<SalaryTier>('salary-rate.tiers.create', '/salary-rate/tiers', tier, options),
  updateTier: (id: Id, tier: object, options?: WriteOptions) =>
    outbox.put('salary-rate.tiers.update', path`/salary-rate/tiers/${id}`, tier, options),
  deleteTier: (id: Id, options?: WriteOptions) =>
    outbox.delete('salary-rate.tiers.delete', path`/salary-rate/tiers/${id}`, undefined, options),
  getTierPrices: (query?: object) => http.get('/salary-rate/tier-prices', { params: query }),

  /** One write for each product and process step. */
  async batchPrices(body: { prices?: TierPriceEntry[]; [more: string]: unknown }, options?: WriteOptions) {
    // With missing or empty prices there is nothing to group, so the body goes out unchanged as
    // one write.
    if (!body.prices?.length) return outbox.post(PRICES.domain, PRICES.url, body, options)
    const groups = new Map<string, TierPriceEntry[]>()
    for (const entry of body.prices) {
      // Product 7 with step 3 gives "7:3"; without a step it gives "7:", whether the step is null,
      // undefined or empty.
      const name = `${entry.product_id}:${entry.process_step_id || ''}`
      groups.set(name, [...(groups.get(name) ?? []), entry])
    }
    const writes = Array.from(groups, ([part, entries]) => {
      // A group is created together with its first entry, so `entries[0]` exists.
      const { product_id, process_step_id } = entries[0]!
      const prices = entries.map(({ tier_id, unit_price, rate_unit_id = null }) => ({
        tier_id,
        unit_price,
        rate_unit_id,
      }))
      const data: TierPrice = { product_id, process_step_id: process_step_id || null, prices }
      return { ...PRICES, data, subject: `tier-prices:${part}`, part }
    })
    // The caller gets the result of the last write only, not one for each group.
    return (await outboxSeries(writes, options)).at(-1)
  },

  getBindings: (query?: { factory_id?: Id; user_id?: Id }) =>
    http.get<Rows<TierBinding>>('/salary-rate/bindings', { params: query }),
  createBinding,
  bindPerson,
  batchBindings: (body: object, options?: WriteOptions) =>
    outbox.post('salary-rate.bindings.batch', '/salary-rate/bindings/batch', body, options),
}
