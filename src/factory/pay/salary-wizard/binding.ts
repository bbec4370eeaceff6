import type { TierPeople } from '@/core/model/pay/wages'

/**
 * The people of every tier after the changes made here, also of unchanged tiers. A tier that loses its last
 * person has an empty list. The order is fixed, so that equal choices give equal requests.
 */
export function peopleByTier(
  bound: ReadonlyMap<number, number>,
  chosen: ReadonlyMap<number, number | null>,
): TierPeople[] {
  const groups = new Map([...bound.values()].map((tierId) => [tierId, [] as number[]]))
  for (const [userId, tierId] of new Map<number, number | null>([...bound, ...chosen]))
    if (tierId) groups.set(tierId, [...(groups.get(tierId) ?? []), userId])
  return [...groups]
    .map(([tier_id, people]) => ({ tier_id, user_ids: people.sort((a, b) => a - b) }))
    .sort((a, b) => a.tier_id - b.tier_id)
}
