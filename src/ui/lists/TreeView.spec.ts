import { expect, it } from 'vitest'
import { pathTo } from './TreeView.vue'

it('leads from the top to a node, and nowhere to one that was deleted', () => {
  const team = { id: 3, name: '包装组' }
  const hall = { id: 2, name: '装配车间', children: [{ id: 4, name: '装配组' }, team] }
  const tree = [{ id: 1, name: '冲压车间', children: [] }, hall]
  expect(pathTo(tree, 3)).toEqual([hall, team])
  expect(pathTo(tree, 9)).toEqual([])
})
