import { onMounted, onScopeDispose, ref, watch, type WatchSource } from 'vue'
import { loadAhead } from '@/platform/page/loadAhead'
import { toast } from './toast'

/** Shorter loading times need no message. */
const AT_ONCE_MS = 150

/**
 * For a sheet whose code is loaded separately: returns whether to render it, which is true from its first
 * opening on, so that it keeps its state. The code is loaded in advance, so that the sheet also opens without
 * a connection. If the user opens it before that, a toast says so until it is ready:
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
  let hideMessage = () => {}
  async function showMessageWhileLoading() {
    const loaded = load().then(
      () => true,
      () => true,
    )
    const timeout = new Promise<false>((resolve) => setTimeout(resolve, AT_ONCE_MS, false))
    if (await Promise.race([loaded, timeout])) return
    hideMessage()
    hideMessage = toast.loading(navigator.onLine ? '正在打开，请稍等' : '没有网络，连上后自动打开')
    await loaded
    hideMessage()
  }
  watch(
    show,
    (shown) => {
      if (!shown) return hideMessage()
      isNeeded.value = true
      void showMessageWhileLoading()
    },
    { immediate: true },
  )
  onScopeDispose(() => hideMessage())
  onMounted(() => void (loadsAhead && loadAhead(load, { isNext: true })))
  return isNeeded
}
