/*
 * Checks the pure functions behind the announcement lists on small hand-made rows, without a
 * database or a store. The links decide which teams a notice is for, and the staff rows supply
 * names, teams and employment. The tests share these constants, so a changed row shifts the
 * expected numbers of several of them.
 */
import { expect, it } from 'vitest'
import type { Announcement } from '../../model/office/announcements'
import { computeReadStats, fillCreatorNames, filterAnnouncements, listReadUsers } from './announcements'

const notice = (id: number, fields: Partial<Announcement> = {}): Announcement => ({
  id,
  title: `公告${id}`,
  content: '',
  sender_id: 1,
  target_all: 0,
  created_at: '2027-01-05 08:00:00',
  ...fields,
})
const toAll = notice(1, { target_all: 1 })
const toBoth = notice(2)
const toOther = notice(10)
/**
 * The same announcement id comes once as text and once as a number, and both links must be found.
 */
const links = [
  { announcement_id: '2', group_id: 7 },
  { announcement_id: 2, group_id: 9 },
  { announcement_id: 10, group_id: 9 },
]
/**
 * The second person is known by user_id 2 and not by his id 20. A resigned person isn't counted,
 * but one whose status is null is.
 */
const staff = [
  { id: 1, name: '王老板' },
  { user_id: 2, id: 20, name: '张三', group_id: 7, status: 'Active' },
  { id: 3, name: '李四', group_id: 7, status: 'resigned' },
  { id: 4, name: '陈一', group_id: 9, status: null },
]

// All three have the same creation time, so the id decides. Compared as text, 2 would come before
// 10.
it.each([
  ['worker', 7, [2, 1]],
  ['worker', null, [1]],
  ['finance', null, [10, 2, 1]],
])('shows a %s of team %s his announcements, newest first', (role, team, ids) => {
  const { list, total } = filterAnnouncements([toAll, toOther, toBoth], links, { role, team })
  expect(list.map(({ id }) => id)).toEqual(ids)
  expect(total).toBe(ids.length)
})

it('counts addressed employees, and each reader once', () => {
  const reads = [1, 2, 2].map((user_id) => ({ announcement_id: 1, user_id }))
  // Three of the four are employed, and the two reads by user 2 count once, which leaves 3 - 2 = 1
  // unread.
  expect(computeReadStats(toAll, reads, links, staff)).toEqual({ total: 3, read: 2, unread: 1 })
  expect(computeReadStats(toBoth, [], links, staff)).toEqual({ total: 2, read: 0, unread: 2 })
  // A notice without teams is for nobody, which gives zeros; null is kept for a device without a
  // staff list.
  expect(computeReadStats(notice(5), reads, links, staff)).toEqual({ total: 0, read: 0, unread: 0 })
  expect(computeReadStats(toAll, reads, links, [])).toBeNull()
})

it('names authors and readers, including former staff', () => {
  const named = fillCreatorNames(
    [toAll, notice(3, { creator_name: '旧名' }), notice(4, { sender_id: 99, creator_name: '人事' })],
    staff,
  )
  expect(named.map(({ creator_name }) => creator_name)).toEqual(['王老板', '王老板', '人事'])
  const reads = [
    { announcement_id: 1, user_id: 2, read_at: '2027-01-05 10:00' },
    { announcement_id: 1, user_id: 88, user_name: '赵六', read_at: '2027-01-05 09:00' },
    { announcement_id: 2, user_id: 4, read_at: '2027-01-05 08:00' },
  ]
  // Reader 88 isn't on the staff list, so the name stored with his reading is used.
  expect(listReadUsers(1, reads, staff).map(({ name }) => name)).toEqual(['赵六', '张三'])
})
