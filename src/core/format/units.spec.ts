/*
 * Checks the lookup of units by name and by id, which units count as weight or volume, which texts
 * may be typed as a unit, and how units are labelled for choosing.
 */
import { expect, it } from 'vitest'
import * as units from './units'

// This lookup is sensitive to case: "kg" is known but "KG" isn't, and millilitres are listed as
// "mL".
it.each([
  [' kg ', 1],
  ['千克', 1],
  ['t', 2],
  ['张', 8],
  ['方', 14],
  ['丈', 28],
  ['KG', null],
  ['ml', null],
  ['套', null],
  ['', null],
])('the unit "%s" has the id %s', (unit, id) => expect(units.rateUnitIdOf(unit)).toBe(id))

it('every unit has an id', () => {
  // The map holds each name once, so a name given to two units would make this number smaller.
  expect(units.rateUnitAliases.size).toBe(74)
  expect(units.weightUnits.filter((unit) => !units.rateUnitIdOf(unit))).toEqual([])
  const ids = units.rateUnits.map(({ code }) => units.rateUnitIdOf(code))
  // Stored prices refer to these ids, so a changed number here would give them another unit. The
  // order is that of `rateUnits`.
  expect(ids).toEqual([1, 2, 3, 10, 11, 4, 5, 6, 14, 16, 13, 12, 8])
})

// Id 7 exists but isn't offered in `rateUnits`, so it has no code. Null becomes 0, and "abc"
// becomes NaN, which equals no id.
it.each([
  [8, 'count'],
  ['8', 'count'],
  [3, 'jin'],
  [7, ''],
  [0, ''],
  [null, ''],
  [2.5, ''],
  ['abc', ''],
])('the id %j has the code "%s"', (id, code) => expect(units.rateUnitCodeFromId(id)).toBe(code))

// Unlike the lookup of ids, this ignores case for common spellings. "ton" has an id but isn't
// among them.
it.each([
  ['吨', true],
  ['Kg', true],
  [' L ', true],
  ['ton', false],
  ['个', false],
  ['平方', false],
  ['', false],
])('"%s" measures weight or volume: %s', (unit, weighs) => expect(units.isWeightUnit(unit)).toBe(weighs))

it.each([
  ['平方', true],
  ['kg', true],
  ['长'.repeat(20), true],
  ['长'.repeat(21), false],
  ['托\t盘', false],
  ['其他 / 自定义', false],
  ['其他的', false],
  ['自定义', false],
  ['  ', false],
])('"%s" may be typed as a unit: %s', (unit, valid) => expect(units.isValidCustomUnit(unit)).toBe(valid))

it('labels units according to the price mode', () => {
  expect(units.displayUnit('kg', 'per_weight')).toBe('公斤(kg)')
  expect(units.displayUnit(' kg', 'per_piece')).toBe('kg')
  expect(units.displayUnit('平方', 'per_weight')).toBe('平方')
  expect(units.rateUnitOptionsFor(' 箱 ')[0]).toEqual({ code: '', label: '按产品单位（箱）' })
  expect(units.rateUnitOptionsFor()[0]!.label).toBe('按产品单位')
  // The last option must keep the exact text that `isCustomUnitOption` compares with, or choosing
  // it would not be recognised.
  expect(units.weightUnitOptions().at(-1)!.name).toSatisfy(units.isCustomUnitOption)
})
