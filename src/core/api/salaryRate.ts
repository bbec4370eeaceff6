import { httpClient as http, path, type WriteOptions } from '../http/client'
import { outbox } from '../outbox/outbox'
import type {
  NewSalaryTier,
  NewTierBinding,
  SalaryTier,
  TierBinding,
  TierPrice,
  TierPriceEntry,
} from '../records/wages'
import type { Id, Rows } from './types'

const savePrices = (body: object, options?: WriteOptions & { subject?: string }) =>
  outbox.post('salary-rate.tier-prices.save', '/salary-rate/tier-prices', body, options)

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

  /** One write for each product and process step, each after the one before was accepted. */
  async batchPrices(
    body: { prices?: TierPriceEntry[]; [more: string]: unknown },
    options: WriteOptions = {},
  ) {
    if (!Array.isArray(body.prices) || !body.prices.length) return savePrices(body, options)
    const groups = new Map<string, TierPriceEntry[]>()
    for (const entry of body.prices) {
      const name = `${entry.product_id}:${entry.process_step_id || ''}`
      groups.set(name, [...(groups.get(name) ?? []), entry])
    }
    let answer: unknown
    for (const [name, entries] of groups) {
      const { product_id, process_step_id } = entries[0]!
      const prices = entries.map(({ tier_id, unit_price, rate_unit_id = null }) => ({
        tier_id,
        unit_price,
        rate_unit_id,
      }))
      const ofProduct: TierPrice = { product_id, process_step_id: process_step_id || null, prices }
      const { idempotencyKey: key } = options
      answer = await savePrices(ofProduct, {
        subject: `tier-prices:${name}`,
        ...(key && { idempotencyKey: `${key}:${name}` }),
      })
    }
    return answer
  },

  getBindings: (query?: { factory_id?: Id; user_id?: Id }) =>
    http.get<Rows<TierBinding>>('/salary-rate/bindings', { params: query }),
  createBinding: (binding: NewTierBinding, options?: WriteOptions) =>
    outbox.post('salary-rate.bindings.create', '/salary-rate/bindings', binding, options),
  batchBindings: (body: object, options?: WriteOptions) =>
    outbox.post('salary-rate.bindings.batch', '/salary-rate/bindings/batch', body, options),
}
