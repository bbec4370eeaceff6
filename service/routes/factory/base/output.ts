import type { NewProductionRecord } from '../../../../src/core/model/work/production'
import type { WorkTicket } from '../../../../src/core/model/work/tickets'
import type { StoredForm } from '../../../database'
import { roundQuantity, sum } from '../../../fields'
import { groupBy } from './shared'

declare module '../../../database' {
  interface Kinds {
    output: StoredForm<Omit<NewProductionRecord, 'reported_for_user_id' | 'warehouse_id'>, OutputRecord>
  }
}

/** In kilograms; null for counted goods. */
export type Weights = Record<'gross_weight' | 'tare_weight' | 'net_weight', number | null>

export type OutputRecord = Weights & {
  user_id: number
  user_name: string
  group_id: number | null
  product_id: number
  product_name: string
  /** Net kilograms for weighed output. */
  quantity: number
  unit: string
  /** Price of one `rate_unit`, in yuan. */
  unit_price: number
  /** For weighed output, how many of the `rate_unit` make one kilogram; 0 if that is unknown. */
  weight_factor: number
  rate_unit: string
  /** The pay for this output, in yuan. */
  amount: number
  /**
   * Percentage paid for defective output, if it was corrected. Otherwise the product's percentage on that day
   * applies.
   */
  defective_settle_pct?: number
  work_date: string
  /** The month whose payroll includes this record. */
  salary_month: string
  quality: string
  group_report_id?: number
  /** User id of the inspector who set the quality. */
  judged_by: number | null
  /** The record from which this part was split for a separate quality decision. */
  split_from?: number
  /** Id of the output record or team report that yielded this by-product. */
  byproduct_of?: number
  /** The work order that this output counts towards, and the quantity in the order's unit. */
  dispatch_order_id?: number
  order_quantity?: number
  /** Number and print status ("pending", "printed") of the work ticket, once it has one. */
  ticket_no?: string
  ticket_status?: WorkTicket['status']
  is_retroactive: 0 | 1
  status?: string
  work_time: string | null
  /** User id of the person who entered the record, for himself or for a colleague. */
  reported_by?: number
  privacy: 0 | 1
  /** Lets the client recognise an entry whose response was lost. */
  idempotency_key: string
}

/**
 * Keeps one person's records per team report, because each member is credited with the same goods. It is the
 * person with the highest quantity: the others may have taken part for some of the time only.
 */
export function withoutTeamDuplicates<T extends OutputRecord>(records: T[]) {
  const reportOf = ({ group_report_id, byproduct_of }: T) => group_report_id ?? byproduct_of
  const representatives = new Map(
    [...groupBy(records.filter(reportOf), reportOf)].map(([report, rows]) => {
      const shares = [...groupBy(rows, ({ user_id }) => user_id)].map(([user_id, own]) => ({
        user_id,
        made: roundQuantity(sum(own, ({ quantity }) => quantity)),
      }))
      return [report, shares.sort((one, other) => other.made - one.made)[0]!.user_id]
    }),
  )
  return records.filter((record) => {
    const report = reportOf(record)
    return !report || representatives.get(report) === record.user_id
  })
}

/**
 * The most frequent unit, since quantities in different units can't be added or drawn as one line; undefined
 * for an empty list.
 */
export function mostFrequentUnit(counted: { unit: string }[]): string | undefined {
  const [mostFrequent] = [...groupBy(counted, ({ unit }) => unit)].sort(([, a], [, b]) => b.length - a.length)
  return mostFrequent?.[0]
}

/**
 * Total output per unit in `quantities`, counting team reports once. `quantity` and `unit` are the total, or
 * null and 多单位 if there are several units.
 */
export function quantitiesOf(records: OutputRecord[]) {
  const units = [...groupBy(withoutTeamDuplicates(records), ({ unit }) => unit)].map(([unit, rows]) => ({
    unit,
    quantity: roundQuantity(sum(rows, ({ quantity }) => quantity)),
  }))
  const [only = { unit: '件', quantity: 0 }, ...others] = units
  return { quantities: units, ...(others.length ? { unit: '多单位', quantity: null } : only) }
}
