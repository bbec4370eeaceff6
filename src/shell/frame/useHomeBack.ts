import { onMounted, onUnmounted } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { currentAppPath } from '@/platform/page/address'
import { loadAhead, untilLoaded } from '@/platform/page/loadAhead'
import { closeTopOverlay, hasOpenOverlay } from '@/platform/page/overlays'

/** It comes behind the page, which nobody leaves before that is there. */
const loadQuestion = untilLoaded(() => import('@/ui/forms/signOut'))

/**
 * Back on a home screen: first what lies on top closes; then the page before comes, and whoever came from nowhere is
 * asked before signing out. For that the screen keeps one step of history of its own ahead of itself.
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
      // The page before was this same screen: one press leads no further.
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
      // Asked once, however often somebody presses before the question is there.
      signingOut ??= offerSignOut().finally(() => (signingOut = undefined))
    }
  }

  // Below the steps of whatever this screen opens at once.
  addStep()
  onMounted(() => {
    window.addEventListener('popstate', onBack)
    void loadAhead(loadQuestion)
  })
  onUnmounted(() => window.removeEventListener('popstate', onBack))
}
