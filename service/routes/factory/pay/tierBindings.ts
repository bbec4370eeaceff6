import { type Account, changeAccount } from '../../../accounts'
import type { ApiRequest } from '../../../api'
import { addDays, today } from '../../../clock'
import { requestedDay } from '../../../fields'
import { needSuperior, managedMember } from '../base/managedPeople'
import { tiersOn } from '../base/members'
import { audit, ownRow, ownRows } from '../base/shared'
import { payUnpriced } from './reprice'

/** Returns a tier of the factory, or refuses with 404. */
export const ownTier = (request: ApiRequest, id: unknown) => ownRow(request, 'tier', id, '工资档位不存在')

/** Refuses changes to the tier that pays the user, unless he is the boss. */
export function needOthersTier(request: ApiRequest, tierId: number) {
  if (tiersOn(request).get(request.user.id) === tierId) needSuperior(request, request.user.id, '工资等级')
}

/** People whose tier changed after a delayed request was entered. The request must not undo those changes. */
export const peopleWithNewerTier = (request: ApiRequest) =>
  new Set(
    request.wasQueued
      ? ownRows(request, 'tier_binding')
          .filter(
            (binding) => binding.created_at > request.enteredAt || request.isOverruled(binding, 'expired_at'),
          )
          .map(({ user_id }) => user_id)
      : [],
  )

/**
 * Assigns a person to a tier from the given day on, in place of any other tier; by default from today, or
 * from the day of joining if it's his first tier. Also pays output that had no price.
 */
export function bindToTier(request: ApiRequest, userId: unknown, tierId: unknown, from?: unknown) {
  const member = managedMember(request, userId)
  const held = ownRows(request, 'tier_binding', { user_id: member.id }).find(({ expired_at }) => !expired_at)
  const isSame = held?.tier_id === Number(tierId) && held.effective_date <= requestedDay(from)
  if (!isSame) needSuperior(request, member.id, '工资等级')
  return putIntoTier(request, member, tierId, from)
}
/** Like `bindToTier`, but without checking the user's permissions. */
export function putIntoTier(request: ApiRequest, member: Account, tierId: unknown, from?: unknown) {
  const tier = ownTier(request, tierId)
  // A person's first tier applies from the day of joining, since his work had no price until then.
  const bindings = ownRows(request, 'tier_binding', { user_id: member.id })
  const firstDay = requestedDay(from)
  const effective_date = bindings.length || firstDay !== today() ? firstDay : requestedDay(member.joined_at)
  const held = bindings.find(({ expired_at }) => !expired_at)
  if (held?.tier_id === tier.id && held.effective_date <= effective_date)
    return { ...held, tier_name: tier.tier_name }
  endTierBindings(request, member.id, effective_date)
  const binding = {
    factory_id: request.factoryId,
    user_id: member.id,
    tier_id: tier.id,
    effective_date,
    expired_at: null,
    created_at: request.enteredAt,
  }
  const bound = request.db.insert('tier_binding', binding)
  audit(request, '工价', `${member.nickname}从 ${effective_date} 起按${tier.tier_name}档计价`)
  payUnpriced(request, { user_id: member.id })
  return { ...bound, tier_name: tier.tier_name }
}
/** Ends a person's tier assignments; from the given day on he has none. */
export function endTierBindings(request: ApiRequest, userId: number, from = today()) {
  const until = addDays(from, -1)
  // Marks the account as changed, because the staff list shows the tier.
  changeAccount(request.db, userId, {})
  for (const binding of ownRows(request, 'tier_binding', { user_id: userId }))
    if (binding.effective_date >= from) request.db.remove('tier_binding', binding.id)
    else if (!binding.expired_at || binding.expired_at > until)
      request.db.change('tier_binding', binding.id, { expired_at: until })
}
