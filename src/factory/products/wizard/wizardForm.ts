import { isPercent, readTyped } from '@/core/format/typedNumber'
import type { PriceMode } from '@/core/model/products/products'
import type { NewProductWithRecipe } from '@/core/model/products/recipes'
import type { SalaryTier } from '@/core/model/pay/wages'
import { rateUnitIdOf } from '@/core/format/units'

/** Empty row for a material. The quantities of all rows are per piece of the product. */
export const newInput = () => ({
  material_id: null as number | null,
  material_name: '',
  material_type: 'material' as 'material' | 'product',
  quantity: '',
  unit: '',
  /** If null, the service chooses a warehouse with stock. */
  warehouse_id: null as number | null,
})
/** Empty row for a by-product. */
export const newOutput = () => ({
  product_id: null as number | null,
  product_name: '',
  quantity: '',
  unit: '',
  warehouse_id: null as number | null,
  payable: false,
})
/** Empty row for a loss. */
export const newLoss = () => ({ name: '', quantity: '', unit: '' })

/** Empty form for a product with its price in each wage tier, and a recipe without rows. */
export const newProduct = () => ({
  name: '',
  category: '',
  specification: '',
  unit: '个',
  unit_price: '',
  product_type: 'finished',
  price_mode: 'per_piece' as PriceMode,
  wage_mode: 'individual' as 'individual' | 'pipeline',
  default_warehouse_id: null as number | null,
  defective_settle_pct: '0',
  scrap_settle_pct: '0',
  flatBomItems: [] as ReturnType<typeof newInput>[],
  flatOutputs: [] as ReturnType<typeof newOutput>[],
  flatLosses: [] as ReturnType<typeof newLoss>[],
  /** By tier id. Without `rate_unit`, a price is for one unit of the product. */
  prices: {} as Record<number, { unit_price: string; rate_unit: string }>,
})
export type WizardForm = ReturnType<typeof newProduct>

const isAmount = (text: string) => readTyped(text) > 0
const isBlank = (...texts: string[]) => texts.every((text) => !text.trim())

/** Errors by row and field. Empty rows are only allowed for losses. */
export function wrongInRecipe({ flatBomItems, flatOutputs, flatLosses }: WizardForm) {
  const errorWith = (text: string) => (isMissing: boolean) => isMissing && text
  return {
    flatBomItems: flatBomItems.map(({ material_id, quantity, unit }, place) => {
      const errorIf = errorWith(`请完善平产品第${place + 1}条用料的物料、数量和单位`)
      return {
        material_id: errorIf(!material_id),
        quantity: errorIf(!isAmount(quantity)),
        unit: errorIf(isBlank(unit)),
      }
    }),
    flatOutputs: flatOutputs.map(({ product_id, quantity, warehouse_id }, place) => {
      const errorIf = errorWith(`请完善平产品第${place + 1}条副产出的产品、数量和入库仓库`)
      return {
        product_id: errorIf(!product_id),
        quantity: errorIf(!isAmount(quantity)),
        warehouse_id: errorIf(!warehouse_id),
      }
    }),
    flatLosses: flatLosses.map(({ name, quantity, unit }, place) => {
      if (isBlank(name, quantity, unit)) return {}
      const errorIf = errorWith(`请完善第${place + 1}条损耗的名称、数量和单位`)
      return {
        name: errorIf(isBlank(name)),
        quantity: errorIf(!isAmount(quantity)),
        unit: errorIf(isBlank(unit)),
      }
    }),
  }
}

/** Errors by field. Prices may be empty; of several invalid tier prices, only the first is reported. */
export function wrongInPrices(form: WizardForm, tiers: SalaryTier[]) {
  // Without this check, an invalid number would leave the tier without a price.
  const invalidTier = tiers.find(({ id }) => Number.isNaN(readTyped(form.prices[id]?.unit_price ?? '')))
  return {
    defective_settle_pct: !isPercent(form.defective_settle_pct) && '次品结算比例须为 0～100 的数字',
    scrap_settle_pct: !isPercent(form.scrap_settle_pct) && '废品结算比例须为 0～100 的数字',
    unit_price: Number.isNaN(readTyped(form.unit_price)) && '基准单价须为数字',
    prices: invalidTier && {
      [invalidTier.id]: { unit_price: `「${invalidTier.tier_name}」的计件单价须为数字` },
    },
  }
}

/** The losses, without empty rows. */
const lossesOf = ({ flatLosses }: WizardForm) =>
  flatLosses
    .filter(({ name, quantity, unit }) => !isBlank(name, quantity, unit))
    .map(({ name, quantity, unit }) => ({
      name: name.trim(),
      quantity: readTyped(quantity),
      unit: unit.trim(),
    }))

/** Request that creates the product with its recipe and prices. Tiers without a price are left out. */
export function wizardRequest(form: WizardForm, tiers: SalaryTier[]): NewProductWithRecipe {
  const { flatBomItems, flatOutputs, flatLosses: _losses, prices, ...basics } = form
  const share = (text: string) => (isBlank(text) ? undefined : readTyped(text))
  const unit = form.unit.trim()
  return {
    ...basics,
    unit,
    unit_id: rateUnitIdOf(unit),
    unit_price: readTyped(form.unit_price),
    default_warehouse_id: form.default_warehouse_id ?? undefined,
    defective_settle_pct: share(form.defective_settle_pct),
    scrap_settle_pct: share(form.scrap_settle_pct),
    output_product_id: null,
    input_type: 'raw',
    output_quantity: 1,
    output_unit: unit,
    bom_items: flatBomItems.map(({ material_id, material_type, quantity, unit, warehouse_id }) => ({
      material_id,
      material_type,
      quantity: readTyped(quantity),
      unit,
      unit_id: null,
      warehouse_id,
    })),
    output_items: flatOutputs.map(({ product_id, quantity, unit, warehouse_id, payable }) => ({
      product_id,
      quantity: readTyped(quantity),
      unit: unit || null,
      warehouse_id,
      payable,
    })),
    loss_items: lossesOf(form),
    processes: [],
    pricing: tiers.flatMap(({ id }) => {
      const { unit_price = '', rate_unit = '' } = prices[id] ?? {}
      const price = { _stepIndex: -1 as const, tier_id: id, unit_price: readTyped(unit_price) }
      return price.unit_price > 0 ? [{ ...price, rate_unit_id: rateUnitIdOf(rate_unit || unit) }] : []
    }),
  }
}

/** Inputs and outputs of the recipe, for the service to compare. Incomplete rows are left out. */
export function balanceOf({ unit, flatBomItems, flatOutputs, flatLosses }: WizardForm) {
  const filledRows = (rows: { quantity: string; unit: string }[]) =>
    rows
      .filter(({ quantity, unit }) => isAmount(quantity) && !isBlank(unit))
      .map(({ quantity, unit }) => ({ quantity: quantity.trim(), unit: unit.trim() }))
  return {
    inputs: filledRows(flatBomItems),
    outputs: [{ quantity: 1, unit: unit || '个' }, ...filledRows(flatOutputs), ...filledRows(flatLosses)],
  }
}
