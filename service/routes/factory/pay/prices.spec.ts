/*
 * Checks two pure calculations on hand-made values, without a service or database: `payRate`,
 * which converts a price to the unit in which output is paid, and `recipeBalance`, which compares
 * the amounts going into a recipe with those coming out.
 */
import { expect, it } from 'vitest'
import { payRate } from './prices'
import type { Product } from '../base/products'
import { recipeBalance } from '../products/recipes'

/**
 * Ids of price units; null in the table below stands for the product's own unit.
 */
const TON = 2
const JIN = 3
const PIECE = 8

// A kilogram is 0.001 吨 or 2 斤, and 100 per 吨 is 0.1 per 千克. Where no conversion exists, the
// factor is 0 for 升 and the price is 0 for 个.
it.each<[unit: string, mode: string, price: number, rateUnitId: number | null, object]>([
  ['吨', 'per_weight', 200, null, { unit_price: 200, weight_factor: 0.001, rate_unit: '吨' }],
  ['kg', 'per_weight', 1, JIN, { unit_price: 1, weight_factor: 2, rate_unit: '斤' }],
  ['升', 'per_weight', 3, null, { unit_price: 3, weight_factor: 0, rate_unit: '升' }],
  ['千克', 'per_piece', 100, TON, { unit_price: 0.1, weight_factor: 0, rate_unit: '千克' }],
  ['套', 'per_piece', 12, PIECE, { unit_price: 12, weight_factor: 0, rate_unit: '套' }],
  ['个', 'per_piece', 100, TON, { unit_price: 0, weight_factor: 0, rate_unit: '个' }],
])(
  'a product in %s (%s) with a price of %d per unit %s is paid by %j',
  (unit, price_mode, price, rateUnitId, paid) => {
    expect(payRate({ unit, price_mode } as Product, price, rateUnitId)).toEqual(paid)
  },
)

it('converts by the weight of one piece if the unit isn’t a weight', () => {
  // One kilogram is 1 / 12.5 = 0.08 boxes.
  const box = { unit: '箱', price_mode: 'per_weight', default_weight_per_unit: 12.5 } as Product
  expect(payRate(box, 3, null)).toEqual({ unit_price: 3, weight_factor: 0.08, rate_unit: '箱' })
})

const part = (text: string) => {
  const [quantity, unit] = text.split(' ')
  return { quantity, unit }
}
// Totals are in the first input's unit: 900 kg + 0.1 吨 is 1 吨. 0.1 + 0.2 must give exactly 0.3,
// which plain floating-point numbers would miss. An unknown unit can be compared only with itself.
it.each<[string[], string[], object]>([
  [['1 吨'], ['900 kg', '0.1 吨'], { conserves: true, inputTotal: 1, outputTotal: 1, difference: 0 }],
  [['0.1 kg', '0.2 kg'], ['0.3 kg'], { conserves: true, inputTotal: 0.3 }],
  [['2 kg'], ['1 kg', '1500 克'], { conserves: false, outputTotal: 2.5, difference: -0.5, unit: 'kg' }],
  [['3 托盘'], ['1 托盘'], { comparable: true, difference: 2 }],
  [[], ['1 个'], { comparable: false, reason: 'empty' }],
  [['1 kg'], ['1 张'], { comparable: false, reason: 'cross_dimension' }],
  [['0.5 张', '8 个'], ['1 个'], { comparable: false, reason: 'pieces' }],
  [['1 个', '8 个'], ['1 个'], { comparable: false, reason: 'pieces' }],
  [['1 kg'], ['1 托盘'], { comparable: false, reason: 'unknown_unit' }],
])('compares inputs %j with outputs %j: %j', (inputs, outputs, verdict) => {
  expect(recipeBalance(inputs.map(part), outputs.map(part))).toMatchObject(verdict)
})
