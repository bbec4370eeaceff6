/*
 * Builds small forms as plain HTML and checks which field `markFault` marks and focuses for an
 * error.
 */
import { expect, it } from 'vitest'
import { faultIn, faultsInLines, markFault } from './markFault'

const field = (id: string, label: string, value = '') =>
  `<label for="${id}">${label}</label><input id="${id}" value="${value}">`

it.each([
  ['请输入数量', 'quantity'],
  ['请填写消耗数量', 'used'],
  ['单位不能为空', 'unit'],
  ['请输入有效的金额', 'amount'],
  ['网络错误', undefined],
])('marks the field that "%s" is about', (words, id) => {
  // Without its verb, "请输入数量" leaves "数量", which scores 3 for the label "数量" but 2.5 for "消耗数量"
  // and "数量单位". The equal label in the main content is not searched while a dialog is open.
  document.body.innerHTML = `<main id="main-content">${field('behind', '数量')}</main><div role="dialog">
    ${field('used', '消耗数量', '3')}${field('quantity', '数量')}${field('unit', '数量单位')}${field('amount', '金额(元)')}</div>`
  markFault({ text: words })
  expect(document.querySelector('[aria-invalid]')?.id).toBe(id)
  if (!id) return
  expect(document.activeElement?.id).toBe(id)
  document.activeElement!.dispatchEvent(new Event('input'))
  expect(document.querySelector('[aria-invalid]')).toBeNull()
})

it('leads to the line of a document, and to the first thing that is wrong there', () => {
  const line = (number: number) =>
    `<section aria-label="用料 ${number}">${field(`q${number}`, '用量')}${field(`u${number}`, '单位')}</section>`
  document.body.innerHTML = `<div role="dialog">${field('quantity', '用量')}${line(1)}${line(2)}</div>`
  const lines = [
    { quantity: 1, unit: '个' },
    { quantity: 0, unit: '' },
  ]
  const wrong = faultsInLines('用料', lines, ({ quantity, unit }, number) => ({
    用量: !quantity && `第 ${number} 行没有数量`,
    单位: !unit && '没有单位',
  }))
  // The path "用料 2 › 用量" leads to the section and its label. The words alone would not, as they
  // say "数量".
  markFault(faultIn(wrong)!)
  expect(document.activeElement?.id).toBe('q2')
  expect(document.querySelector<HTMLElement>('[data-faulty]')?.dataset.faulty).toBe('第 2 行没有数量')
})
