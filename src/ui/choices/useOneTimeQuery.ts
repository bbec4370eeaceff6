import { watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'

/**
 * What an address asks to be done, such as to open a form that is filled in. It is done once: the address says nothing of it
 * any more by then, so that neither a reload nor "back" brings a finished entry again.
 */
export function useOneTimeQuery<Key extends string>(
  keys: Key[],
  take: (asked: Record<Key, string>) => unknown,
) {
  const route = useRoute()
  const router = useRouter()
  watch(
    () => keys.map((key) => String(route.query[key] ?? '').trim()),
    async (words) => {
      if (!words.some(Boolean)) return
      const done = Object.fromEntries(keys.map((key) => [key, undefined]))
      const address = { query: { ...route.query, ...done }, hash: route.hash }
      // The router takes its time, and the page may be left before.
      history.replaceState(history.state, '', router.resolve(address).href)
      await router.replace(address)
      take(Object.fromEntries(keys.map((key, place) => [key, words[place]])) as Record<Key, string>)
    },
    { immediate: true },
  )
}
