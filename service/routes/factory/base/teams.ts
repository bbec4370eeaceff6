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
  /** Whether team-level rights apply to the members. */
  scope_enabled: 0 | 1
  factory_id?: number
}

/** The ids of the given teams and of all teams below them. */
export function withSubgroups(groups: Row<Group>[], ids: number[]) {
  const found = new Set(ids)
  for (let before = -1; before < found.size;) {
    before = found.size
    for (const { id, parent_id } of groups) if (parent_id && found.has(parent_id)) found.add(id)
  }
  return found
}

/**
 * Whether a member of the team leads it: its named leader, or without one, anyone with the position of team
 * leader.
 */
export const leads = ({ leader_id }: Group, { id, factory_role }: Account) =>
  leader_id ? id === leader_id : factory_role === 'leader'

/** Whether the person is a member or the leader of the team. */
export const belongsTo = ({ id, leader_id }: Row<Group>, person: Account) =>
  person.group_id === id || leader_id === person.id

/** A temporary transfer to another team. The start and end dates are included. */
export type Secondment = {
  user_id: number
  worker_name?: string
  reason: string
  from_group_id: number | null
  to_group_id: number
  start_date: string
  end_date: string
  /** Which team bears the wage costs. */
  cost_bearer: SecondmentBearer
  status: string
  ended_at?: string
  /** Whether the worker has been moved to the other team and not back yet. */
  is_there?: boolean
}

/** The fields that determine a person's team. */
export type TeamMember = Pick<Account, 'id' | 'factory_id' | 'group_id'>

/**
 * Returns a function that gives the id of a person's regular team, also during a secondment; for former
 * members, their last one. Null without a team.
 */
export function homeTeams(books: Books) {
  const secondments = new Map(
    ownRows(books, 'secondment')
      .filter(({ is_there }) => is_there)
      .map((row) => [row.user_id, row]),
  )
  const lastTeams = new Map(ownRows(books, 'exit').map(({ user_id, group_id }) => [user_id, group_id]))
  return ({ id, factory_id, group_id = null }: TeamMember) => {
    if (factory_id !== books.factoryId) return lastTeams.get(id) ?? null
    const secondment = secondments.get(id)
    return secondment?.to_group_id === group_id ? secondment.from_group_id : group_id
  }
}
