/*
 * Pins the exact text of the CSV files, with byte order mark and final line break, and the parse
 * errors.
 */
import { expect, it } from 'vitest'
import { errorFile, parseLines, templateFile } from './importFiles'

it('names the invalid line, without counting empty ones', () => {
  expect(parseLines('{"名称":"A"}\r\n\n  {"名称":"B"}  \n')).toEqual([{ 名称: 'A' }, { 名称: 'B' }])
  // The invalid line is fourth in the text but third in the message, because blank lines are
  // dropped before numbering.
  expect(() => parseLines('{}\n\n{}\n{名称}')).toThrow('第 3 行不是有效 JSON，请检查后重试')
})

it('creates a template file that lists the required fields', () => {
  const fields = [{ field: 'name', required: true }, { field: 'unit', required: true }, { field: 'price' }]
  expect(templateFile({ type: 'product', label: '产品', fields })).toBe(
    '\uFEFFname,unit,price,[必填]\n示例产品,件,,"name,unit"\n',
  )
})

it('writes each rejected value in its own column, and escapes formulas', () => {
  const errors = [
    { row: 2, message: '单价无效', fields: { price: '=1+1' } },
    { row: 5, message: '缺少名称，请补充', fields: { name: 'A"4", 白', price: -3 } },
  ]
  // Columns follow the first appearance of each field, so price precedes name.
  expect(errorFile(errors)).toBe(
    '\uFEFFrow,message,price,name\n2,单价无效,\'=1+1,\n5,缺少名称，请补充,-3,"A""4"", 白"\n',
  )
})
