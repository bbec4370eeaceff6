import { type MaybeRefOrGetter, toValue } from 'vue'
import { useAddressValue } from './useAddressValue'

/**
 * The open tab of a page. It is kept in the address, so that links and "back" from another page open it
 * again. The first tab is left out there.
 *
 *     const tab = useAddressTab(['products', 'pricing', 'report'])
 *
 * `queryValueOf` returns a tab's value in the address, if that isn't its name. `otherParameters` are set with
 * each change. If the open tab no longer exists, the first one opens.
 */
export function useAddressTab<Tab extends string>(
  tabs: MaybeRefOrGetter<readonly Tab[]>,
  key = 'tab',
  queryValueOf: (tab: Tab, place: number) => string = (tab) => tab,
  otherParameters?: () => Record<string, string | undefined>,
) {
  const all = () => toValue(tabs)
  return useAddressValue<Tab>(
    key,
    (parameter) => all().find((tab, place) => queryValueOf(tab, place) === parameter) ?? all()[0]!,
    (tab) => (tab === all()[0] ? undefined : queryValueOf(tab, all().indexOf(tab))),
    otherParameters,
  )
}
