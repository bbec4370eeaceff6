import { onMounted, onScopeDispose, ref, watch, type WatchSource } from 'vue'
import { loadAhead } from '@/platform/page/loadAhead'
import { toast } from './toast'

/** Nobody has to be told of less. */
const AT_ONCE_MS = 150

/**
 * Whether a sheet is needed whose code comes behind its page: from its first opening on, so that it keeps what it holds.
 * The code is loaded before that, for whoever opens it where there is no signal. Whoever is faster is told, and sees it
 * open as soon as it is there:
 *
 *     const loadReport = untilLoaded(() => import('./ReportSheet.vue'))
 *     const ReportSheet = defineAsyncComponent(loadReport)
 *     const needsReport = useLazySheet(isOpen, loadReport)
 */
export function useLazySheet(
  show: WatchSource<unknown>,
  load: () => Promise<unknown>,
  { loadsAhead = true } = {},
) {
  const isNeeded = ref(false)
  let endWord = () => {}
  async function tellWhileLoading() {
    const isHere = load().then(
      () => true,
      () => true,
    )
    const isSoon = new Promise<false>((resolve) => setTimeout(resolve, AT_ONCE_MS, false))
    if (await Promise.race([isHere, isSoon])) return
    endWord()
    endWord = toast.loading(navigator.onLine ? '正在打开，请稍等' : '没有网络，连上后自动打开')
    await isHere
    endWord()
  }
  watch(
    show,
    (shown) => {
      if (!shown) return endWord()
      isNeeded.value = true
      void tellWhileLoading()
    },
    { immediate: true },
  )
  onScopeDispose(() => endWord())
  onMounted(() => void (loadsAhead && loadAhead(load, { isNext: true })))
  return isNeeded
}
