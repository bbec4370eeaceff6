import { reactive } from 'vue'

type LoadingState = 'loaded' | 'loading' | 'missing'

/** Whether the code of the opened page and the user's session are loaded. The page is shown when both are. */
export const startupState = reactive({
  screen: 'loaded' as LoadingState,
  /**
   * The session of a mini-program's ticket. It may belong to another user than the one signed in here, whose
   * pages must not be shown or take an entry until that is known.
   */
  session: 'loaded' as Exclude<LoadingState, 'missing'>,
})
