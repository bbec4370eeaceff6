/*
 * Checks that nested teams become a flat list with depths, from a bare or wrapped array, and that
 * null gives an empty list.
 */
import { expect, it } from 'vitest'
import { teamsOf } from './announceTexts'

it('lists a workshop before its teams, in every response format', () => {
  const tree = [
    { id: 1, name: '冲压车间', children: [{ id: 2, name: '冲压一组' }] },
    { id: 3, name: '装配' },
  ]
  for (const response of [tree, { list: tree }, { targets: tree }])
    expect(teamsOf(response).map(({ id, depth }) => [id, depth])).toEqual([
      [1, 0],
      [2, 1],
      [3, 0],
    ])
  expect(teamsOf(null)).toEqual([])
})
