import { onMounted, ref, watch, type WatchSource } from 'vue'
import { loadAhead } from '@/platform/page/loadAhead'

/**
 * Whether a sheet is needed whose code comes behind its page: from its first opening on, so that it keeps what it holds.
 * The code is loaded before that, for whoever opens it where there is no signal.
 */
export function useLaterSheet(show: WatchSource<unknown>, load: () => Promise<unknown>) {
  const isNeeded = ref(false)
  watch(show, (shown) => (isNeeded.value ||= Boolean(shown)), { immediate: true })
  onMounted(() => void loadAhead(load))
  return isNeeded
}
