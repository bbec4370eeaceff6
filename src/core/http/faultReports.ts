import { localStore } from '@/platform/device/storage'
import { build } from '@/platform/page/build'
import { loadQuietly } from '@/platform/page/loadAhead'
import { getApiBaseUrl } from './baseUrl'
import type { ErrorReport, Fields, Runtime } from './faultReport'

const SAME_REPORT_PAUSE_MS = 5000

const recentlySent = new Set<string>()

let maySend: Promise<void> | undefined

/** Delays all fault reports until the user agrees to the privacy policy: then `until` resolves. */
export const holdFaultReports = (until: Promise<void>) => void (maySend = until)

/**
 * Reports an error to the operators in the background, without personal data; never throws. The same error is
 * reported only once in five seconds. Of `extra`, only diagnostic fields such as `requestId` are sent.
 */
export function reportClientError(error: unknown, component = 'unknown', extra: Fields = {}): void {
  // A failed report must not cause another error.
  if (error) buildAndSend(error, component, extra).catch(() => undefined)
}

async function buildAndSend(error: unknown, component: string, extra: Fields) {
  // Read before the import: the user may be on another page when it has finished.
  const { hash, pathname } = window.location
  const runtime: Runtime = {
    location: { hash, pathname },
    navigator,
    KvrHarmonyBridge: (window as Runtime).KvrHarmonyBridge,
  }
  const faultReport = await loadQuietly(() => import('./faultReport'))
  if (!faultReport) return
  const report = faultReport.buildErrorReport(error, component, extra, { runtime, env: build })
  const { target, buildId, page, requestId } = report.extra.diagnostic
  const key = [report.component, report.error.message, target, buildId, page, requestId]
    .filter(Boolean)
    .join('|')
    .slice(0, 240)
  if (recentlySent.has(key)) return
  recentlySent.add(key)
  setTimeout(() => recentlySent.delete(key), SAME_REPORT_PAUSE_MS)
  await maySend
  send(report)
}

function send(report: ErrorReport) {
  const token = localStore.get('token')
  const headers = { 'Content-Type': 'application/json', ...(token && { Authorization: `Bearer ${token}` }) }
  fetch(`${getApiBaseUrl()}/logs/report`, {
    method: 'POST',
    headers,
    body: JSON.stringify(report),
  }).catch(() => undefined)
}
