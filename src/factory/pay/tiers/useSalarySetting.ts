import { useAllPrices } from './useAllPrices'
import { useFixedWages } from './useFixedWages'
import { useTierPeople } from './useTierPeople'
import { useTierPrices } from './useTierPrices'
import { useTiers } from './useTiers'

/** The state of the settings for wages: tiers, their prices and people, and time wages. */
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
