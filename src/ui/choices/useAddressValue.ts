import { computed, type Ref, ref, watch } from 'vue'
import { type LocationQueryRaw, useRoute, useRouter } from 'vue-router'

/**
 * What is chosen on a page and stands in its address, so that a reload, "back" and a link keep it. `read` tells it from the
 * word that stands there, `write` the word for it, or none for the usual.
 */
export function useAddressValue<Value>(
  key: string,
  read: (word: unknown) => Value,
  write: (value: Value) => string | undefined,
  beside?: () => LocationQueryRaw,
) {
  const route = useRoute()
  const router = useRouter()
  const path = route.path
  const told = () => read(route.query[key])
  const chosen = ref(told()) as Ref<Value>
  // A page on its way out has another address already.
  watch(told, (value) => route.path === path && (chosen.value = value))

  return computed({
    get: () => chosen.value,
    set(value) {
      chosen.value = value
      void router.replace({
        query: { ...route.query, ...beside?.(), [key]: write(value) },
        hash: route.hash,
      })
    },
  })
}
