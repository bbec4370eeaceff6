import { changesOfEdit } from '@/core/edits'
import { getApiBaseUrl } from '@/core/http/baseUrl'
import type { OutboxItem, OutboxPhaseEvent } from '@/core/outbox/outbox'

interface BarView {
  visible: boolean
  text: string
  tone: 'info' | 'success' | 'warning' | 'danger'
  /** Tapping the bar opens the list of pending writes. */
  openPending: boolean
}

export const OFFLINE_TEXT = '当前无网络，恢复后将自动上传'
/** How long the bar shows that a write was accepted. */
export const ACKED_SHOWN_MS = 2200
/** How long the bar shows that a write had no effect, which users need time to read. */
export const NEEDLESS_SHOWN_MS = 8000

export const hiddenView: BarView = { visible: false, text: '', tone: 'info', openPending: false }

const view = (text: string, tone: BarView['tone'], openPending = true): BarView => ({
  visible: true,
  text,
  tone,
  openPending,
})

/**
 * Whether a failed write still counts as waiting. Its form has just said that the entry is kept; an error
 * would make users enter it again.
 */
const isStillWaiting = ({ status, retries = 2 }: Partial<OutboxItem>) => status === 'failed' && retries < 2

/** The batch number in the response. Users haven't seen it yet if the write was sent later. */
const batchNumberOf = (response: unknown) => (Object(response) as { batch_no?: string }).batch_no

/**
 * Text for a delayed edit that lost to a newer one made elsewhere: the service accepts such an edit, but
 * keeps the newer value. Undefined if there is none.
 */
function overruledEditText(item: Partial<OutboxItem>, response: unknown) {
  const { method = '', data } = Object(item.payload) as Partial<OutboxItem['payload']>
  if (!item.retries || !['put', 'patch'].includes(method)) return undefined
  const now = Object(response) as Record<string, unknown>
  const isOther = ([field, sentValue]: [string, unknown]) =>
    typeof sentValue === 'number' && now[field] != null && Math.abs(Number(now[field]) - sentValue) >= 0.01
  const [field] = Object.entries(changesOfEdit(data)).find(isOther) ?? []
  return field && `${item.summary ?? now.name ?? '这一项'}：别人改得更晚，现在是 ${now[field]}，以它为准`
}

/** What the bar shows when the state of one write changes. */
export function phaseView({
  phase,
  item,
  response,
}: Pick<OutboxPhaseEvent, 'phase' | 'item' | 'response'>): BarView {
  if (phase === 'syncing') return view('同步中', 'info', false)
  const newer = phase === 'acked' && overruledEditText(Object(item), response)
  if (newer) return view(newer, 'warning', false)
  const number = phase === 'acked' && batchNumberOf(response)
  if (number) return view(`已入账，批次号：${number}`, 'success', false)
  if (phase === 'acked') return view('已入账', 'success', false)
  if (phase === 'needless') return view(`${item?.summary ?? '这项申请'} 已在别处处理`, 'warning', false)
  if (phase === 'conflict' || item?.conflict) return view('冲突待确认', 'warning')
  if (phase === 'failed' && isStillWaiting(Object(item))) return view('待同步', 'info')
  if (phase === 'failed') return view(item?.status === 'dead' ? '需处理' : '同步失败', 'danger')
  if (phase === 'rejected' || item?.status === 'rejected') return view('已拒绝', 'warning')
  return hiddenView
}

/** What the bar shows for the whole outbox. Writes that need the user's attention come first. */
export function outboxListView(items: Pick<OutboxItem, 'status' | 'conflict' | 'retries'>[]): BarView {
  const any = (...states: string[]) => items.some(({ status }) => states.includes(status))
  if (items.some(({ conflict }) => conflict)) return view('冲突待确认', 'warning')
  if (any('rejected')) return view('已拒绝', 'warning')
  if (any('dead')) return view('需处理', 'danger')
  if (items.some((item) => item.status === 'failed' && !isStillWaiting(item)))
    return view('同步失败', 'danger')
  if (any('pending', 'syncing', 'failed')) return view('待同步', 'info')
  return hiddenView
}

interface ConfirmerOptions {
  isOffline: () => boolean
  onConfirmed?: (offline: boolean) => void
  probeReachability?: () => Promise<boolean>
  delayMs?: number
}

/**
 * Calls `onConfirmed` with true when the device is offline, and with false when that has ended. Only after a
 * delay and if the service can't be reached, because phones are offline for moments when they change cells.
 * `schedule` starts a check, and returns whether the device is already confirmed to be offline.
 */
export function createOfflineConfirmer({
  isOffline,
  onConfirmed,
  probeReachability = async () => true,
  delayMs = 800,
}: ConfirmerOptions) {
  if (typeof isOffline !== 'function') throw new Error('isOffline must be a function')
  let timer: ReturnType<typeof setTimeout> | undefined
  let confirmed = false

  function settle(offline: boolean) {
    if (offline === confirmed) return
    confirmed = offline
    onConfirmed?.(offline)
  }

  function dispose() {
    clearTimeout(timer)
    timer = undefined
  }

  async function check() {
    timer = undefined
    const unreachable = isOffline() && !(await probeReachability().catch(() => false))
    settle(unreachable && isOffline())
  }

  function cancel() {
    dispose()
    settle(false)
  }

  function schedule(): boolean {
    if (!isOffline()) {
      cancel()
      return false
    }
    if (!confirmed) timer ??= setTimeout(check, delayMs)
    return confirmed
  }

  return {
    schedule,
    /** Ends the check, and the offline state if it was confirmed. */
    cancel,
    /** Ends the check without calling `onConfirmed`. */
    dispose,
    /** Confirms the current state without a delay or request. */
    confirmNow() {
      dispose()
      settle(isOffline())
    },
    /** Ends the offline state until a new check confirms it. */
    recheck() {
      settle(false)
      return schedule()
    },
    isConfirmed: () => confirmed,
  }
}

/** Whether the service responds within the timeout. Any response counts, even an error. */
export async function probeServiceReachable({ baseUrl = getApiBaseUrl(), timeoutMs = 2500 } = {}) {
  if (typeof fetch !== 'function') return true
  const base = baseUrl.replace(/\/+$/, '') || '/api'
  const controller = new AbortController()
  const timer = setTimeout(() => controller.abort(), timeoutMs)
  try {
    const request: RequestInit = { cache: 'no-store', credentials: 'omit', signal: controller.signal }
    return (await fetch(`${base}/health`, request)).status > 0
  } catch {
    return false
  } finally {
    clearTimeout(timer)
  }
}
