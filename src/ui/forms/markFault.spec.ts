import { expect, it } from 'vitest'
import { markFault } from './markFault'

const field = (id: string, label: string, value = '') =>
  `<label for="${id}">${label}</label><input id="${id}" value="${value}">`

it.each([
  ['请输入数量', 'quantity'],
  ['请填写消耗数量', 'used'],
  ['单位不能为空', 'unit'],
  ['请输入有效的金额', 'amount'],
  ['网络错误', undefined],
])('marks the field that "%s" is about', (words, id) => {
  document.body.innerHTML = `<main id="main-content">${field('behind', '数量')}</main><div role="dialog">
    ${field('used', '消耗数量', '3')}${field('quantity', '数量')}${field('unit', '数量单位')}${field('amount', '金额(元)')}</div>`
  markFault(words)
  expect(document.querySelector('[aria-invalid]')?.id).toBe(id)
  if (!id) return
  expect(document.activeElement?.id).toBe(id)
  document.activeElement!.dispatchEvent(new Event('input'))
  expect(document.querySelector('[aria-invalid]')).toBeNull()
})
