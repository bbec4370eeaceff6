import { createPinia } from 'pinia'
import { createApp } from 'vue'
import { connectClient } from '@/core/http/client'
import { followStoredSignIn, sessionPort } from '@/core/stores/session'
import App from '@/shell/App.vue'
import { installFaultHandlers } from '@/shell/faults'
import { appRouter } from '@/shell/router'
import { installStaleChunkGuard } from '@/shell/staleChunk'
import { runAppBootstrap } from '@/shell/start'
import { addFigureFonts } from '@/ui/fonts'
import { initThemeMode } from '@/ui/themeMode'
import { toast } from '@/ui/toast'
import '@/ui/theme.css'

installStaleChunkGuard()
initThemeMode()

const app = createApp(App).use(createPinia())
connectClient({ session: sessionPort, notify: toast.fail })
followStoredSignIn()
installFaultHandlers(app)
runAppBootstrap(app.use(appRouter), appRouter)
addFigureFonts()
