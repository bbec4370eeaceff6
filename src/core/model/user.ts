/** A user's role in a factory, such as "boss" or "worker". A factory may know more than this client. */
export type FactoryRoleCode = string

export type UserContext = 'personal' | 'factory'

/** Names whoever invited a new user. */
export type ShareCode = string

/** How a user is paid. */
export type SalaryType = 'piece' | 'daily' | 'hourly' | 'monthly'

/** The service answers flags as booleans or as 0 and 1. */
export type Flag = boolean | 0 | 1

/** The signed-in user as the service answers it; empty when signed out. */
export interface UserInfo {
  id?: number
  /** Where some answers put the id. */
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
  /** What some answers call `share_code`. */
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

/** What a user may do in one factory, as the service sees it now. */
export interface CapabilitySnapshot {
  factory_id?: number | null
  role?: FactoryRoleCode | null
  effective_capabilities?: Array<string | CapabilityGrant>
  capabilities?: Array<string | CapabilityGrant>
  records?: CapabilityGrant[]
  /** In charge of some teams, and not of the whole factory. */
  leads_teams_only?: boolean
  /** The rights that hold for some teams only. */
  team_rights?: string[]
}

/** What every registration takes: a phone number, proven by its code, and a password. */
interface Registration {
  phone: string
  password: string
  sms_code: string
}

/** An account of one's own; an invitation makes its owner a worker of the factory as well. */
export interface NewAccount extends Registration {
  username: string
  salary_type?: SalaryType
  /** Yuan; null for one that was left out. */
  monthly_salary?: number | null
  daily_salary?: number | null
  invite_code?: string
  referral_code?: string
}

/** A factory together with the account of its boss. */
export interface NewFactoryAccount extends Registration {
  name: string
  factory_name?: string
  industry?: string
  scale?: string
  address?: string
  contact_phone?: string
}

/** The answer of every way in: a session, or a ticket to bind an identity that has no account yet. */
export interface SignInReply {
  token?: string
  user?: UserInfo
  need_bind?: boolean
  bind_ticket?: string
}
