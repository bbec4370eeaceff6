import { effectScope, reactive } from 'vue'

const stores = new Map<() => object, object>()

/** Defines state that all screens share. It is created at the first use, and kept until the page closes. */
export function defineStore<State extends object>(setup: () => State) {
  const make = () => effectScope(true).run(() => reactive(setup()))!
  return () => {
    if (!stores.has(make)) stores.set(make, make())
    return stores.get(make) as ReturnType<typeof make>
  }
}

/** Forgets all stores, so that the next use creates new ones, as after reloading the page. For tests. */
export const forgetStores = () => stores.clear()
