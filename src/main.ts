import { createApp } from 'vue'
import { isWebApp } from '@/core/http/baseUrl'
import { type ResponseCache, connectClient } from '@/core/http/client'
import { SIGN_IN_EXPIRED } from '@/core/http/errors'
import { followRequest, unstoredKeys } from '@/core/outbox/outbox'
import { holdFaultReports } from '@/core/http/faultReports'
import { followStoredSignIn, sessionPort } from '@/core/stores/session'
import { typing } from '@/core/typing'
import App from '@/shell/frame/App.vue'
import { privacyConsent } from '@/shell/start/consent'
import { installFaultHandlers } from '@/shell/start/faults'
import { appRouter } from '@/shell/routing/router'
import { installStaleChunkGuard } from '@/shell/start/staleChunk'
import { runAppBootstrap } from '@/shell/bootstrap'
import { addFigureFonts } from '@/ui/look/fonts'
import { initThemeMode } from '@/ui/look/themeMode'
import { toast } from '@/ui/overlays/toast'
import '@/ui/look/theme.css'

installStaleChunkGuard()
initThemeMode()

const app = createApp(App)
const doubt = () =>
  void import('@/shell/routing/membership').then(
    ({ reviewMembership }) => reviewMembership(appRouter),
    () => undefined,
  )
/** Where no page cache keeps what was answered, as in the applications, which find this code on the device. */
const keeper: ResponseCache = (question, ask) =>
  import('@/core/mirror/keptAnswers').then(({ answerOrCopy }) => answerOrCopy(question, ask), ask)
/** Found out beside a form, an expired sign-in takes nothing that was typed there: it can still be kept on the device. */
const expire = (tell: () => void) =>
  // Nor what the device had no room for: whoever made these entries can still write them down.
  typing.afterwards(() => void (unstoredKeys.size || sessionPort.expire(tell)))
function inWords(text: string) {
  if (text !== SIGN_IN_EXPIRED) return text
  if (unstoredKeys.size) return '登录已过期，有记录没存到手机里：请先抄下，再重新登录'
  return typing.isUnderWay() ? '登录已过期，填好保存后请重新登录' : text
}
connectClient({
  session: { ...sessionPort, expire, reviewMembership: doubt },
  notify: (text, isParting) => (isParting ? toast.parting(text) : toast.fail(inWords(text))),
  follow: followRequest,
  ...(!(isWebApp() && 'serviceWorker' in navigator) && { keeper }),
})
holdFaultReports(privacyConsent())
followStoredSignIn()
installFaultHandlers(app)
runAppBootstrap(app.use(appRouter), appRouter)
addFigureFonts()
