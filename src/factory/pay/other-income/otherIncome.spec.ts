/*
 * Checks how people are grouped into teams, searched and told apart, and how typed amounts become
 * yuan. The first three tests share `people` and `teams`, so changing one person can alter several
 * expected results.
 */
import { expect, it } from 'vitest'
import type { StaffMember } from '@/core/model/people/staff'
import { typedYuan, filterTeams, teamsOf, personDetail } from './otherIncome'

/**
 * Person 1 has no `group_id` and person 5 has 0; both count as without a team.
 */
const people: StaffMember[] = [
  { id: 1, name: '王芳', phone: '13900001234' },
  { id: 2, name: 'Li Lei', phone: '13800005678', group_id: 7 },
  { id: 3, name: '赵六', phone: '12', group_id: 9 },
  { id: 4, name: '王芳', phone: '13900009999', group_id: 7 },
  { id: 5, name: '无名', group_id: 0 },
]
/**
 * Team 9 is left out of the names, so its label falls back to its id.
 */
const teams = teamsOf(people, new Map([[7, '包装组']]))
const names = (shown: typeof teams | ReturnType<typeof filterTeams>) =>
  shown.map(({ name, members }) => `${name}：${members.map(({ id }) => id).join()}`)

it('groups people by team, those without a team last', () => {
  expect(names(teams)).toEqual(['包装组：2,4', '组 9：3', '未分组：1,5'])
})

it.each([
  ['王芳', ['包装组：4', '未分组：1']],
  ['li l', ['包装组：2']],
  ['5678', ['包装组：2']],
  ['谁', []],
])('finds %s', (word, found) => expect(names(filterTeams(teams, word))).toEqual(found))

it('distinguishes people with the same name', () => {
  // The phone "12" has fewer than four digits, so person 3 shows only the team.
  const texts = teams.flatMap((team) => team.members.map((person) => personDetail(person, team)))
  expect(texts).toEqual(['包装组 · 尾号 5678', '包装组 · 尾号 9999', '组 9', '尾号 1234', 'ID 5'])
})

it.each([
  ['200.456', 200.46],
  ['0', 0],
  ['-5', 0],
  ['两百', 0],
])('an amount typed as %s is %d yuan', (text, yuan) => expect(typedYuan(text)).toBe(yuan))
