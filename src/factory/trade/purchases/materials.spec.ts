/*
 * Checks that an id goes before the text, and that the text decides if the id is missing, unknown
 * or belongs to a group.
 */
import { expect, it } from 'vitest'
import type { Material } from '@/core/model/stock/stock'
import { findMaterial } from './materials'

const MATERIALS = [
  { id: 1, name: '钢板', is_group: 1 },
  { id: 2, name: '冷轧钢板 1.2mm' },
  { id: 3, name: '冷轧钢板 1.5mm' },
] as Material[]

it.each([
  ['冷轧钢板', 3, 3],
  ['钢板', undefined, 2],
  ['钢板', 1, 2],
  ['钢板', 99, 2],
  ['', 3, 3],
  ['', 99, undefined],
])('finds "%s" with the id %s as material %s', (searchText, id, found) => {
  // Id 1 is a group, so 钢板 falls back to material 2.
  expect(findMaterial(MATERIALS, searchText, id)?.id).toBe(found)
})
