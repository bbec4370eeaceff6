import type { NewTierBinding } from '../../../../src/core/model/pay/wages'
import type { Account } from '../../../accounts'
import type { Ask } from '../../../api'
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
export function tiersOn(ask: Books, day = today()) {
  return new Map(
    ownRows(ask, 'tier_binding')
      .filter((binding) => holdsTier(binding, day))
      .map((binding) => [binding.user_id, binding.tier_id]),
  )
}

/** Returns a function that gives a person's pay terms in this factory on a given day. */
export const memberTerms = ({ db, factoryId }: Books, person: Account) =>
  payTermsOf(
    db,
    { user_id: person.id, factory_id: factoryId },
    person.factory_id === factoryId ? person : NO_PAY_AGREED,
  )

/** The accounts of all current members. */
export const membersOf = (ask: Books) => ownRows(ask, 'account')
/** Returns a member of the factory, or refuses the request. */
export const memberOf = (ask: Ask, id: unknown) => ownRow(ask, 'account', id, '员工不存在或已离职')

/** The bosses to notify of the asker's action: all but the asker. */
export const bossesOf = (ask: Ask) =>
  membersOf(ask).filter(({ id, factory_role }) => factory_role === 'boss' && id !== ask.user.id)

/** Returns a person who was a member when the request was entered, even if he has left since. */
export function memberAtEntry(ask: Ask, id: unknown) {
  const person = ask.rowAtEntry('account', Number(id))
  return person?.factory_id === ask.factoryId ? person : refuse('员工不存在或已离职', 404)
}
