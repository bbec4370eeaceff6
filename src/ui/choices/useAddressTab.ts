import { type MaybeRefOrGetter, toValue } from 'vue'
import { useAddressValue } from './useAddressValue'

/**
 * Which tab of a page is open. It stands in the address, so that a link or "back" leads to that tab; the first one needs
 * no word there.
 *
 *     const tab = useAddressTab(['products', 'pricing', 'report'])
 *
 * Where the address has other words for them, `wordOf` tells these; what else is to stand there with a tab, `beside`. When
 * the open tab is none of them any more, the first one opens.
 */
export function useAddressTab<Tab extends string>(
  tabs: MaybeRefOrGetter<readonly Tab[]>,
  key = 'tab',
  wordOf: (tab: Tab, place: number) => string = (tab) => tab,
  beside?: () => Record<string, string | undefined>,
) {
  const all = () => toValue(tabs)
  return useAddressValue<Tab>(
    key,
    (word) => all().find((tab, place) => wordOf(tab, place) === word) ?? all()[0]!,
    (tab) => (tab === all()[0] ? undefined : wordOf(tab, all().indexOf(tab))),
    beside,
  )
}
