import { onMounted, onUnmounted } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { currentAppPath } from '@/platform/page/address'
import { loadAhead, untilLoaded } from '@/platform/page/loadAhead'
import { closeTopOverlay, hasOpenOverlay } from '@/platform/page/overlays'

/** The sign-out question, loaded after the page itself. */
const loadQuestion = untilLoaded(() => import('@/ui/forms/signOut'))

/**
 * Handles "back" on a home page: closes an open overlay, else returns to the previous page or, if there is
 * none, asks whether to sign out. For this, the page adds a history entry after its own.
 */
export function useHomeBack() {
  const router = useRouter()
  const home = useRoute().path
  let isLeaving = false
  let signingOut: Promise<void> | undefined

  function addStep() {
    if (!history.state?.homeStep) history.pushState({ ...history.state, homeStep: true }, '')
  }

  async function offerSignOut() {
    const { signOut } = await loadQuestion()
    if (currentAppPath() !== home) return
    await signOut({ question: { title: '确认退出', message: '确定要退出Kelvra吗？' } })
  }

  function onBack() {
    if (currentAppPath() !== home) return
    if (isLeaving) {
      // The previous history entry is this same page: stay here.
      isLeaving = false
      addStep()
    } else if (hasOpenOverlay()) {
      closeTopOverlay()
      addStep()
    } else if (history.state?.position > 0) {
      isLeaving = true
      router.back()
    } else {
      addStep()
      // Asked only once, however often the user goes back while the question is loading.
      signingOut ??= offerSignOut().finally(() => (signingOut = undefined))
    }
  }

  // Added before the history entries of overlays that open together with this page.
  addStep()
  onMounted(() => {
    window.addEventListener('popstate', onBack)
    void loadAhead(loadQuestion)
  })
  onUnmounted(() => window.removeEventListener('popstate', onBack))
}
