/*
 * Checks the recipe arithmetic in both directions, the exact sum of percentages, and units that
 * can't be compared. Each recipe passes through parseRecipe first, so its validation is covered
 * along with the calculation.
 */
import { expect, it } from 'vitest'
import { estimate, estimateInputs, parseRecipe } from './estimate'

const row = (name: string, quantity: string, unit = '吨') => ({ name, quantity, unit })
/**
 * The outputs add up to the input, 3.247 + 0.974 + 0.649 = 4.87, which is what makes the recipe
 * balanced.
 */
const log = {
  mode: 'quantity',
  inputs: [row('原木', '4.87')],
  outputs: [{ ...row('条子', '3.247'), kind: 'main' }],
  byproducts: [row('锯末', '0.974'), row('次品', '0.649')],
}

it('estimates the outputs of an input, and the inputs for an output', () => {
  const recipe = parseRecipe(log)
  // 9740 千克 are 9.74 吨, twice the recipe's input, so each output doubles. The ratio 3.247 / 4.87
  // doesn't depend on the quantity.
  expect(estimate(recipe, 9740, '千克')).toMatchObject({
    balanced: true,
    total_estimated: 9740,
    lines: [
      { kind: 'main', name: '条子', estimated_quantity: 6.494, estimated_unit: '吨', ratio: 0.6667 },
      { kind: 'by', estimated_quantity: 1.948 },
      { kind: 'by', estimated_quantity: 1.298 },
    ],
    reverse_hint: { main_ratio: 0.6667 },
  })
  expect(estimateInputs(recipe, 6.494)).toMatchObject({ need_total_input: 9.74, need_unit: '吨' })
})

it('accepts percentages of a base output only if they add up to 100', () => {
  const parts = (...percents: string[]) => ({
    mode: 'percentage',
    inputs: percents.map((percent, index) => ({ name: `料${index}`, percent })),
    outputs: [row('板材', '2')],
    base_output_quantity: '2',
    base_output_unit: '吨',
  })
  // 33.3% of the base 2 is 0.666, and the wanted 4 doubles it to 1.332.
  const { breakdown } = estimateInputs(parseRecipe(parts('33.3', '66.7')), 4)
  expect(breakdown.map(({ need_quantity }) => need_quantity)).toEqual([1.332, 2.668])
  expect(() => parseRecipe(parts('33.3', '66.6'))).toThrow('99.9%')
  expect(() => parseRecipe({ ...parts('100'), byproducts: [row('边角', '1')] })).toThrow('数量模式')
})

it('converts tons to pieces, but doesn’t add up quantities that can’t be compared', () => {
  // Without a mode, the recipe is read as quantities.
  const recipe = parseRecipe({ inputs: [row('钢板', '1')], outputs: [row('合页', '9000', '个')] })
  expect(estimate(recipe, 0.5)).toMatchObject({
    balanced: null,
    total_estimated: null,
    lines: [{ estimated_quantity: 4500, estimated_unit: '个' }],
  })
  expect(() => estimate(recipe, 1, '升')).toThrow('升')
})
