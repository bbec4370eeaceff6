import { watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'

/**
 * Calls `handle` with query parameters that ask for an action, such as opening a filled-in form; missing ones
 * are empty. They are removed from the address first, so that neither a reload nor "back" repeats the action.
 */
export function useOneTimeQuery<Key extends string>(
  keys: Key[],
  handle: (parameters: Record<Key, string>) => unknown,
) {
  const route = useRoute()
  const router = useRouter()
  watch(
    () => keys.map((key) => String(route.query[key] ?? '').trim()),
    async (values) => {
      if (!values.some(Boolean)) return
      const done = Object.fromEntries(keys.map((key) => [key, undefined]))
      const address = { query: { ...route.query, ...done }, hash: route.hash }
      // The router needs a moment, and the user may leave the page before that.
      history.replaceState(history.state, '', router.resolve(address).href)
      await router.replace(address)
      handle(Object.fromEntries(keys.map((key, place) => [key, values[place]])) as Record<Key, string>)
    },
    { immediate: true },
  )
}
