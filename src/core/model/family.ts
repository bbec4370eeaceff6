import type { AmountYuan } from './independent'
import type { Flag } from './user'

/** An "event" is a group that travels together: it shares expenses, but not wages. */
type FamilyGroupType = 'family' | 'event'
/** The type of a new group: "event_free" is a travel group. */
export type FamilyPlan = 'family' | 'event_free'

/** A family or travel group with a common ledger. */
export interface FamilyGroup {
  /** Missing while the user is in no group. */
  id?: number
  name: string
  type: FamilyGroupType
  tier: FamilyPlan | ''
}
/** One of the user's groups. */
export type OwnGroup = Required<FamilyGroup> & {
  created_at?: string
  /**
   * Whether this is a travel group that counts only expenses with its `journey_id`. If false or missing,
   * every expense is shared.
   */
  takes_journey_id?: boolean
}

/** Which of a member's figures the rest of the group can see. */
export interface FamilySwitches {
  wage_visible: Flag
  expense_visible: Flag
  detail_visible: Flag
}

export interface FamilyTotals {
  income?: AmountYuan
  expense?: AmountYuan
  balance?: AmountYuan
  /**
   * "pending_multi_factory": several factories pay wages for the month, and not all of them have settled it.
   */
  status?: string
}

/** A group member. Services write the field names in snake_case or camelCase. */
export interface FamilyMemberRow extends Partial<FamilySwitches>, FamilyTotals {
  id?: number
  user_id?: number
  userId?: number
  name?: string
  nickname?: string
  role?: string
  wageVisible?: Flag
  expenseVisible?: Flag
  detailVisible?: Flag
  months?: Array<FamilyTotals & { month: number }>
}

export interface FamilyOverview {
  group?: Required<FamilyGroup>
  members?: FamilyMemberRow[]
}

/** What a member earned and spent on one day. */
export interface FamilyDaily {
  wageRows?: Array<{ id: number; note?: string | null; quantity?: number; amount: AmountYuan }>
  bookRows?: Array<{ id: number; type: string; note?: string | null; amount: AmountYuan }>
}

/** A person without an account, such as a child, whose ledger the family keeps. */
export interface FamilyManagedProfile {
  id: number
  name: string
  /** "active" until the person has an account of their own in the group. */
  status: string
}
