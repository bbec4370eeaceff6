/*
 * Checks both results of the edit form: the message for a faulty field, and the values that are
 * sent. The cases start from the form of one valid product and replace single fields, so a fault
 * that is found belongs to the replaced field.
 */
import { expect, it } from 'vitest'
import type { FactoryProduct } from '@/core/model/products/products'
import { faultIn } from '@/ui/forms/faults'
import { bodyOfEdit, formOfProduct, type ProductEdit, wrongInEdit } from './productEdit'

const table: FactoryProduct = { id: 5, name: '圆桌', unit: '个', unit_price: 2, category: '家具' }

it.each<[string, Partial<ProductEdit>, string | undefined]>([
  ['a blank name', { name: ' ' }, '请输入产品名称'],
  ['a unit of 21 characters', { unit: '个'.repeat(21) }, '请填写计量单位'],
  ['a blank weight unit', { unit: ' ', price_mode: 'per_weight' }, '请填写计价单位（公斤/吨/克等或自定义）'],
  ['a share above 100', { defective_settle_pct: '100.004' }, '次品结算比例须为 0～100'],
  ['a negative share', { scrap_settle_pct: '-1' }, '废品结算比例须为 0～100'],
  ['an invalid price', { unit_price: '2o' }, '请填写有效单价'],
  ['empty shares', { defective_settle_pct: '', scrap_settle_pct: ' ' }, undefined],
])('validates an edit with %s', (_, typed, wrong) => {
  expect(faultIn(wrongInEdit({ ...formOfProduct(table), ...typed }))?.text).toBe(wrong)
})

it('converts the input to trimmed text and rounded numbers', () => {
  // 99.996 is rounded as 9999.6 hundredths, which gives 10000 and so 100. The product has no scrap
  // percentage, so that field starts out empty and is sent as 0.
  const edit = { ...formOfProduct(table), name: ' 方桌 ', unit_price: '', defective_settle_pct: '99.996' }
  expect(bodyOfEdit(edit)).toMatchObject({
    name: '方桌',
    unit_price: 0,
    defective_settle_pct: 100,
    scrap_settle_pct: 0,
  })
})
