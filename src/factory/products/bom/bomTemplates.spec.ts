/*
 * Checks the validation of a recipe form and the lines that are saved from it. Forms are built
 * from a blank template, and the first fault found is compared as text.
 */
import { expect, it } from 'vitest'
import { faultIn } from '@/ui/forms/faults'
import {
  blankLine,
  bodyOfTemplate,
  formOfTemplate,
  wrongInTemplate,
  type BomForm,
  type BomLine,
} from './bomTemplates'

const line = (fields: Partial<BomLine>): BomLine => ({
  ...blankLine(),
  product_id: 1,
  output_quantity: '1',
  ...fields,
})
const split = (...shares: string[]) => ({
  ...formOfTemplate(),
  name: '分割',
  bom_mode: 'split' as const,
  items: shares.map((split_ratio) => line({ split_ratio })),
})

const wrongOf = (form: BomForm) => faultIn(wrongInTemplate(form))?.text

// Shares of 33 add up to 99, which is within the tolerance of 1, but 98.9 is 1.1 short. Blank
// shares add up to 0, which skips the check.
it.each([
  [['33', '33', '33'], undefined],
  [['50', '51'], undefined],
  [['50', '48.9'], '比例之和必须等于100%，当前98.9%'],
  [['', ''], undefined],
])('validates shares of %s: %s', (shares, wrong) => {
  expect(wrongOf(split(...shares))).toBe(wrong)
})

it('saves only complete lines, and names the missing field if there are none', () => {
  const form = split('')
  form.items = [line({ output_quantity: '', quantity: '5' }), line({ output_quantity: '2', quantity: '5' })]
  form.items.push(blankLine('kg'))
  expect(wrongOf(form)).toBeUndefined()
  // The first line falls back to its `quantity` of 5, while the second keeps its own output of 2.
  expect(bodyOfTemplate(form).items.map(({ output_quantity }) => output_quantity)).toEqual([5, 2])
  form.items = [blankLine()]
  expect(wrongOf(form)).toBe('请点击产出明细中的产品名称选择具体产品')
  form.items = [line({ output_quantity: '0' })]
  expect(wrongOf(form)).toBe('请至少添加一项产出明细并填写产品与数量')
  // Invalid numbers are checked before completeness, so the complete first line doesn't hide the
  // fault in the second.
  form.items = [line({}), line({ output_quantity: '1,20' })]
  expect(wrongOf(form)).toBe('“1,20”不是有效数字')
})
