import { onScopeDispose } from 'vue'
import { hasNoResponse } from '@/core/http/errors'
import type { Loaded } from './useLatest'

/** What didn't come for want of a line is asked for again as soon as it is back. */
export function reloadWhenBack(parts: () => Loaded<unknown>[]) {
  function whenBack() {
    for (const part of parts()) if (hasNoResponse(part.error)) void part.reload?.()
  }
  window.addEventListener('online', whenBack)
  onScopeDispose(() => window.removeEventListener('online', whenBack))
}
