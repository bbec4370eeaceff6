/** A user's role in a factory, such as "boss" or "worker". Some factories have further roles. */
export type FactoryRoleCode = string

export type UserContext = 'personal' | 'factory'

/** A user's own code, with which he invites others. */
export type ShareCode = string

export type SalaryType = 'piece' | 'daily' | 'hourly' | 'monthly'

/** The service sends flags as booleans or as 0 and 1. */
export type Flag = boolean | 0 | 1

/** The signed-in user; empty when signed out. */
export interface UserInfo {
  id?: number
  /** The name of `id` in some responses. */
  user_id?: number
  permanent_id?: string
  phone?: string | null
  display_name?: string | null
  name?: string | null
  nickname?: string | null
  username?: string | null
  avatar?: string | null
  factory_id?: number | null
  factory_name?: string | null
  factory_role?: FactoryRoleCode | null
  admin_role?: string | null
  /** "independent" for a worker outside every factory. */
  role?: string | null
  salary_type?: SalaryType | null
  need_change_password?: Flag
  phone_bound?: Flag
  requires_phone_bind?: Flag
  has_usable_password?: Flag
  id_changed_count?: number
  wechat_bound?: Flag
  share_code?: ShareCode | null
  /** The name of `share_code` in some responses. */
  shareCode?: ShareCode | null
}

export interface FactoryInfo {
  id?: number | null
  name?: string
  role?: FactoryRoleCode | null
}

export interface CapabilityGrant {
  key: string
  scope_type?: string | null
  scope_id?: number | string | null
}

/** A user's current permissions in one factory. */
export interface CapabilitySnapshot {
  factory_id?: number | null
  role?: FactoryRoleCode | null
  effective_capabilities?: Array<string | CapabilityGrant>
  capabilities?: Array<string | CapabilityGrant>
  records?: CapabilityGrant[]
  /** The user manages some teams, not the whole factory. */
  leads_teams_only?: boolean
  /** Rights that apply to some teams only. */
  team_rights?: string[]
}

/** The fields of every registration: a phone number, verified by an SMS code, and a password. */
interface Registration {
  phone: string
  password: string
  sms_code: string
}

/** A new personal account. With an `invite_code`, the user also joins a factory as a worker. */
export interface NewAccount extends Registration {
  username: string
  salary_type?: SalaryType
  /** In yuan; null if left empty. */
  monthly_salary?: number | null
  daily_salary?: number | null
  invite_code?: string
  /** Share code of the user who recommended the application. */
  referral_code?: string
}

/** A new factory with the account of its boss. */
export interface NewFactoryAccount extends Registration {
  /** The boss's name. */
  name: string
  factory_name?: string
  industry?: string
  scale?: string
  address?: string
  contact_phone?: string
}

/** The response to every sign-in: a session, or a ticket for linking an identity that has no account yet. */
export interface SignInReply {
  token?: string
  user?: UserInfo
  need_bind?: boolean
  bind_ticket?: string
}
