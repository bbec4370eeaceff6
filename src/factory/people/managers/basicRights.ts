import type { StatusTable } from '@/ui/lists/StatusTag.vue'

/** Roles as this page names them, in the order of its table. */
export const ROLES = ['worker', 'manager', 'inspector', 'warehouse', 'finance', 'boss'] as const
type Role = (typeof ROLES)[number]

export const ROLE_TAGS: StatusTable = {
  boss: ['老板', 'warn'],
  manager: ['主管', 'info'],
  inspector: ['质检员', 'good'],
  warehouse: ['仓管员'],
  finance: ['财务', 'bad'],
  worker: ['员工'],
}
const AVATARS: Record<string, string> = {
  boss: '👑',
  manager: '⭐',
  inspector: '🔍',
  warehouse: '📦',
  finance: '💰',
}
export const avatarOf = (role?: string | null) => AVATARS[role ?? ''] ?? '👤'

export const RIGHTS = {
  can_submit_record: '报工',
  can_view_records: '查看记录',
  can_edit_records: '修改记录',
  can_delete_records: '删除记录',
  can_view_reports: '查看报表',
  can_manage_staff: '管理员工',
  invite_staff: '邀请员工入厂',
}
type BasicRight = keyof typeof RIGHTS
export const KEYS = Object.keys(RIGHTS) as BasicRight[]

/** The keys of each role, as the service tells them; it may tell none. */
export type Matrix = Partial<Record<string, string[]>>
export type Ticks = Record<Role, Record<BasicRight, boolean>>

export const ticksOf = (matrix: Matrix = {}) =>
  Object.fromEntries(
    ROLES.map((role) => [
      role,
      Object.fromEntries(KEYS.map((key) => [key, Boolean(matrix[role]?.includes(key))])),
    ]),
  ) as Ticks

/**
 * What has to be written: only roles in which a tick was changed, and of these only that tick; the rest stays as it
 * stands by now, perhaps changed by somebody else. Where nothing is known of any role, all are written as ticked.
 */
export const changedRoles = (seen: Ticks, ticked: Ticks, now?: Matrix) =>
  ROLES.flatMap((role) => {
    const isChanged = (key: BasicRight) => seen[role][key] !== ticked[role][key]
    if (now && !KEYS.some(isChanged)) return []
    const holds = (key: BasicRight) =>
      !now || isChanged(key) ? ticked[role][key] : Boolean(now[role]?.includes(key))
    return [{ role, perm_keys: KEYS.filter(holds) }]
  })
