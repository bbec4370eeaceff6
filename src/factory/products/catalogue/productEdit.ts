/*
 * Converts a product to the text fields of its edit form and back to the numbers of a request. The
 * form is filled by `formOfProduct`, judged by `wrongInEdit` and converted by `bodyOfEdit`. The
 * conversion doesn't validate anything, so the check has to pass first. `productWith` sends a
 * stored product through the same two conversions without a form in between.
 */
import { withChanges } from '@/core/edits'
import { isPercent, readTyped } from '@/core/format/typedNumber'
import type { FactoryProduct, PriceMode, ProductFields } from '@/core/model/products/products'

/** Input for editing a product. */
export interface ProductEdit {
  name: string
  category: string
  specification: string
  unit: string
  /**
   * Numbers are held as typed text, so that an entry such as "2o" can be reported to the user.
   */
  unit_price: string
  product_type: string
  price_mode: PriceMode
  default_weight_per_unit: string
  defective_settle_pct: string
  scrap_settle_pct: string
}

/**
 * Only null and undefined become an empty field; a price of 0 is shown as "0".
 */
const typed = (value: unknown) => String(value ?? '')

/** Initial form values for a product. */
export const formOfProduct = (product: FactoryProduct): ProductEdit => ({
  name: product.name,
  category: typed(product.category),
  specification: typed(product.specification),
  unit: typed(product.unit),
  unit_price: typed(product.unit_price),
  product_type: product.product_type || 'finished',
  price_mode: product.price_mode ?? 'per_piece',
  default_weight_per_unit: typed(product.default_weight_per_unit),
  defective_settle_pct: typed(product.defective_settle_pct),
  scrap_settle_pct: typed(product.scrap_settle_pct),
})

/**
 * Rounds to two decimals. The range is checked on the typed text before this, so 100.004 is
 * refused although it would be rounded to 100.
 */
const share = (text: string) => Math.round(readTyped(text) * 100) / 100

/** Errors by field; false for a valid field. */
export function wrongInEdit(edit: ProductEdit) {
  const unit = edit.unit.trim()
  // The default weight is checked only for a price by weight. In the other mode, unreadable text
  // gives NaN, which `bodyOfEdit` sends as null, just like an empty weight.
  const isWeighed = edit.price_mode === 'per_weight'
  return {
    name: !edit.name.trim() && '请输入产品名称',
    unit:
      (!unit || unit.length > 20) &&
      (isWeighed ? '请填写计价单位（公斤/吨/克等或自定义）' : '请填写计量单位'),
    defective_settle_pct: !isPercent(edit.defective_settle_pct) && '次品结算比例须为 0～100',
    scrap_settle_pct: !isPercent(edit.scrap_settle_pct) && '废品结算比例须为 0～100',
    unit_price: Number.isNaN(readTyped(edit.unit_price)) && '请填写有效单价',
    default_weight_per_unit:
      isWeighed && Number.isNaN(readTyped(edit.default_weight_per_unit)) && '请填写有效重量',
  }
}

/** Request for saving the form. An empty price or percentage becomes 0. */
export const bodyOfEdit = (edit: ProductEdit): ProductFields => ({
  name: edit.name.trim(),
  category: edit.category,
  specification: edit.specification,
  unit: edit.unit,
  product_type: edit.product_type,
  price_mode: edit.price_mode,
  unit_price: readTyped(edit.unit_price),
  default_weight_per_unit: readTyped(edit.default_weight_per_unit) || null,
  defective_settle_pct: share(edit.defective_settle_pct),
  scrap_settle_pct: share(edit.scrap_settle_pct),
})

/** Request that changes single fields outside the form; the other fields stay as they are. */
export const productWith = (product: FactoryProduct, changes: Pick<ProductFields, 'status' | 'unit_price'>) =>
  withChanges(bodyOfEdit(formOfProduct(product)), changes, product)
