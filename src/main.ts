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
/** Checks whether the user's factory or position has changed. Its code is loaded on first use. */
const checkMembership = () =>
  void import('@/shell/routing/membership').then(
    ({ reviewMembership }) => reviewMembership(appRouter),
    () => undefined,
  )
/**
 * Returns cached responses where there is no service worker, as in the native apps. Its code is loaded on
 * first use.
 */
const responseCache: ResponseCache = (request, send) =>
  import('@/core/mirror/storedResponses').then(({ responseOrCopy }) => responseOrCopy(request, send), send)
/**
 * Ends an expired session only after the user has finished typing, so that the entry can still be stored on
 * the device.
 */
const expire = (showMessage: () => void) =>
  // Not while there are entries that couldn't be stored: the user can still write them down.
  typing.whenNothingTyped(() => void (unstoredKeys.size || sessionPort.expire(showMessage)))
function textOfError(text: string) {
  if (text !== SIGN_IN_EXPIRED) return text
  if (unstoredKeys.size) return '登录已过期，有记录没存到手机里：请先抄下，再重新登录'
  return typing.isUnderWay() ? '登录已过期，填好保存后请重新登录' : text
}
connectClient({
  session: { ...sessionPort, expire, reviewMembership: checkMembership },
  notify: (text, isParting) => (isParting ? toast.parting(text) : toast.fail(textOfError(text))),
  follow: followRequest,
  ...(!(isWebApp() && 'serviceWorker' in navigator) && { responseCache }),
})
holdFaultReports(privacyConsent())
followStoredSignIn()
installFaultHandlers(app)
runAppBootstrap(app.use(appRouter), appRouter)
addFigureFonts()
