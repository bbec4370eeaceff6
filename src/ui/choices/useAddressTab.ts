import { computed, type MaybeRefOrGetter, ref, toValue, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'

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
  const route = useRoute()
  const router = useRouter()
  const path = route.path
  const all = () => toValue(tabs)
  const told = () => all().find((tab, place) => wordOf(tab, place) === route.query[key]) ?? all()[0]!
  const open = ref(told())
  // A page on its way out has another address already.
  watch(told, (tab) => route.path === path && (open.value = tab))

  return computed<Tab>({
    get: () => open.value as Tab,
    set(tab) {
      open.value = tab
      void router.replace({
        query: {
          ...route.query,
          ...beside?.(),
          [key]: tab === all()[0] ? undefined : wordOf(tab, all().indexOf(tab)),
        },
        hash: route.hash,
      })
    },
  })
}
