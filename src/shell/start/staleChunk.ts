import { sessionStore } from '@/platform/device/storage'
import { isLoadingQuietly } from '@/platform/page/loadAhead'

/**
 * After a release, an open page may request screens that no longer exist. One reload fetches the new version.
 * After a second failure within a minute the user must act, so that a broken screen can't reload the page
 * endlessly.
 */

const RELOAD_KEY = 'tlx_chunk_reload'
const WINDOW_MS = 60_000
const SAME_FAILURE_MS = 3000
const BRIEF_NOTICE_MS = 3000
const NOTICE_ID = 'tlx-chunk-reload-notice'

const STALE =
  /failed to fetch dynamically imported module|error loading dynamically imported module|importing a module script failed|loading (css )?chunk \S+ failed|outdated optimize dep|unable to preload css|chunkloaderror/i

function textsOf(error: unknown, depth = 4): string[] {
  if (typeof error === 'string') return [error]
  if (!depth || typeof error !== 'object' || !error) return []
  const { message, name, reason, error: inner, payload } = error as Record<string, unknown>
  return [
    ...[message, name].filter((text) => typeof text === 'string'),
    ...[reason, inner, payload].flatMap((nested) => textsOf(nested, depth - 1)),
  ]
}

/** Whether a file of the application couldn't be loaded, after a release or without a connection. */
export const isStaleChunkError = (error: unknown) => STALE.test(textsOf(error).join(' | '))

interface ReloadRecord {
  count: number
  at: number
}

/** Earlier versions stored only the count. Without a time, it counts as expired. */
function readRecord(): ReloadRecord | undefined {
  const stored = sessionStore.getJson<number | Partial<ReloadRecord>>(RELOAD_KEY)
  if (typeof stored === 'number') return stored > 0 ? { count: stored, at: 0 } : undefined
  if (!Number.isFinite(stored?.at)) return undefined
  return { count: Math.max(0, Number(stored?.count) || 0), at: Number(stored?.at) }
}

const isRecent = (record: ReloadRecord) => Date.now() - record.at < WINDOW_MS

/**
 * Whether a form is open, whose input a reload would lose. Without a reload, browsers don't request a failed
 * script again.
 */
const isSheetInUse = () => Boolean(document.querySelector('[role="dialog"] input, [role="dialog"] textarea'))

let handledAt = 0

/**
 * Reloads the page if a file of the application couldn't be loaded, and returns "scheduled". Without a
 * connection, while a form is open, or within a minute of the last reload, it shows a message instead and
 * returns "blocked". Returns "ignored" for other errors.
 */
export function staleChunkReloadGuard(
  error: unknown,
  reload = () => window.location.reload(),
): 'ignored' | 'scheduled' | 'blocked' {
  if (!isStaleChunkError(error)) return 'ignored'
  const now = Date.now()
  if (now >= handledAt && now - handledAt < SAME_FAILURE_MS) return 'scheduled'
  handledAt = now
  if (!navigator.onLine) {
    showOfflineNotice()
    return 'blocked'
  }
  if (isSheetInUse()) {
    showBriefNotice('这一项没有加载成功，请重新打开页面后再试')
    return 'blocked'
  }
  const last = readRecord()
  const hasReloaded = last && isRecent(last) && last.count > 0
  // A reload that can't be recorded could repeat endlessly.
  if (hasReloaded || !sessionStore.setJson(RELOAD_KEY, { count: 1, at: now })) {
    showChunkReloadNotice('页面资源加载失败，请下拉刷新或重新打开')
    return 'blocked'
  }
  showChunkReloadNotice('版本已更新，正在刷新…')
  // A module can fail a moment before the browser notices that the connection is gone.
  setTimeout(() => (navigator.onLine ? reload() : showOfflineNotice()), 300)
  return 'scheduled'
}

/** Tells the user that there is no connection. A reload wouldn't help and could lose input. */
function showOfflineNotice() {
  sessionStore.remove(RELOAD_KEY)
  showBriefNotice('当前没有网络，联网后才能打开')
}

function showBriefNotice(text: string) {
  showChunkReloadNotice(text)
  setTimeout(removeChunkReloadNotice, BRIEF_NOTICE_MS)
}

/** Deletes the record of an automatic reload if it is over a minute old. Returns whether it was deleted. */
export function clearExpiredChunkReloadRecord(): boolean {
  const record = readRecord()
  if (!record || isRecent(record)) return false
  sessionStore.remove(RELOAD_KEY)
  return true
}

/**
 * Shows a message until `removeChunkReloadNotice`, without the application's styles, which may be what is
 * missing.
 */
export function showChunkReloadNotice(text: string, level: 'info' | 'fail' = 'info') {
  let notice = document.getElementById(NOTICE_ID)
  if (!notice) {
    notice = document.createElement('div')
    notice.id = NOTICE_ID
    notice.setAttribute('role', 'status')
    notice.setAttribute('aria-live', 'assertive')
    document.body?.append(notice)
  }
  const background = level === 'fail' ? 'rgba(238, 10, 36, 0.92)' : 'rgba(50, 50, 51, 0.92)'
  notice.style.cssText = `position:fixed;z-index:3000;top:calc(env(safe-area-inset-top) + 12px);left:50%;transform:translateX(-50%);width:max-content;max-width:86%;padding:10px 18px;border-radius:999px;color:#fff;font-size:14px;text-align:center;background:${background}`
  notice.textContent = text
}

export const removeChunkReloadNotice = () => document.getElementById(NOTICE_ID)?.remove()

let uninstall: (() => void) | undefined

/**
 * Handles errors of missing files, and returns a function that stops this. Must be installed before the
 * general error handlers, which then don't receive them.
 */
export function installStaleChunkGuard(): () => void {
  if (uninstall) return uninstall
  const handle = (event: Event) => {
    if (isLoadingQuietly() && event.type === 'vite:preloadError') return
    const { reason, payload } = event as Event & { reason?: unknown; payload?: unknown }
    if (staleChunkReloadGuard(reason ?? payload ?? event) === 'ignored') return
    event.stopImmediatePropagation()
    // With its default prevented, a failed preload would count as a loaded, empty screen.
    if (event.type !== 'vite:preloadError') event.preventDefault()
  }
  const events = ['unhandledrejection', 'error', 'vite:preloadError']
  for (const name of events) window.addEventListener(name, handle)
  uninstall = () => {
    for (const name of events) window.removeEventListener(name, handle)
    uninstall = undefined
  }
  return uninstall
}
