import { readDecimal } from '@/core/format/typedNumber'
import type { FactoryProduct } from '@/core/model/products/products'
import type { Option } from '@/ui/fields/PickerField.vue'

/** How good the reported output was. */
export type RecordQuality = 'good' | 'defective' | 'returned'

/** Each with what it pays; for defective output that is the product's own share. */
export const qualityOptions = (product?: Pick<FactoryProduct, 'defective_settle_pct'>) =>
  [
    { value: 'good', title: '好品（100%工资）' },
    { value: 'defective', title: product ? `次品（${product.defective_settle_pct ?? 0}%工资）` : '次品' },
    { value: 'returned', title: '退回品（0%工资）' },
  ] satisfies Option<RecordQuality>[]

/** Its output is weighed, not counted. */
export const isWeighed = (product?: Pick<FactoryProduct, 'price_mode'>) =>
  product?.price_mode === 'per_weight'

/** Two weights in kilograms as typed, and what they leave. */
export interface Weighing {
  gross: string
  tare: string
}

/** Undefined while one of the two is no number. */
export function netWeight({ gross, tare }: Weighing): number | undefined {
  const [full, empty] = [readDecimal(gross), readDecimal(tare)]
  if (full === undefined || empty === undefined) return undefined
  return Number((full - empty).toFixed(2))
}

/** What keeps two weights from being reported; the words for a missing one are the form's own. */
export function wrongInWeights(
  weighing: Weighing,
  missing = { gross: '请填写毛重（千克）', tare: '请填写皮重（千克）' },
): string | undefined {
  if (!((readDecimal(weighing.gross) ?? 0) > 0)) return missing.gross
  if (readDecimal(weighing.tare) === undefined) return missing.tare
  const net = netWeight(weighing)!
  if (readDecimal(weighing.gross)! <= readDecimal(weighing.tare)!) return '毛重必须大于皮重'
  return net > 0 ? undefined : '净重必须大于0'
}
