import { readDecimal } from '@/core/format/typedNumber'
import type { NewProductionRecord } from '@/core/model/work/production'
import type { FactoryProduct } from '@/core/model/products/products'
import type { StaffMember } from '@/core/model/people/staff'
import {
  isWeighed,
  type Measure,
  netWeight,
  type RecordQuality,
  wrongInMeasure,
} from '@/factory/work/recordQuality'

/** Values of the form to report output on behalf of a worker. */
export interface FillEntry extends Measure {
  workerId?: number
  productId?: number
  unit: string
  quality: RecordQuality
  workDate: string
}

/** Whether output of a product can be reported: not for inactive products and purchased materials. */
export const isReportable = ({ status, product_type = '' }: FactoryProduct) =>
  status !== 'inactive' && !['material', 'raw_material'].includes(product_type)

interface FillSubject {
  worker?: StaffMember
  product?: FactoryProduct
}

const MISSING = { quantity: '请输入有效数量', gross: '请输入有效毛重', tare: '请输入有效皮重' }
/** Messages for invalid fields of the form. */
export const wrongInFill = (entry: FillEntry, { worker, product }: FillSubject) => ({
  workerId: !worker && '请选择员工',
  productId: !product && '请选择产品',
  ...wrongInMeasure(entry, product, MISSING),
})

/**
 * The request body that reports the output for the chosen worker, with its quality if the factory checks
 * that.
 */
export function fillRecord(
  entry: FillEntry,
  { worker, product }: FillSubject,
  checksQuality: boolean,
): NewProductionRecord {
  const byWeight = isWeighed(product)
  return {
    product_id: product!.id,
    product_name: product!.name,
    unit: entry.unit.trim() || '个',
    warehouse_id: product!.default_warehouse_id ?? null,
    reported_for_user_id: worker!.id,
    work_date: entry.workDate,
    gross_weight: byWeight ? readDecimal(entry.gross) : undefined,
    tare_weight: byWeight ? readDecimal(entry.tare) : undefined,
    quantity: byWeight ? undefined : readDecimal(entry.quantity),
    quality: checksQuality ? entry.quality : undefined,
  }
}

/** Describes the entry in the list of entries that wait to be sent. */
export function fillText(entry: FillEntry, { worker, product }: FillSubject): string {
  const made = isWeighed(product) ? `${netWeight(entry)}千克` : `${entry.quantity.trim()}${entry.unit}`
  return [worker?.name, product?.name, made].join(' · ')
}
