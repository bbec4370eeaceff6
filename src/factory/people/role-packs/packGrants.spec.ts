/*
 * Checks the text format for rights in both directions, the merging of two people's changes, and
 * the labels.
 */
import { expect, it } from 'vitest'
import { mergeChanges, labelWithKey, parseAddedCapabilities, textOfGrants } from './packGrants'

// The round trip may lose a scope type without an id, as with `[self]`. The full-width digit in
// the third case doesn't match `[0-9]`, so the whole item becomes the key.
it.each([
  [
    'warehouse.read[warehouse:3], inventory.adjust',
    [{ key: 'warehouse.read', scopeType: 'warehouse', scopeId: 3 }, { key: 'inventory.adjust' }],
    'warehouse.read[warehouse:3], inventory.adjust',
  ],
  ['salary.view[self]', [{ key: 'salary.view', scopeType: 'self', scopeId: null }], 'salary.view'],
  ['a.b[warehouse:３]', [{ key: 'a.b[warehouse:３]' }], 'a.b[warehouse:３]'],
  ['a.b，c.d', [{ key: 'a.b' }, { key: 'c.d' }], 'a.b, c.d'],
  [' , ', [], ''],
])('parses "%s" and writes it back', (text, grants, written) => {
  expect(parseAddedCapabilities(text)).toEqual(grants)
  expect(textOfGrants(parseAddedCapabilities(text))).toBe(written)
})

it('merges the changes made here with those saved elsewhere meanwhile', () => {
  // The user removed `a` and added `c`, while `d` was added elsewhere.
  expect(mergeChanges(['a', 'b'], ['b', 'c'], ['a', 'b', 'd'])).toEqual(['b', 'd', 'c'])
})

it('shows a right’s name with its key, or only the key if it has no name', () => {
  expect([labelWithKey('bom.read'), labelWithKey('moon.read')]).toEqual([
    '查看物料配方（bom.read）',
    'moon.read',
  ])
})
