/*
 * Scales a recipe linearly, either from a quantity of inputs to its outputs or from a wanted main
 * output back to the inputs. Both endpoints first obtain a recipe, parsed from the request body or
 * taken from a stored template, and then pass it to a calculation that knows nothing of its
 * origin. Nothing is stored. Quantities in different units are added only where they convert, and
 * a total that can't be formed is either refused or returned as null, depending on whether the
 * calculation can go on without it.
 */
import Decimal from 'decimal.js'
import type { RecipeEstimateResult, RecipeReverseResult } from '../../../../src/core/model/products/recipes'
import type { Api, ApiRequest } from '../../../api'
import type { Fields } from '../../../database'
import { listOf, number, text } from '../../../fields'
import { refuse } from '../../../refusal'
import { templateRecipe } from './bomTemplates'
import { converted, rounded, unitsIn } from '../base/measures'
import { recipeBalance } from './recipes'

interface Amount {
  name: string
  quantity: number
  unit: string
  product_id?: number | null
  material_id?: number | null
}
/**
 * Needs at least one input, because both calculations take their default unit from the first one.
 */
interface Recipe {
  inputs: Amount[]
  outputs: (Amount & { kind: 'main' | 'by' })[]
}

/**
 * Gives both fields as null if they are missing, as they are in recipes parsed from a request.
 */
const ids = ({ product_id = null, material_id = null }: Amount) => ({ product_id, material_id })

/** The total in the given unit of all amounts that can be converted to it; undefined if none can. */
function totalIn(unit: string, amounts: Amount[]) {
  // Amounts that don't convert are left out without a message: 2 吨 and 5 个 give 2000 in 千克.
  const known = amounts.filter((amount) => unitsIn(amount.unit, unit))
  const add = (sum: Decimal, amount: Amount) => sum.plus(converted(amount.quantity, amount.unit, unit))
  return known.length ? known.reduce(add, new Decimal(0)) : undefined
}

function inputTotal({ inputs }: Recipe, unit: string) {
  const total = totalIn(unit, inputs)
  // Zero is refused as well as undefined, so callers can divide by the result.
  return total?.gt(0) ? total : refuse(`配方的用料不能按「${unit}」计量，请换一个投料单位`)
}

const mainOf = ({ outputs }: Recipe) => outputs.filter(({ kind }) => kind === 'main')

/** The outputs of a recipe for the given total quantity of inputs. */
export function estimate(recipe: Recipe, quantity: number, inputUnit?: string): RecipeEstimateResult {
  // An empty unit also falls back to that of the first input.
  const unit = inputUnit || recipe.inputs[0]!.unit
  const total = inputTotal(recipe, unit)
  // How many times the recipe is made: 9740 千克 for a recipe with 4.87 吨 of inputs gives 2.
  const scale = new Decimal(quantity).div(total)
  // Each output is scaled in its own unit. Only the ratio needs a conversion, since it relates the
  // output to the input.
  const lines = recipe.outputs.map((output) => ({
    kind: output.kind,
    name: output.name,
    ...ids(output),
    estimated_quantity: rounded(scale.times(output.quantity)),
    estimated_unit: output.unit,
    ratio: rounded(converted(output.quantity, output.unit, unit).div(total)),
  }))
  const yielded = totalIn(unit, recipe.outputs)
  const main = totalIn(unit, mainOf(recipe))
  // Undefined if no main output converts to the input unit. The hint then refers to the other
  // calculation instead of a formula.
  const ratio = main && rounded(main.div(total))
  const { comparable, conserves } = recipeBalance(recipe.inputs, recipe.outputs)
  return {
    balanced: comparable ? conserves : null,
    lines,
    total_estimated: yielded ? rounded(yielded.times(scale)) : null,
    input: { quantity, canonical_unit: unit },
    reverse_hint: {
      formula: ratio ? `投料量 = 目标主产量 ÷ ${ratio}` : '主产出与投料单位不同，请用「备料倒推」',
      main_ratio: ratio ?? null,
    },
  }
}

