/** The factory's switches ("1" is on) and choices, as one flat record. */
export type FactoryConfig = Partial<Record<string, string | number | boolean>>

export interface FactorySettings {
  name?: string
  industry?: string
  scale?: string
  address?: string
  phone?: string
  contact_person?: string
}

/** A row as the client last showed it: the service refuses a change when the row is another by now. */
export type ExpectedSnapshot = Record<string, unknown>

/** With this code a person joins the factory. */
export interface FactoryInviteCode {
  code?: string
  invite_code?: string
  expires_at?: string
  expiresAt?: string
}

export interface JoinedFactory {
  factory_id: number
  factory_name: string
}

export interface Allowance {
  id: number
  name: string
  start_time?: string
  end_time?: string
  amount?: number | string
  enabled?: boolean | 0 | 1
}
