import { createPinia } from 'pinia'
import { createApp } from 'vue'
import { type AnswerKeeper, connectClient } from '@/core/http/client'
import { followRequest } from '@/core/outbox/outbox'
import { holdFaultReports } from '@/core/http/faultReports'
import { followStoredSignIn, sessionPort } from '@/core/stores/session'
import { isNativeApp } from '@/platform/hosts/native'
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

const app = createApp(App).use(createPinia())
const doubt = () =>
  void import('@/shell/routing/standing').then(
    ({ reviewStanding }) => reviewStanding(),
    () => undefined,
  )
/** Only the native app needs it, and finds its code on the device. */
const keeper: AnswerKeeper = (question, ask) =>
  import('@/core/mirror/keptAnswers').then(({ answerOrCopy }) => answerOrCopy(question, ask), ask)
connectClient({
  session: { ...sessionPort, doubt },
  notify: (text, isParting) => (isParting ? toast.parting(text) : toast.missing(text)),
  follow: followRequest,
  ...(isNativeApp() && { keeper }),
})
holdFaultReports(privacyConsent())
followStoredSignIn()
installFaultHandlers(app)
runAppBootstrap(app.use(appRouter), appRouter)
addFigureFonts()
