import type { AmountYuan } from './independent'
import type { Flag } from './user'

/** "event" travels together: it shares expenses, and no wages. */
type FamilyGroupType = 'family' | 'event'
export type FamilyPlan = 'family' | 'event_free'

export interface FamilyGroup {
  /** None as long as the user is in no group. */
  id?: number
  name: string
  type: FamilyGroupType
  tier: FamilyPlan | ''
}
/** One of the user's groups. */
export type OwnGroup = Required<FamilyGroup> & {
  created_at?: string
  /** A travel group that counts only expenses with its `journey_id`; without it the service shares every expense. */
  takes_journey_id?: boolean
}

export interface FamilySwitches {
  wage_visible: Flag
  expense_visible: Flag
  detail_visible: Flag
}

export interface FamilyTotals {
  income?: AmountYuan
  expense?: AmountYuan
  balance?: AmountYuan
  /** "pending_multi_factory": several factories have a part in the month, and not all of them have settled it. */
  status?: string
}

/** A member as the service tells of him; it may spell each field in either way. */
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

/** A child or an old person whom the family keeps the books for. */
export interface FamilyManagedProfile {
  id: number
  name: string
  /** "active" until the person has an account in the group. */
  status: string
}
