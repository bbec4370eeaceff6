/*
 * Runs pairs of typed weights through both the validation for a product priced by weight and the
 * net weight calculation.
 */
import { expect, it } from 'vitest'
import { faultIn } from '@/ui/forms/faults'
import { netWeight, wrongInMeasure } from './recordQuality'

// 5.001 minus 5 rounds to 0, so a larger gross weight can still be refused.
it.each([
  ['12.5', '0.5', undefined, 12],
  ['12.5', '0', undefined, 12.5],
  ['', '1', '请填写毛重（千克）', undefined],
  ['12', '', '请填写皮重（千克）', undefined],
  ['12', '-1', '请填写皮重（千克）', undefined],
  ['12', '12', '毛重必须大于皮重', 0],
  ['5', '12', '毛重必须大于皮重', -7],
  ['5.001', '5', '净重必须大于0', 0],
])('validates gross weight %s and tare %s, and calculates the net weight', (gross, tare, wrong, net) => {
  const weighing = { quantity: '', gross, tare }
  expect(faultIn(wrongInMeasure(weighing, { price_mode: 'per_weight' }))?.text).toBe(wrong)
  expect(netWeight(weighing)).toBe(net)
})
