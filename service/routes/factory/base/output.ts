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

/** Kilograms; of what is counted there are none. */
export type Weights = Record<'gross_weight' | 'tare_weight' | 'net_weight', number | null>

export type OutputRecord = Weights & {
  user_id: number
  user_name: string
  group_id: number | null
  product_id: number
  product_name: string
  /** Weighed output counts its net kilograms. */
  quantity: number
  unit: string
  unit_price: number
  weight_factor: number
  rate_unit: string
  amount: number
  /** The percentage paid for it if it is defective, once that was corrected; before, the product's on that day counts. */
  defective_settle_pct?: number
  work_date: string
  /** The month whose wages pay for it. */
  salary_month: string
  quality: string
  group_report_id?: number
  /** Who has looked at it and said how good it is. */
  judged_by: number | null
  /** The record that this part was taken out of, to be judged by itself. */
  split_from?: number
  /** A by-product that came with the output of this record, or of this team report. */
  byproduct_of?: number
  /** The order that it was done for, and how much of it, in the order's own unit. */
  dispatch_order_id?: number
  order_quantity?: number
  /** The number of its work ticket, once it has one, and whether that is on paper ("pending", "printed"). */
  ticket_no?: string
  ticket_status?: WorkTicket['status']
  is_retroactive: 0 | 1
  status?: string
  work_time: string | null
  /** Who told it, for himself or for somebody else. */
  reported_by?: number
  privacy: 0 | 1
  /** By it the phone knows the entry whose answer got lost. */
  idempotency_key: string
}

/**
 * A team is credited person by person with goods that it made once. Whoever has most tells how much: the others may have
 * been there for a part of it only.
 */
export function withoutTeamDuplicates<T extends OutputRecord>(records: T[]) {
  const reportOf = ({ group_report_id, byproduct_of }: T) => group_report_id ?? byproduct_of
  const tellers = new Map(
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
    return !report || tellers.get(report) === record.user_id
  })
}

/** What is counted in several units has no one figure, and no one line: the unit that most of it uses has. */
export function usualUnit(counted: { unit: string }[]): string | undefined {
  const [usual] = [...groupBy(counted, ({ unit }) => unit)].sort(([, a], [, b]) => b.length - a.length)
  return usual?.[0]
}

/** What was made, one figure a unit, and in all when there is but one. */
export function quantitiesOf(records: OutputRecord[]) {
  const units = [...groupBy(withoutTeamDuplicates(records), ({ unit }) => unit)].map(([unit, rows]) => ({
    unit,
    quantity: roundQuantity(sum(rows, ({ quantity }) => quantity)),
  }))
  const [only = { unit: '件', quantity: 0 }, ...others] = units
  return { quantities: units, ...(others.length ? { unit: '多单位', quantity: null } : only) }
}