/** The inputs needed for the given quantity of the main output. */
export function estimateInputs(recipe: Recipe, wanted: number, wantedUnit?: string): RecipeReverseResult {
  // Byproducts don't count towards the wanted quantity.
  const main = mainOf(recipe)
  const unit = wantedUnit || main[0]?.unit || ''
  const total = totalIn(unit, main)
  if (!total?.gt(0)) refuse(`配方的主产出不能按「${unit}」计量，请换一个目标单位`)
  // The same kind of factor as in `estimate`, but taken from the main output: 6.494 wanted from a
  // recipe that yields 3.247 gives 2.
  const scale = new Decimal(wanted).div(total)
  const need_unit = recipe.inputs[0]!.unit
  // The breakdown keeps each input's own unit. The total is in the unit of the first input and
  // lacks those that don't convert to it.
  return {
    need_total_input: rounded(inputTotal(recipe, need_unit).times(scale)),
    need_unit,
    breakdown: recipe.inputs.map((input) => ({
      name: input.name,
      ...ids(input),
      need_quantity: rounded(scale.times(input.quantity)),
      unit: input.unit,
    })),
  }
}

const aboveZero = (value: unknown, demand: string) => {
  const amount = number(value)
  // The comparison is also false for NaN, so that is refused like zero and negative numbers.
  return amount > 0 ? amount : refuse(demand)
}

/** Parses a recipe that was entered with quantities, or with percentages of a base output quantity. */
export function parseRecipe(body: Fields): Recipe {
  const amounts = (rows: unknown) =>
    listOf(rows).map((row) => ({
      name: text(row.name, 'title'),
      quantity: aboveZero(row.quantity, `请填写「${text(row.name)}」的有效数量`),
      unit: text(row.unit, 'word'),
    }))
  const outputs = amounts(body.outputs).map((output) => ({ ...output, kind: 'main' as const }))
  const byproducts = amounts(body.byproducts).map((output) => ({ ...output, kind: 'by' as const }))
  if (!outputs.length) refuse('请填写主产出')
  // Any other mode, or none, means quantities.
  if (body.mode !== 'percentage') {
    const inputs = amounts(body.inputs)
    return inputs.length ? { inputs, outputs: [...outputs, ...byproducts] } : refuse('请填写用料')
  }
  if (byproducts.length) refuse('有副产出的配方只能用数量模式')
  const base = aboveZero(body.base_output_quantity, '请填写基准产出量')
  const unit = text(body.base_output_unit, 'word')
  const parts = listOf(body.inputs).map((row) => ({
    name: text(row.name, 'title'),
    percent: aboveZero(row.percent, `请填写「${text(row.name)}」的有效百分比`),
  }))
  // Added as decimals, because the sum is compared without a tolerance. 33.3 and 66.7 pass, while
  // floating-point sums of such values could miss 100 by a tiny fraction.
  const sum = parts.reduce((total, { percent }) => total.plus(percent), new Decimal(0))
  if (!sum.eq(100)) refuse(`用料百分比之和必须等于 100%，当前为 ${sum.toString()}%`)
  // With a base of 2, an input of 33.3% becomes 0.666. As the percentages add up to 100, the
  // inputs together equal the base quantity, all in its unit.
  const inputs = parts.map(({ name, percent }) => ({
    name,
    quantity: new Decimal(base).times(percent).div(100).toNumber(),
    unit,
  }))
  return { inputs, outputs }
}

const requestedRecipe = (request: ApiRequest): Recipe => {
  const { template_id: template } = request.body
  // Null is refused here, since only a missing template number means that the body contains the
  // recipe itself.
  if (template === null) refuse('配方模板编号须为数字')
  return template === undefined ? parseRecipe(request.body) : templateRecipe(request, template)
}

/** Endpoints that estimate outputs from inputs, and inputs from outputs. */
export function addEstimateRoutes(api: Api) {
  api.post('/factory/recipe-estimate', (request) => {
    const recipe = requestedRecipe(request)
    const { input_quantity, input_unit } = request.body
    return estimate(recipe, aboveZero(input_quantity, '请填写本次投料量'), text(input_unit, 'word'))
  })
  api.post('/factory/recipe-reverse', (request) => {
    const recipe = requestedRecipe(request)
    const { want_quantity, want_unit } = request.body
    return estimateInputs(recipe, aboveZero(want_quantity, '请填写目标主产量'), text(want_unit, 'word'))
  })
}
