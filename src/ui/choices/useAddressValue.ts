import { computed, type Ref, ref, watch } from 'vue'
import { type LocationQueryRaw, useRoute, useRouter } from 'vue-router'

/**
 * A value that is kept in the page's address, so that a reload, "back" and links keep it. `read` turns the
 * query parameter into the value. `write` does the reverse, and returns undefined to leave out the default.
 * `otherParameters` are set with each change. Changes add no entry to the history.
 */
export function useAddressValue<Value>(
  key: string,
  read: (parameter: unknown) => Value,
  write: (value: Value) => string | undefined,
  otherParameters?: () => LocationQueryRaw,
) {
  const route = useRoute()
  const router = useRouter()
  const path = route.path
  const readAddress = () => read(route.query[key])
  const chosen = ref(readAddress()) as Ref<Value>
  // While the page is being left, the address already belongs to the next one.
  watch(readAddress, (value) => route.path === path && (chosen.value = value))

  return computed({
    get: () => chosen.value,
    set(value) {
      chosen.value = value
      void router.replace({
        query: { ...route.query, ...otherParameters?.(), [key]: write(value) },
        hash: route.hash,
      })
    },
  })
}
