import type { NewTierBinding } from '../../../../src/core/model/pay/wages'
import type { Account } from '../../../accounts'
import type { ApiRequest } from '../../../api'
import { today } from '../../../clock'
import type { StoredForm } from '../../../database'
import { NO_PAY_AGREED, payTermsOf } from '../../../payTerms'
import { refuse } from '../../../refusal'
import { type Books, ownRow, ownRows } from './shared'

declare module '../../../database' {
  interface Kinds {
    tier_binding: StoredForm<Omit<NewTierBinding, 'factory_id'>, TierBinding>
  }
}

/**
 * The wage tier of a person from one date to another, both included; without an end if `expired_at` is null.
 */
export type TierBinding = {
  user_id: number
  tier_id: number
  effective_date: string
  expired_at: string | null
}

/** Whether the binding applies on the given day. */
export const holdsTier = ({ effective_date: from, expired_at: until }: TierBinding, day: string) =>
  (!from || from <= day) && (!until || until >= day)

/** The ids of the wage tiers on the given day, by user id. People without a tier are missing. */
export function tiersOn(request: Books, day = today()) {
  return new Map(
    ownRows(request, 'tier_binding')
      .filter((binding) => holdsTier(binding, day))
      .map((binding) => [binding.user_id, binding.tier_id]),
  )
}

/** Returns a function that gives a current or former member's pay terms in this factory on a given day. */
export const memberTerms = ({ db, factoryId }: Books, person: Account) =>
  payTermsOf(
    db,
    { user_id: person.id, factory_id: factoryId },
    person.factory_id === factoryId ? person : NO_PAY_AGREED,
  )

/** The accounts of all current members. */
export const membersOf = (request: Books) => ownRows(request, 'account')
/** Returns a member of the factory, or refuses the request. */
export const memberOf = (request: ApiRequest, id: unknown) =>
  ownRow(request, 'account', id, '员工不存在或已离职')

/** The bosses to notify of the user's action, without the user himself. */
export const bossesOf = (request: ApiRequest) =>
  membersOf(request).filter(({ id, factory_role }) => factory_role === 'boss' && id !== request.user.id)

/** Returns a person who was a member when the request was entered, even if he has left since. */
export function memberAtEntry(request: ApiRequest, id: unknown) {
  const person = request.rowAtEntry('account', Number(id))
  return person?.factory_id === request.factoryId ? person : refuse('员工不存在或已离职', 404)
}
