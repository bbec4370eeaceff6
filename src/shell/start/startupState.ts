import { reactive } from 'vue'

type LoadingState = 'loaded' | 'loading' | 'missing'

/** Whether the screen and the session, which a page needs, are loaded, loading or missing. */
export const startupState = reactive({
  /** The screen that is being opened. */
  screen: 'loaded' as LoadingState,
  /**
   * The session of a mini-program's ticket. It may belong to another user than the one signed in here, whose
   * pages must not be shown or take an entry until that is known.
   */
  session: 'loaded' as Exclude<LoadingState, 'missing'>,
})
