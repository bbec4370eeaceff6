/*
 * Checks which error an entry gives and what is sent for a counted and a weighed product. The
 * hinge needs a quantity; the screws, priced by weight, need gross and tare weights.
 */
import { expect, it } from 'vitest'
import type { FactoryProduct } from '@/core/model/products/products'
import { faultIn } from '@/ui/forms/faults'
import { type FillEntry, fillRecord, wrongInFill } from './fillEntry'

const worker = { id: 7, name: '王大勇', group_id: 3 }
const hinge: FactoryProduct = { id: 1, name: '合页', unit: '个', default_warehouse_id: 4 }
const screws: FactoryProduct = { id: 2, name: '螺丝', unit: '千克', price_mode: 'per_weight' }
/**
 * Amounts are blank, so each case adds only the fields it is about. The blank unit lets the test
 * below expect the product's own.
 */
const entry: FillEntry = {
  quantity: '',
  gross: '',
  tare: '',
  unit: ' ',
  quality: 'defective',
  workDate: '2027-01-05',
}

// A tare of 0 is valid but an empty one is not, and "8." is rejected rather than read as 8.
it.each([
  ['no worker', {}, { product: hinge }, '请选择员工'],
  ['no product', {}, { worker }, '请选择产品'],
  ['nothing made', { quantity: '0' }, { worker, product: hinge }, '请输入有效数量'],
  ['half a number', { quantity: '8.' }, { worker, product: hinge }, '请输入有效数量'],
  ['no gross weight', { tare: '1' }, { worker, product: screws }, '请输入有效毛重'],
  ['no tare', { gross: '12' }, { worker, product: screws }, '请输入有效皮重'],
  ['more tare than gross', { gross: '5', tare: '12' }, { worker, product: screws }, '毛重必须大于皮重'],
  ['a tare of nothing', { gross: '12', tare: '0' }, { worker, product: screws }, undefined],
])('validates an entry with %s', (_, typed, subject, wrong) => {
  expect(faultIn(wrongInFill({ ...entry, ...typed }, subject))?.text).toBe(wrong)
})

it('sends the quantity or the weights on behalf of the chosen worker', () => {
  // With false as the last argument the record has no quality, although the entry says defective;
  // with true, below, it does.
  expect(fillRecord({ ...entry, quantity: ' 8 ' }, { worker, product: hinge }, false)).toEqual({
    product_id: 1,
    product_name: '合页',
    unit: '个',
    warehouse_id: 4,
    reported_for_user_id: 7,
    work_date: '2027-01-05',
    quantity: 8,
  })
  const weighed = fillRecord({ ...entry, gross: '12.5', tare: '0.5' }, { worker, product: screws }, true)
  expect(weighed).toMatchObject({
    gross_weight: 12.5,
    tare_weight: 0.5,
    warehouse_id: null,
    quality: 'defective',
  })
  // The quantity left blank stays undefined instead of becoming 0.
  expect(weighed).toMatchObject({ quantity: undefined })
})
