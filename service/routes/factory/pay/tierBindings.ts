import { type Account, changeAccount } from '../../../accounts'
import type { Ask } from '../../../api'
import { addDays, today } from '../../../clock'
import { dayAsked } from '../../../fields'
import { needSuperior, managedMember } from '../base/managedPeople'
import { tiersOn } from '../base/members'
import { audit, ownRow, ownRows } from '../base/shared'
import { dayWageOf, applyTierWage } from './agreedWages'
import { payUnpriced } from './reprice'

export const ownTier = (ask: Ask, id: unknown) => ownRow(ask, 'tier', id, '工资档位不存在')

/** Refuses changes to the tier that pays the asker, unless he is the boss. */
export function needOthersTier(ask: Ask, tierId: number) {
  if (tiersOn(ask).get(ask.user.id) === tierId) needSuperior(ask, ask.user.id, '工资等级')
}

/** People whose tier changed after a delayed request was entered. The request must not undo those changes. */
export const peopleWithNewerTier = (ask: Ask) =>
  new Set(
    ask.wasQueued
      ? ownRows(ask, 'tier_binding')
          .filter((binding) => binding.created_at > ask.enteredAt || ask.isOverruled(binding, 'expired_at'))
          .map(({ user_id }) => user_id)
      : [],
  )

/**
 * Assigns a person to a tier from the given day on, in place of any other tier. Also applies the tier's daily
 * wage, and pays output that had no price.
 */
export function bindToTier(ask: Ask, userId: unknown, tierId: unknown, from?: unknown) {
  const member = managedMember(ask, userId)
  const held = ownRows(ask, 'tier_binding', { user_id: member.id }).find(({ expired_at }) => !expired_at)
  const isSame = held?.tier_id === Number(tierId) && held.effective_date <= dayAsked(from)
  if (!isSame) needSuperior(ask, member.id, '工资等级')
  return putIntoTier(ask, member, tierId, from)
}
/** Like `bindToTier`, but without checking the asker's permissions. */
export function putIntoTier(ask: Ask, member: Account, tierId: unknown, from?: unknown) {
  const tier = ownTier(ask, tierId)
  // A person's first tier applies from the day of joining, since his work had no price until then.
  const bindings = ownRows(ask, 'tier_binding', { user_id: member.id })
  const asked = dayAsked(from)
  const effective_date = bindings.length || asked !== today() ? asked : dayAsked(member.joined_at)
  const held = bindings.find(({ expired_at }) => !expired_at)
  if (held?.tier_id === tier.id && held.effective_date <= effective_date)
    return { ...held, tier_name: tier.tier_name }
  endTierBindings(ask, member.id, effective_date)
  const binding = {
    factory_id: ask.factoryId,
    user_id: member.id,
    tier_id: tier.id,
    effective_date,
    expired_at: null,
    created_at: ask.enteredAt,
  }
  const bound = ask.db.insert('tier_binding', binding)
  const former = held && ask.db.get('tier', held.tier_id)
  audit(ask, '工价', `${member.nickname}从 ${effective_date} 起按${tier.tier_name}档计价`)
  applyTierWage(ask, member, tier, former && dayWageOf(ask, former))
  payUnpriced(ask, { user_id: member.id })
  return { ...bound, tier_name: tier.tier_name }
}
/** Ends a person's tier assignments; from the given day on he has none. His current wage stays. */
export function endTierBindings(ask: Ask, userId: number, from = today()) {
  const until = addDays(from, -1)
  // Marks the account as changed, because the staff list shows the tier.
  changeAccount(ask.db, userId, {})
  for (const binding of ownRows(ask, 'tier_binding', { user_id: userId }))
    if (binding.effective_date >= from) ask.db.remove('tier_binding', binding.id)
    else if (!binding.expired_at || binding.expired_at > until)
      ask.db.change('tier_binding', binding.id, { expired_at: until })
}
