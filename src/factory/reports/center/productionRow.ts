import type { ProductionReportRow } from '@/core/model/reports/reports'

/** Fields that some services send instead of `product`, `producer`, `group` and others. */
interface FlatRow {
  product_name?: string | null
  worker_name?: string | null
  group_name?: string | null
  amount?: ProductionReportRow['authoritative_amount']
  quality_status?: string | null
}

/** An output entry in nested form, also if the service sent flat fields such as `product_name`. */
export function readProductionRow(row: ProductionReportRow & FlatRow): ProductionReportRow {
  const { product_name, worker_name, group_name, amount, quality_status, ...rest } = row
  return {
    ...rest,
    product: row.product?.name ? row.product : { name: product_name },
    producer: row.producer?.name ? row.producer : { name: worker_name },
    group: row.group?.name ? row.group : { name: group_name },
    authoritative_amount: row.authoritative_amount ?? amount,
    quality: row.quality ?? quality_status,
  }
}
