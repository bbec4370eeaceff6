/*
 * Checks that stored types and their other spellings get a label, and that unknown ones come back
 * unchanged.
 */
import { expect, it } from 'vitest'
import { warehouseTypeLabel } from './warehouseType'

// "constructor" would find an inherited member if the labels were looked up in a plain object.
it.each([
  ['raw', '原材料'],
  ['finished', '成品'],
  ['次品', '次品'],
  ['finished_product', '成品'],
  ['general', '综合'],
  ['pack', '包装'],
  ['一号库', '一号库'],
  ['constructor', 'constructor'],
  [null, ''],
])('a warehouse of type %j is called %j', (type, label) => expect(warehouseTypeLabel(type)).toBe(label))
