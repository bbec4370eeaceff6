import { expect, it } from 'vitest'
import { formatRelativeTime, teamsOf } from './announceTexts'

it.each([
  ['', ''],
  ['2027-01-05 12:00:30', '刚刚'],
  ['2027-01-05 13:00:00', '刚刚'],
  ['2027-01-05 11:30:59', '30分钟前'],
  ['2027-01-04 12:30:00', '23小时前'],
  ['2027-01-04 06:05:00', '昨天 06:05'],
  ['2027-01-02 08:05:00', '1/2 08:05'],
  ['2026-12-02 08:05:00', '2026/12/2'],
])('tells "%s" as "%s"', (moment, text) => {
  expect(formatRelativeTime(moment, new Date('2027-01-05T12:01:00'))).toBe(text)
})

it('lists a workshop before its teams, however the tree is wrapped', () => {
  const tree = [
    { id: 1, name: '冲压车间', children: [{ id: 2, name: '冲压一组' }] },
    { id: 3, name: '装配' },
  ]
  for (const answer of [tree, { list: tree }, { targets: tree }])
    expect(teamsOf(answer).map(({ id, depth }) => [id, depth])).toEqual([
      [1, 0],
      [2, 1],
      [3, 0],
    ])
  expect(teamsOf(null)).toEqual([])
})
