import { onMounted, onUnmounted } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { useUserStore } from '@/core/stores/user'
import { logoutEverywhere } from '@/core/stores/session'
import { currentAppPath, hardNavigate } from '@/platform/page/address'
import { confirmed } from '@/ui/forms/ask'
import { closeTopOverlay, hasOpenOverlay } from '../routing/overlays'

/**
 * Back on a home screen: first what lies on top closes; then the page before comes, and whoever came from nowhere is
 * asked before signing out. For that the screen keeps one step of history of its own ahead of itself.
 */
export function useHomeBack() {
  const router = useRouter()
  const user = useUserStore()
  const home = useRoute().path
  let isLeaving = false

  function addStep() {
    if (!history.state?.homeStep) history.pushState({ ...history.state, homeStep: true }, '')
  }

  async function onBack() {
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
    } else if (await confirmed({ title: '确认退出', message: '确定要退出Kelvra吗？' })) {
      await logoutEverywhere(user, () => hardNavigate('/login'))
    } else {
      addStep()
    }
  }

  // Below the steps of whatever this screen opens at once.
  addStep()
  onMounted(() => window.addEventListener('popstate', onBack))
  onUnmounted(() => window.removeEventListener('popstate', onBack))
}
