import { localStore } from '@/platform/device/storage'
import { announceWrite } from '../changes'
import type { OutboxItem } from './item'

export interface OutboxPhaseEvent {
  /**
   * "discarded": by the user, after a refusal or conflict. "needless": another user had made the same decision.
   */
  phase: 'syncing' | 'acked' | 'conflict' | 'failed' | 'rejected' | 'discarded' | 'needless'
  item: OutboxItem | null
  /** The service's response to an accepted write. Only set in the window that sent it. */
  response?: unknown
  at: number
}

type Listener = (event: OutboxPhaseEvent) => void

const listeners = new Set<Listener>()

let lastEvent: OutboxPhaseEvent | undefined
/** The latest event, for a listener that was loaded after it. */
export const lastOutboxEvent = () => lastEvent

/**
 * Calls the listener when a write is sent, succeeds, fails or is discarded, but not when it is queued.
 * Returns a function that unsubscribes it.
 */
export function subscribeOutbox(listener: Listener): () => void {
  if (typeof listener !== 'function') throw new Error('listener required')
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** Reports a step of a write to the listeners in all windows; to other windows without the submitted data. */
export function emitOutboxPhase(
  phase: OutboxPhaseEvent['phase'],
  item: OutboxItem | null = null,
  response?: unknown,
) {
  const event: OutboxPhaseEvent = { phase, item, response, at: Date.now() }
  notifyListeners(event)
  notifyOtherWindows(event)
  return event
}

/** Storage key for events to other windows. The value can be removed at once. */
const EVENT_KEY = 'outbox_news'

function notifyOtherWindows({ phase, item, at }: OutboxPhaseEvent) {
  if (!item) return
  const { data: _, ...payload } = item.payload
  localStore.setJson(EVENT_KEY, { phase, at, item: { ...item, payload } })
  localStore.remove(EVENT_KEY)
}

/** Passes on other windows' events about the user's writes, and reloads the changed data. */
export function followOtherWindows(isMine: (item: OutboxItem) => boolean) {
  window.addEventListener('storage', ({ key, newValue }) => {
    if (key !== EVENT_KEY || !newValue) return
    const event = JSON.parse(newValue) as OutboxPhaseEvent
    if (!event.item || !isMine(event.item)) return
    notifyListeners(event)
    if (event.phase === 'acked') announceWrite(event.item.payload.url)
  })
}

function notifyListeners(event: OutboxPhaseEvent) {
  lastEvent = event
  for (const listener of listeners) {
    try {
      listener(event)
    } catch (error) {
      console.warn('[outbox-bus] listener error', error)
    }
  }
}
