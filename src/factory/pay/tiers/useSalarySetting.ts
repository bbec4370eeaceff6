import { useAllPrices } from './useAllPrices'
import { useFixedWages } from './useFixedWages'
import { useTierPeople } from './useTierPeople'
import { useTierPrices } from './useTierPrices'
import { useTiers } from './useTiers'

/** What piece work is paid by, and who is paid by time instead. */
export function useSalarySetting() {
  const tiers = useTiers()
  const prices = useTierPrices(tiers)
  return {
    tiers,
    prices,
    allPrices: useAllPrices(tiers, prices),
    people: useTierPeople(tiers),
    fixed: useFixedWages(),
  }
}
