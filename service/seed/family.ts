/*
 * Creates a family group from three existing accounts, then gives the wife a book with the same
 * three expenses in each of four months. The group comes first, because joining and the managed
 * child both refer to it.
 */
import type { Account } from '../accounts'
import { lastMonths } from '../clock'
import type { Database } from '../database'
import { joinFamily } from '../routes/family'
import { openOwnBook } from './ownBook'

/** The worker's family group. His wife shares her details, her brother only his totals. */
export function seedFamily(db: Database, [worker, wife, brother]: [Account, Account, Account]) {
  const group = db.insert('family_group', { name: '咱家', type: 'family', tier: 'family' })
  joinFamily(db, group, worker, 'owner')
  const { id } = joinFamily(db, group, wife, 'member')
  db.change('family_member', id, { detail_visible: 1 })
  joinFamily(db, group, brother, 'member')
  const book = openOwnBook(db, wife.id)
  for (const month of lastMonths(4)) {
    book('expense', `${month}-01`, '餐饮', 68, '一家人吃火锅')
    book('expense', `${month}-12`, '教育', 260, '小宝的绘画班')
    book('expense', `${month}-23`, '购物', 129, '小宝的鞋')
  }
  // The child has no account, so `member_id` stays null.
  db.insert('family_managed', { group_id: group.id, name: '小宝', status: 'active', member_id: null })
}
