/*
 * Checks the org chart's counts for the tree and the root view, and the first line of the deletion
 * warning.
 */
import { expect, it } from 'vitest'
import { deletionWarning, rootView, treeOf } from './orgChart'

it('counts people separately from sub-nodes, even if their ids coincide', () => {
  const team = { id: 7, name: '一组', children: [{ id: 8, name: '阿秀', isWorker: true }] }
  // Worker 7 shares its id with team 7, so only `isWorker` tells them apart; the workshop must
  // still count one team and one person.
  const workshop = { id: 1, name: '冲压车间', children: [team, { id: 7, name: '老王', isWorker: true }] }
  const [node] = treeOf([workshop])
  expect([node!.note, node!.children!.map(({ id, note }) => [id, note])]).toEqual(['1 组', [[7, '1 人']]])
  expect(rootView([workshop]).departments).toMatchObject([{ id: 1, child_count: 1, member_count: 1 }])
})

// A missing count drops its phrase, while a count of 0 is still shown.
it.each([
  [{ child_count: 2, member_count: 5 }, '（下级组织约 2 个，直属约 5 人。）'],
  [{ member_count: 0 }, '（直属约 0 人。）'],
])('warns what is deleted with a team: %j', (counts, countText) => {
  expect(deletionWarning({ id: 1, name: '一组', ...counts }).split('\n')[0]).toBe(
    `将删除「一组」及其所有下级组织${countText}。`,
  )
})
