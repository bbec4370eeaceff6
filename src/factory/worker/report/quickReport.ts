import { todayIsoDate } from '@/core/format/dates'
import { centsToYuan } from '@/core/format/money'
import { readDecimal, wholeFen } from '@/core/format/typedNumber'
import type { NewProductionRecord, PricePreview } from '@/core/model/work/production'
import type { FactoryProduct } from '@/core/model/products/products'
import {
  isWeighed,
  type Measure,
  netWeight,
  type RecordQuality,
  wrongInMeasure,
} from '@/factory/work/recordQuality'

/** Values of the report form, as typed. */
export interface ReportEntry extends Measure {
  product?: FactoryProduct
  /** When the form was opened, YYYY-MM-DDTHH:mm. */
  workTime: string
}

/** The day on which the form was opened, YYYY-MM-DD. */
export const workDateOf = ({ workTime }: Pick<ReportEntry, 'workTime'>) => workTime.slice(0, 10)

/** Whether the output is for a past day, for example if the form was opened before midnight. */
const isLate = (entry: Pick<ReportEntry, 'workTime'>) => workDateOf(entry) !== todayIsoDate()

/** For each field of the report form a message if it is invalid, otherwise false. */
export const wrongInReport = (entry: ReportEntry) => ({
  product: !entry.product && '请先选择产品',
  ...wrongInMeasure(entry, entry.product),
})

/** Pieces, or kilograms of weighed products. */
const quantityOf = (entry: ReportEntry) =>
  isWeighed(entry.product) ? Math.max(0, netWeight(entry) ?? 0) : (readDecimal(entry.quantity) ?? 0)

const priceFor = (units: number, price: number) => centsToYuan(wholeFen(units * price * 100))

/** The output in the unit of the price, and that unit; 0 while the conversion is unknown. */
function pricedUnits(entry: ReportEntry, preview?: PricePreview) {
  const unit = entry.product?.unit
  if (!isWeighed(entry.product)) return { units: quantityOf(entry), unit: unit || '个' }
  const units = Number((quantityOf(entry) * (Number(preview?.weight_factor) || 0)).toFixed(4))
  return { units, unit: preview?.rate_unit || unit || '千克' }
}

/**
 * The expected wage with its calculation: 0 until a quantity is entered, undefined for a product without a
 * price. The price is that of `preview`, or the product's own until the preview is loaded.
 */
export function estimateOf(entry: ReportEntry, preview?: PricePreview) {
  const price = Number((preview ?? entry.product)?.unit_price) || 0
  if (!(price > 0)) return undefined
  const { units, unit } = pricedUnits(entry, preview)
  return { price, units, unit, yuan: priceFor(units, price) }
}

/**
 * The request body of a report. Without a preview, price and amount are 0: the service calculates the wage
 * itself.
 */
export function reportOf(
  entry: ReportEntry,
  preview?: PricePreview,
  quality?: RecordQuality,
): NewProductionRecord {
  const product = entry.product!
  const quantity = quantityOf(entry)
  const unit_price = Math.max(0, Number(preview?.unit_price) || 0)
  const { units } = pricedUnits(entry, preview)
  return {
    product_id: product.id,
    product_name: product.name,
    quantity,
    unit: product.unit || '个',
    unit_price,
    amount: isWeighed(product) && preview?.preview_incomplete ? 0 : priceFor(units, unit_price),
    work_date: workDateOf(entry),
    work_time: entry.workTime,
    is_retroactive: isLate(entry) || undefined,
    gross_weight: isWeighed(product) ? readDecimal(entry.gross) : undefined,
    tare_weight: isWeighed(product) ? readDecimal(entry.tare) : undefined,
    net_weight: isWeighed(product) ? quantity : undefined,
    quality: quality || undefined,
  }
}
