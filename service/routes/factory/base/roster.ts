/*
 * Turns stored member accounts into staff-list records cut down to what the current user may see.
 * The view loads the factory's ratings, groups, roles and tiers once into maps, and the function
 * it returns only looks them up for each member. A view therefore belongs to one request and
 * doesn't notice rows that change after it was built. Access to wages is decided separately from
 * access to phone numbers and ratings, so a user may see one without the other.
 */
import type { NewRating } from '../../../../src/core/model/independent'
import type { StaffMember } from '../../../../src/core/model/people/staff'
import type { Account } from '../../../accounts'
import type { ApiRequest } from '../../../api'
import type { StoredForm, AllFields } from '../../../database'
import { sum } from '../../../fields'
import { rights } from '../../../permissions'
import { managedTeams, peopleWithVisibleWages, teamsWithin, visiblePeople } from './managedPeople'
import { tiersOn } from './members'
import { byId, groupBy, isBoss, ownRows } from './shared'

declare module '../../../database' {
  interface Kinds {
    rating: StoredForm<NewRating, Rating>
  }
}

type Rating = {
  factory_id: number
  worker_id: number
  work_month: string
  rating: number
  comment: string
  rated_by: number
}

/** Level of short ids, which belong to early members: 1 to 4 for six to nine digits, null for others. */
export function idLevel(id: number) {
  const digits = String(id).length
  return digits >= 6 && digits <= 9 ? digits - 5 : null
}

/** Rights with which people of other teams are chosen from the staff list. */
const CHOOSES_FROM_ALL = rights('workshop.manage report.assign report.handover report.escalate')

/** The teams whose members the staff list shows to the user; undefined for everyone. */
export const teamsOnRoster = (request: ApiRequest) =>
  (request.may(...CHOOSES_FROM_ALL) ? undefined : teamsWithin(request, 'member.read')) ??
  managedTeams(request)

/**
 * Returns a function that formats members for the user. Wages, ratings and phone numbers that he may not see
 * are left out.
 */
export function rosterView(request: ApiRequest) {
  // Holds the ratings of all workers, whether or not the user may see them. The access check
  // follows for each member, where `rated` is set.
  const ratings = groupBy(ownRows(request, 'rating'), (row) => row.worker_id)
  const groups = byId(ownRows(request, 'group'))
  const roles = byId(ownRows(request, 'role'))
  const tiers = byId(ownRows(request, 'tier'))
  const tierOf = tiersOn(request)
  const wages = peopleWithVisibleWages(request)
  const visible = visiblePeople(request, 'member.read')

  return (member: Account): AllFields<Omit<StaffMember, 'id_type' | 'base_salary'>> => {
    const { id, nickname, factory_role, custom_role_id = null, group_id = null } = member
    const self = id === request.user.id
    // Both conditions are needed: the right itself, and the member being among the people to whom
    // it extends for this user.
    const seesNumbers = request.may('member.read') && visible.has(id)
    const group = groups.get(group_id ?? 0)
    // A role given to the member personally wins over the default role of the group. With no
    // personal role and a group default of 7, `role_name` is that of role 7 while `is_custom_role`
    // stays 0.
    const role = roles.get(custom_role_id ?? group?.default_role_id ?? 0)
    const tierId = tierOf.get(id)
    // An empty list gives a null average, so hidden ratings look the same as none. Ratings of 4, 4
    // and 5 average 4.33 and are shown as 4.3.
    const rated = self || seesNumbers ? (ratings.get(id) ?? []) : []
    // Being the member himself doesn't count here, unlike for ratings and phone. Without access
    // every wage field is undefined; a null `tier_id` instead means that wages are visible but no
    // tier is set.
    const pay = wages.has(id) ? member : undefined
    return {
      id,
      user_id: id,
      permanent_id: String(id),
      id_level: idLevel(id),
      rating_avg: rated.length
        ? Math.round((sum(rated, ({ rating }) => rating) / rated.length) * 10) / 10
        : null,
      name: nickname,
      phone: self || isBoss(request) || (seesNumbers && factory_role !== 'boss') ? member.phone : null,
      factory_id: member.factory_id,
      factory_role,
      role: factory_role,
      group_id,
      group_name: group?.name ?? null,
      status: 'active',
      employment_status: 'active',
      trade_id: member.trade_id ?? null,
      skill_level: member.skill_level ?? null,
      joined_at: member.joined_at ?? null,
      scope_group_ids: isBoss(request) ? (member.scope_group_ids ?? []) : undefined,
      is_custom_role: custom_role_id ? 1 : 0,
      custom_role_id,
      role_name: role?.name ?? null,
      can_retro_record: member.can_retro_record ? 1 : 0,
      can_reset_password: isBoss(request) && member.opened_by === request.factoryId && !member.phone,
      salary_type: pay?.salary_type,
      monthly_salary: pay?.monthly_salary,
      daily_salary: pay?.daily_salary,
      hourly_rate: pay?.hourly_rate,
      tier_id: pay && (tierId ?? null),
      tier_name: pay && (tiers.get(tierId ?? 0)?.tier_name ?? null),
    }
  }
}
