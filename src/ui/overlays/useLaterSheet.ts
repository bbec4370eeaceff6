import { onMounted, ref, watch, type WatchSource } from 'vue'
import { loadAhead } from '@/platform/page/loadAhead'

/**
 * Whether a sheet is needed whose code comes behind its page: from its first opening on, so that it keeps what it holds.
 * The code is loaded before that, for whoever opens it where there is no signal. A sheet that asks for lists of its own
 * says `asks`: it begins then, so that they are there too.
 */
export function useLaterSheet(
  show: WatchSource<unknown>,
  load: () => Promise<unknown>,
  { asks = false } = {},
) {
  const isNeeded = ref(false)
  watch(show, (shown) => (isNeeded.value ||= Boolean(shown)), { immediate: true })
  onMounted(async () => {
    const code = await loadAhead(load)
    if (asks && code) isNeeded.value = true
  })
  return isNeeded
}
