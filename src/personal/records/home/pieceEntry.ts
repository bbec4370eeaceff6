import { centsToYuan, formatNumberGrouped, formatYuanText } from '@/core/format/money'
import { formatQuantity } from '@/core/format/quantity'
import { weighedIn } from '@/core/format/units'
import type { IndependentProduct, NewWorkRecord } from '@/core/model/independent'
import type { ValidationErrors } from '@/ui/forms/faults'
import { readDecimal, wholeFen } from '@/core/format/typedNumber'

/** Fields of the piecework form. */
export const blankPiece = () => ({ quantity: '', gross_weight: '', tare_weight: '' })
export type PieceEntry = ReturnType<typeof blankPiece>

export const isByWeight = (product?: IndependentProduct) => product?.piece_rate_type === 'weight'
/** The unit of the quantity. Products paid by weight always have a unit of weight. */
export const unitOf = (product: IndependentProduct) =>
  isByWeight(product) ? weighedIn(product.unit) : product.unit || '件'
const priceOf = (product: IndependentProduct) => product.unit_price ?? product.price

/** The price with its unit, such as ¥2.60/件. */
export const priceText = (product: IndependentProduct) =>
  `${formatYuanText(String(priceOf(product) ?? ''))}/${unitOf(product)}`
/** The product's name and price. */
export const productText = (product: IndependentProduct) => `${product.product_name} (${priceText(product)})`

/** Gross minus tare weight with three decimals, which can be negative; 0 until both are valid numbers. */
export function netWeight({ gross_weight, tare_weight }: PieceEntry): number {
  const [gross, tare] = [readDecimal(gross_weight), readDecimal(tare_weight)]
  return gross === undefined || tare === undefined ? 0 : Number((gross - tare).toFixed(3))
}

/** The estimated wage in yuan, 0 while fields are missing. The service calculates the final amount. */
export function estimate(product: IndependentProduct | undefined, entry: PieceEntry): string {
  const amount = isByWeight(product) ? netWeight(entry) : (readDecimal(entry.quantity) ?? 0)
  const fen = product && amount > 0 ? wholeFen(amount * (Number(priceOf(product)) || 0) * 100) : 0
  return formatNumberGrouped(centsToYuan(fen))
}

export function wrongInPiece(
  product: IndependentProduct | undefined,
  entry: PieceEntry,
): ValidationErrors<PieceEntry & { product: string }> {
  const { quantity, gross_weight, tare_weight } = entry
  const isNone = (typed: string) => !((readDecimal(typed) ?? 0) > 0)
  if (!product) return { product: '请选择产品' }
  if (!isByWeight(product)) return { quantity: isNone(quantity) && '请输入有效数量' }
  const isGrossMissing = isNone(gross_weight)
  const isTareValid = readDecimal(tare_weight) !== undefined && (isGrossMissing || netWeight(entry) > 0)
  return {
    gross_weight: isGrossMissing && '请输入有效毛重',
    tare_weight: !isTareValid && '请输入有效皮重',
  }
}

/** The quantity or weights to be sent. */
export const measuredFields = (product: IndependentProduct, entry: PieceEntry): NewWorkRecord =>
  isByWeight(product)
    ? {
        gross_weight: readDecimal(entry.gross_weight),
        tare_weight: readDecimal(entry.tare_weight),
        net_weight: netWeight(entry),
      }
    : { quantity: readDecimal(entry.quantity) }

/** A summary such as 轴套精车 20件 · ¥52.00元. */
export function outputText(product: IndependentProduct, entry: PieceEntry): string {
  const amount = isByWeight(product) ? netWeight(entry) : readDecimal(entry.quantity)
  return `${product.product_name} ${formatQuantity(amount)}${unitOf(product)} · ${formatYuanText(estimate(product, entry))}元`
}
