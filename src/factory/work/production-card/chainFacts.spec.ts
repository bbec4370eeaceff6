/*
 * Checks the line of facts: `detail` and `bom_id` are dropped before counting, so `stock` is the
 * fourth and `groups` is cut off.
 */
import { expect, it } from 'vitest'
import { factsLine } from './chainFacts'

it('shows the first four facts, without empty values and objects', () => {
  const facts = {
    workers: 3,
    product_type: 'semi',
    detail: { a: 1 },
    bom_id: null,
    unit: '件',
    stock: 0,
    groups: 2,
  }
  expect(factsLine(facts)).toBe('员工 3 · 类型 半成品 · 单位 件 · 库存 0')
  expect(factsLine({ colour: '蓝', parts: [1] })).toBe('colour 蓝')
  expect(factsLine()).toBe('')
})
