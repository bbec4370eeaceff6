import { watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'

/**
 * Calls `take` with query parameters that ask for an action, such as opening a filled-in form; missing ones
 * are empty. They are removed from the address first, so that neither a reload nor "back" repeats the action.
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
      // The router needs a moment, and the user may leave the page before that.
      history.replaceState(history.state, '', router.resolve(address).href)
      await router.replace(address)
      take(Object.fromEntries(keys.map((key, place) => [key, words[place]])) as Record<Key, string>)
    },
    { immediate: true },
  )
}
