import { reactive } from 'vue'

type LoadingState = 'here' | 'underway' | 'missing'

/** Whether the screen and the session, which a page needs, are loaded ("here"), loading or missing. */
export const startupState = reactive({
  /** The screen that is being opened. */
  screen: 'here' as LoadingState,
  /**
   * The session of a mini-program's ticket. It may belong to another user than the one signed in here, whose
   * pages must not be shown or take an entry until that is known.
   */
  session: 'here' as Exclude<LoadingState, 'missing'>,
})
