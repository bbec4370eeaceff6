import { reactive } from 'vue'

type Arrival = 'here' | 'underway' | 'missing'

/** What must have loaded before a page can be shown. */
export const arrival = reactive({
  /** The screen that is being opened. */
  screen: 'here' as Arrival,
  /**
   * The session of a mini-program's ticket. It may belong to another user than the one signed in here, whose
   * pages must not be shown or take an entry until that is known.
   */
  session: 'here' as Exclude<Arrival, 'missing'>,
})
