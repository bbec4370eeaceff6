import { reactive } from 'vue'

type Arrival = 'here' | 'underway' | 'missing'

/** What the page can show nothing without. On a weak signal each may take a while, or not come at all. */
export const arrival = reactive({
  /** The screen that the address or a tap leads to. */
  screen: 'here' as Arrival,
  /**
   * The session that a mini-program's ticket stands for. It may belong to another person than the one signed in here
   * before, whose pages must not show meanwhile, and least of all take an entry.
   */
  session: 'here' as Exclude<Arrival, 'missing'>,
})
