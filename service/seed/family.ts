import type { Account } from '../accounts'
import type { Database } from '../database'
import { joinFamily } from '../routes/family'

/** The worker's household: his wife opens her days to the family, her brother no more than his totals. */
export function seedFamily(db: Database, [worker, wife, brother]: [Account, Account, Account]) {
  const group = db.insert('family_group', { name: '咱家', type: 'family', tier: 'family' })
  joinFamily(db, group, worker, 'owner')
  const { id } = joinFamily(db, group, wife, 'member')
  db.change('family_member', id, { detail_visible: 1 })
  joinFamily(db, group, brother, 'member')
  db.insert('family_managed', { group_id: group.id, name: '小宝', status: 'active', member_id: null })
}
