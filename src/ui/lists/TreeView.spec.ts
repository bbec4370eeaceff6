/*
 * Checks that the path runs from the top node down to the wanted one, including both, as the
 * tree's own objects.
 */
import { expect, it } from 'vitest'
import { pathTo } from './TreeView.vue'

it('returns the path to a node, and an empty one for a deleted node', () => {
  const team = { id: 3, name: '包装组' }
  const hall = { id: 2, name: '装配车间', children: [{ id: 4, name: '装配组' }, team] }
  const tree = [{ id: 1, name: '冲压车间', children: [] }, hall]
  expect(pathTo(tree, 3)).toEqual([hall, team])
  expect(pathTo(tree, 9)).toEqual([])
})
