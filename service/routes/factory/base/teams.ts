import type { NewSecondment, OrgNodeFields, SecondmentBearer } from '../../../../src/core/model/people/staff'
import type { Account } from '../../../accounts'
import type { StoredForm, Row } from '../../../database'
import { type Books, ownRows } from './shared'

declare module '../../../database' {
  interface Kinds {
    group: StoredForm<OrgNodeFields, Group>
    secondment: StoredForm<Omit<NewSecondment, 'target_group_id'>, Secondment>
  }
}

export type Group = {
  name: string
  parent_id: number | null
  leader_id: number | null
  default_role_id: number | null
  product_ids: number[]
  icon: string
  icon_color: string
  /** Its people have the rights that hold within a team. */
  scope_enabled: 0 | 1
  factory_id?: number
}

/** The teams below the given ones, these included. */
export function withSubgroups(groups: Row<Group>[], ids: number[]) {
  const found = new Set(ids)
  for (let before = -1; before < found.size;) {
    before = found.size
    for (const { id, parent_id } of groups) if (parent_id && found.has(parent_id)) found.add(id)
  }
  return found
}

/** Who leads a team: whoever was named, or else who is a team leader by his position. */
export const leads = ({ leader_id }: Group, { id, factory_role }: Account) =>
  leader_id ? id === leader_id : factory_role === 'leader'

/** Whoever works in a team, or leads it. */
export const belongsTo = ({ id, leader_id }: Row<Group>, person: Account) =>
  person.group_id === id || leader_id === person.id

/** Somebody works in another team for some days; both days belong to them. */
export type Secondment = {
  user_id: number
  worker_name?: string
  reason: string
  from_group_id: number | null
  to_group_id: number
  start_date: string
  end_date: string
  /** Whose cost the wages are. */
  cost_bearer: SecondmentBearer
  status: string
  ended_at?: string
  /** He has been put into that team, and is to come back. */
  is_there?: boolean
}

export type TeamMember = Pick<Account, 'id' | 'factory_id' | 'group_id'>

/** The team that somebody belongs to, also while he is lent to another; of whoever has left, the one that he left. */
export function homeTeams(books: Books) {
  const away = new Map(
    ownRows(books, 'secondment')
      .filter(({ is_there }) => is_there)
      .map((row) => [row.user_id, row]),
  )
  const left = new Map(ownRows(books, 'exit').map(({ user_id, group_id }) => [user_id, group_id]))
  return ({ id, factory_id, group_id = null }: TeamMember) => {
    if (factory_id !== books.factoryId) return left.get(id) ?? null
    const lent = away.get(id)
    return lent?.to_group_id === group_id ? lent.from_group_id : group_id
  }
}
