import { effectScope, reactive } from 'vue'

const made = new Map<() => object, object>()

/** What all screens share: made when it is first asked for, and kept as long as the page. */
export function defineStore<State extends object>(setup: () => State) {
  const make = () => effectScope(true).run(() => reactive(setup()))!
  return () => {
    if (!made.has(make)) made.set(make, make())
    return made.get(make) as ReturnType<typeof make>
  }
}

/** As if the page were opened anew. */
export const forgetStores = () => made.clear()
