/*
 * Mounts the application and, after consent, starts its background work in two stages. Detecting
 * the store and setting up the web app begin without being waited for, while the takeover of a
 * mini-program session is awaited. The second stage runs only if `startupState.session` is then
 * 'loaded'. Its tasks run side by side, and those that need the first route or a signed-in user
 * check for that themselves.
 */
import type { App } from 'vue'
import type { Router } from 'vue-router'
import { isWebApp } from '@/core/http/baseUrl'
import { errorText } from '@/core/http/errors'
import { startNativeSync } from '@/core/mirror/startSync'
import { useUserStore } from '@/core/stores/user'
import { build } from '@/platform/page/build'
import { installHarmonyBackListener } from '@/platform/hosts/harmonyBack'
import { detectInstallStore } from '@/platform/hosts/installer'
import { isNativeApp } from '@/platform/hosts/native'
import { deleteCachedResponses, registerPageCache } from '@/platform/page/pageCache'
import { loadAhead } from '@/platform/page/loadAhead'
import { closeTopOverlay, hasOpenOverlay } from '@/platform/page/overlays'
import { captureInstallPrompt } from '@/platform/page/webApp'
import { startupState } from './start/startupState'
import { reloadAfterAbsence } from './start/comingBack'
import { CONSENT_EVENT, hasPrivacyConsent } from './start/consent'
import { openFactoryAfterJoining } from './start/joining'
import { takeOverMpSession } from './start/mpSession'
import { flushOutboxAtStartup, installOnlineOutboxFlush } from './start/outboxFlush'
import { loadPendingWritesPage } from './routing/routes'

/** Runs one step of the start. A failure is logged and doesn't stop the others. */
async function attempt(step: () => unknown, message: string) {
  try {
    // Awaited here so that a rejected promise reaches the catch just like a synchronous throw.
    await step()
  } catch (failure) {
    console.warn(message, errorText(failure))
  }
}

async function sendWaitingWrites(router: Router) {
  installOnlineOutboxFlush()
  await flushOutboxAtStartup()
  await router.isReady()
  // Reached only after the flush has succeeded and the first navigation is done; if the flush
  // throws, this page isn't loaded ahead.
  if (useUserStore().token) await loadAhead(loadPendingWritesPage)
}

async function setUpWebApp() {
  if (!isWebApp()) return
  captureInstallPrompt()
  // Signing out may have left the page before its cached responses were deleted.
  if (!useUserStore().token) await deleteCachedResponses()
  // Waits for the deletion above, and is skipped if that fails, because `attempt` wraps the whole
  // function.
  await registerPageCache()
}

async function scheduleUpdateCheck() {
  if (!isNativeApp() || build.channel === 'store') return
  const { scheduleStartupUpdateCheck } = await import('./start/appUpdate')
  scheduleStartupUpdateCheck()
}

async function prefetchLater(router: Router) {
  await router.isReady()
  // Read after the first navigation, so a session that begins or ends during it counts.
  if (!useUserStore().token) return
  const ahead = await loadAhead(() => import('./start/prefetchForToday'))
  await ahead?.prefetchForToday(router)
}

async function remindOfMemos(router: Router) {
  await router.isReady()
  const memos = await loadAhead(() => import('./notices/dueMemos'))
  memos?.watchDueMemos(router)
}

/** Starts everything that sends requests by itself. */
async function startAfterConsent(router: Router) {
  void attempt(detectInstallStore, '[main] installing store')
  void attempt(setUpWebApp, '[main] web app')
  // A failure here is only logged, so the session state below, not an exception, decides whether
  // the start goes on.
  await attempt(takeOverMpSession, '[main] mp ticket bootstrap skipped')
  // Until the session is known, nothing is sent or shown.
  if (startupState.session !== 'loaded') return
  void remindOfMemos(router)
  openFactoryAfterJoining()
  reloadAfterAbsence()
  void attempt(() => sendWaitingWrites(router), '[main] Outbox 启动补交失败（不影响登录与主流程）')
  void startNativeSync()
  void attempt(() => prefetchLater(router), '[main] day ahead')
  void attempt(scheduleUpdateCheck, '[main] update check')
}

/** Mounts the application at once, but sends no request until the user has agreed to the privacy policy. */
export function runAppBootstrap(app: App, router: Router) {
  app.mount('#app')
  // The comma expression makes the callback return true after closing an overlay; with none open
  // it returns a falsy value and closes nothing.
  installHarmonyBackListener({ closeOverlay: () => hasOpenOverlay() && (closeTopOverlay(), true) })
  if (hasPrivacyConsent()) void startAfterConsent(router)
  else window.addEventListener(CONSENT_EVENT, () => void startAfterConsent(router), { once: true })
}
