import { readDecimal } from '@/core/format/typedNumber'
import type { FactoryProduct } from '@/core/model/products/products'
import type { Option } from '@/ui/fields/PickerField.vue'
import type { ValidationErrors } from '@/ui/forms/faults'

/** How good the reported output was. */
export type RecordQuality = 'good' | 'defective' | 'returned'

/** Choices for the quality of output, each with the share of the wage that it pays. */
export const qualityOptions = (product?: Pick<FactoryProduct, 'defective_settle_pct'>) =>
  [
    { value: 'good', title: '好品（100%工资）' },
    { value: 'defective', title: product ? `次品（${product.defective_settle_pct ?? 0}%工资）` : '次品' },
    { value: 'returned', title: '退回品（0%工资）' },
  ] satisfies Option<RecordQuality>[]

/** Whether the product's output is weighed instead of counted. */
export const isWeighed = (product?: Pick<FactoryProduct, 'price_mode'>) =>
  product?.price_mode === 'per_weight'

/**
 * Whether every member of the team is credited with the full output, so that it can only be reported for the
 * team as a whole.
 */
export const isShared = (product?: Pick<FactoryProduct, 'wage_mode'>) => product?.wage_mode === 'pipeline'

/** Input for two weights in kilograms. */
interface Weighing {
  gross: string
  tare: string
}
/** Input for the amount of output: a quantity, or the gross and tare weight. */
export interface Measure extends Weighing {
  quantity: string
}

/** Gross minus tare weight in kilograms, which can be negative; undefined if one of them is empty or invalid. */
export function netWeight({ gross, tare }: Weighing): number | undefined {
  const [full, empty] = [readDecimal(gross), readDecimal(tare)]
  if (full === undefined || empty === undefined) return undefined
  return Number((full - empty).toFixed(2))
}

function wrongInNet(weighing: Weighing): string | undefined {
  const net = netWeight(weighing)
  if (net === undefined || net > 0) return undefined
  const isFuller = readDecimal(weighing.gross)! > readDecimal(weighing.tare)!
  return isFuller ? '净重必须大于0' : '毛重必须大于皮重'
}

const isMissing = (typed: string) => !((readDecimal(typed) ?? 0) > 0)

/** Errors by field for the amount of output. A form can replace the messages for missing values. */
export function wrongInMeasure(
  typed: Measure,
  product?: Pick<FactoryProduct, 'price_mode'>,
  missing: Measure = { quantity: '请填写有效数量', gross: '请填写毛重（千克）', tare: '请填写皮重（千克）' },
): ValidationErrors<Measure> {
  if (!isWeighed(product)) return { quantity: isMissing(typed.quantity) && missing.quantity }
  return {
    gross: isMissing(typed.gross) ? missing.gross : wrongInNet(typed),
    tare: readDecimal(typed.tare) === undefined && missing.tare,
  }
}
