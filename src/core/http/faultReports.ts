import { localStore } from '@/platform/device/storage'
import { build } from '@/platform/page/build'
import { loadQuietly } from '@/platform/page/loadAhead'
import { getApiBaseUrl } from './baseUrl'
import type { ErrorReport, Fields, Runtime } from './faultReport'

const SAME_REPORT_PAUSE_MS = 5000

const sentLately = new Set<string>()

let mayLeave: Promise<void> | undefined

/** What happens until then is told afterwards. */
export const holdFaultReports = (until: Promise<void>) => void (mayLeave = until)

/** Tells the service's operators of a fault, once in five seconds, without anything that identifies a person. */
export function reportClientError(error: unknown, component = 'unknown', extra: Fields = {}): void {
  // A report that fails must never fail what it reports on.
  if (error) tell(error, component, extra).catch(() => undefined)
}

async function tell(error: unknown, component: string, extra: Fields) {
  // The person may be on another page when the words have arrived.
  const { hash, pathname } = window.location
  const runtime: Runtime = {
    location: { hash, pathname },
    navigator,
    KvrHarmonyBridge: (window as Runtime).KvrHarmonyBridge,
  }
  const words = await loadQuietly(() => import('./faultReport'))
  if (!words) return
  const report = words.buildErrorReport(error, component, extra, { runtime, env: build })
  const { target, buildId, page, requestId } = report.extra.diagnostic
  const key = [report.component, report.error.message, target, buildId, page, requestId]
    .filter(Boolean)
    .join('|')
    .slice(0, 240)
  if (sentLately.has(key)) return
  sentLately.add(key)
  setTimeout(() => sentLately.delete(key), SAME_REPORT_PAUSE_MS)
  await mayLeave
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
