import { positionName } from '@/core/model/people/positions'
import { BASIC_RIGHTS, type BasicRight } from '@/core/model/people/rights'
import type { StatusTable } from '@/ui/lists/StatusTag.vue'

/** The roles in the order of the table's columns. */
export const ROLES = ['worker', 'manager', 'inspector', 'warehouse', 'finance', 'boss'] as const
type Role = (typeof ROLES)[number]

const COLOURS = { boss: 'warn', manager: 'info', inspector: 'good', finance: 'bad' } as const
/** Names of the roles as coloured tags. */
export const ROLE_TAGS: StatusTable = Object.fromEntries(
  ROLES.map((role) => [role, [positionName(role)!, COLOURS[role as keyof typeof COLOURS]]]),
)
const AVATARS: Record<string, string> = {
  boss: '👑',
  manager: '⭐',
  inspector: '🔍',
  warehouse: '📦',
  finance: '💰',
}
/** An emoji for the role. Workers and unknown roles have the same one. */
export const avatarOf = (role?: string | null) => AVATARS[role ?? ''] ?? '👤'

/** The basic rights in the order of the table's rows. */
export const BASIC_RIGHT_KEYS = Object.keys(BASIC_RIGHTS) as BasicRight[]

/** The rights of each role as returned by the service, which may leave out roles. */
export type Matrix = Partial<Record<string, string[]>>
/** The table's checkboxes: for each role, whether it has each right. */
export type Ticks = Record<Role, Record<BasicRight, boolean>>

/** The checkboxes for the given rights. Roles that the service left out have none. */
export const ticksOf = (matrix: Matrix = {}) =>
  Object.fromEntries(
    ROLES.map((role) => [
      role,
      Object.fromEntries(BASIC_RIGHT_KEYS.map((key) => [key, Boolean(matrix[role]?.includes(key))])),
    ]),
  ) as Ticks

/**
 * Returns the roles to save, each with all its rights. Only ticks changed here are applied to the current
 * rights (`now`), which may have been changed elsewhere. Without `now`, every role is returned, with the
 * rights ticked in the form. `former` holds the ticks at first, and those that were sent without a response.
 */
export const changedRoles = (former: Ticks[], ticked: Ticks, now?: Matrix) =>
  ROLES.flatMap((role) => {
    const isChanged = (key: BasicRight) => former.some((ticks) => ticks[role][key] !== ticked[role][key])
    if (now && !BASIC_RIGHT_KEYS.some(isChanged)) return []
    const holds = (key: BasicRight) =>
      !now || isChanged(key) ? ticked[role][key] : Boolean(now[role]?.includes(key))
    return [{ role, perm_keys: BASIC_RIGHT_KEYS.filter(holds) }]
  })
