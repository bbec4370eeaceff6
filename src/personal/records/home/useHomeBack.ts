import { onMounted, onUnmounted, watch, type Ref } from 'vue'
import { useRouter } from 'vue-router'
import { useUserStore } from '@/core/stores/user'
import { logoutEverywhere } from '@/core/stores/session'
import { currentAppPath, hardNavigate } from '@/platform/page/address'
import { closeTopOverlay, hasOpenOverlay } from '@/shell/routing/overlays'
import { confirmed } from '@/ui/forms/ask'

const HOME = '/home'

/**
 * Back on the home screen: first what lies on top closes; then the page before comes, and whoever came from nowhere
 * is asked before signing out. For that the screen keeps one step of history of its own ahead of itself.
 */
export function useHomeBack(popup: Ref<boolean>) {
  const router = useRouter()
  const user = useUserStore()

  function addStep() {
    if (!history.state?.homeStep) history.pushState({ ...history.state, homeStep: true }, '')
  }

  async function onBack() {
    if (currentAppPath() !== HOME) return
    if (hasOpenOverlay()) {
      closeTopOverlay()
      addStep()
    } else if (history.state?.position > 0) {
      router.back()
    } else if (await confirmed({ title: '确认退出', message: '确定要退出Kelvra吗？' })) {
      await logoutEverywhere(user, () => hardNavigate('/login'))
    } else {
      addStep()
    }
  }

  onMounted(() => {
    addStep()
    window.addEventListener('popstate', onBack)
  })
  onUnmounted(() => window.removeEventListener('popstate', onBack))
  watch(popup, (opens) => opens && addStep())
}
