/*
 * Checks that name suggestions tolerate full-width characters, x for ×, missing spaces and a wrong
 * character, and that unrelated or empty text yields none.
 */
import { expect, it } from 'vitest'
import { closeNames } from './soldGoods'

const GOODS = ['餐椅A1', '餐椅B2', '加厚角码 30×30', '圆桌']

it.each([
  ['餐椅', ['餐椅A1', '餐椅B2']],
  ['餐椅Ａ１', ['餐椅A1']],
  ['加厚角码30x30', ['加厚角码 30×30']],
  ['加厚角马30', ['加厚角码 30×30']],
  ['圆', ['圆桌']],
  ['旧货架', []],
  ['', []],
])('suggests for %j the names %j', (typed, offered) => {
  expect(closeNames(typed, GOODS)).toEqual(offered)
})
