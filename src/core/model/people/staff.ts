import type { AmountYuan } from '../independent'
import type { AgreedPay } from '../pay/agreedWage'
import type { FactoryRoleCode, Flag, SalaryType } from '../user'

/** A person on the factory's staff list; `id` and `user_id` are both the person's user id. */
export interface StaffMember {
  id: number
  user_id?: number
  name: string
  phone?: string | null
  permanent_id?: string
  id_level?: number | null
  id_type?: string
  rating_avg?: number | string | null
  factory_role?: FactoryRoleCode | null
  /** The role in rows without `factory_role`. */
  role?: FactoryRoleCode | null
  factory_id?: number | null
  group_id?: number | null
  group_name?: string | null
  /** "active" for people employed now. */
  status?: string | null
  employment_status?: string | null
  salary_type?: SalaryType | null
  monthly_salary?: AmountYuan | null
  daily_salary?: AmountYuan | null
  hourly_rate?: AmountYuan | null
  base_salary?: AmountYuan | null
  tier_id?: number | null
  tier_name?: string | null
  trade_id?: number | null
  skill_level?: string | null
  joined_at?: string | null
  /** The teams that the person manages; empty means the whole factory. */
  scope_group_ids?: number[]
  is_custom_role?: Flag
  custom_role_id?: number | null
  role_name?: string | null
  /** May record output for past days. */
  can_retro_record?: 0 | 1
  /**
   * Whether the boss may set a new initial password: the factory created the account, and no phone number is
   * linked to it.
   */
  can_reset_password?: boolean
}

export interface StaffQuery {
  page?: number
  pageSize?: number
  keyword?: string
  /** "all", "active" or "resigned". */
  status?: string
  employment_status?: string
  group_id?: number | string
  /** "true": only those without a team. */
  ungrouped?: string
}

/** A department, workshop or team. */
export interface OrgNode {
  id: number
  name: string
  parent_id?: number | null
  level?: number
  icon?: string
  icon_color?: string
  default_role?: { id?: number; name: string } | null
  default_role_id?: number | null
  leader_id?: number | null
  leader_name?: string | null
  member_count?: number
  workerCount?: number
  child_count?: number
  product_count?: number
  scope_enabled?: Flag
  /** Sub-nodes, and people where `isWorker` is set. */
  children?: OrgNode[]
  isWorker?: boolean
}

export interface GroupMember {
  id: number
  name: string
  phone?: string | null
  salary_type?: SalaryType | null
  /** The monthly salary. */
  base_salary?: AmountYuan | null
  is_leader: 0 | 1
}

/** A team and its members. */
export interface GroupMembers {
  group: Pick<OrgNode, 'id' | 'name' | 'leader_id'> | null
  members: GroupMember[]
  source?: string
}

export interface FactoryRole {
  id: number
  name: string
  description?: string | null
  permissions: string[]
  /** Rights in the assistant feature. */
  tarvik_permissions: string[]
  is_system: number
}

/** The default rights of a position. */
export interface RolePack {
  pack: string
  title?: string
  name?: string
  desc?: string
  capabilities: string[]
  factory_roles?: FactoryRoleCode[]
}

/** A right granted to a person, if necessary only for one team or warehouse. */
export interface ScopedGrant {
  key: string
  scopeType?: string | null
  scopeId?: number | string | null
}

/** A person's rights: the defaults of the position, with what was added and removed. */
export interface EffectivePack {
  pack: string
  pack_capabilities: string[]
  added: ScopedGrant[]
  removed: string[]
  effective: string[]
}

/** Whether a person left ("exit") or was dismissed ("fire"). */
export type ExitType = 'exit' | 'fire'

/** A person who has left the factory or was dismissed. */
export interface ExitRecord {
  id: number
  user_id?: number
  worker_id?: number
  worker_name?: string | null
  user_name?: string | null
  type: ExitType
  date?: string | null
  exit_date?: string | null
  reason?: string | null
  remark?: string | null
  /** "reemployed" after the person was hired again. */
  status?: string
}

/** The team that pays the wages during a secondment: the person's own, the other one, or both. */
export type SecondmentBearer = 'original' | 'target' | 'shared'

/** A worker who works in another group for a time. */
export interface SecondmentRecord {
  id: number
  user_id: number
  worker_name?: string | null
  user_name?: string | null
  worker?: { name: string }
  from_group_id?: number | null
  from_group_name?: string | null
  to_group_id?: number
  to_group_name?: string | null
  target_group_name?: string | null
  target_group?: { name: string }
  start_date: string
  end_date?: string | null
  /** Which group pays the wages. */
  cost_bearer?: SecondmentBearer | null
  wage_bearer?: SecondmentBearer | null
  reason?: string | null
  status?: string
  created_at?: string
}

/** A new person, who may get an initial password. */
export type NewStaff = Pick<StaffMember, 'name' | 'phone' | 'factory_role' | 'role'> & { password?: string }
/** Changes to a person, including pay. */
export type StaffFields = Partial<NewStaff> &
  AgreedPay & { groupId?: number | null; status?: string; expected_snapshot?: object }
/**
 * All changes that the form for a person contains. The wage tier and the managed teams are saved by requests
 * of their own.
 */
export type StaffChanges = Omit<StaffFields, 'password' | 'factory_role' | 'expected_snapshot'> & {
  tier_id?: number | null
  scope_group_ids?: number[]
}

export type OrgNodeFields = Pick<OrgNode, 'name' | 'icon' | 'icon_color' | 'parent_id'>
export type OrgNodeSettings = Partial<{
  name: string
  default_role_id: number | null
  leader_id: number | null
}>
export type RoleFields = Pick<FactoryRole, 'name'> & {
  description?: string
  permissions?: string[]
  tarvik_permissions?: string[]
}

export interface NewSecondment {
  user_id: number | null
  target_group_id?: number
  start_date: string
  end_date: string
  cost_bearer: SecondmentBearer
  reason: string
}
export interface NewExit {
  user_id: number | null
  type: ExitType
  date: string
  reason: string
}

/** A code with which people join the factory. */
export interface FactoryInviteCode {
  code?: string
  invite_code?: string
  expires_at?: string
  expiresAt?: string
}

export interface JoinedFactory {
  factory_id: number
  factory_name: string
  /** The user's role there; if missing, "worker". */
  role?: FactoryRoleCode
}
