import { localStore } from '@/platform/device/storage'
import { announceWrite } from '../changes'
import type { OutboxItem } from './item'

export interface OutboxPhaseEvent {
  /** "discarded": a person threw a refused write away. "needless": somebody else had decided the same. */
  phase: 'syncing' | 'acked' | 'conflict' | 'failed' | 'rejected' | 'discarded' | 'needless'
  item: OutboxItem | null
  /** Of the service, to an accepted write. */
  answer?: unknown
  at: number
}

type Listener = (event: OutboxPhaseEvent) => void

const listeners = new Set<Listener>()

/** Hears every step of every write; the answer stops listening. */
export function subscribeOutbox(listener: Listener): () => void {
  if (typeof listener !== 'function') throw new Error('listener required')
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export function emitOutboxPhase(
  phase: OutboxPhaseEvent['phase'],
  item: OutboxItem | null = null,
  answer?: unknown,
) {
  const event: OutboxPhaseEvent = { phase, item, answer, at: Date.now() }
  tellListeners(event)
  tellOtherWindows(event)
  return event
}

/** Raises an event in every other window that shares this storage, and leaves nothing there. */
const NEWS = 'outbox_news'

function tellOtherWindows({ phase, item, at }: OutboxPhaseEvent) {
  if (!item) return
  const { data: _, ...payload } = item.payload
  localStore.setJson(NEWS, { phase, at, item: { ...item, payload } })
  localStore.remove(NEWS)
}

/** Steps that another window has taken: what it sent waits here no longer, and its lists have changed. */
export function followOtherWindows(isMine: (item: OutboxItem) => boolean) {
  window.addEventListener('storage', ({ key, newValue }) => {
    if (key !== NEWS || !newValue) return
    const event = JSON.parse(newValue) as OutboxPhaseEvent
    if (!event.item || !isMine(event.item)) return
    tellListeners(event)
    if (event.phase === 'acked') announceWrite(event.item.payload.url)
  })
}

function tellListeners(event: OutboxPhaseEvent) {
  for (const listener of listeners) {
    try {
      listener(event)
    } catch (error) {
      console.warn('[outbox-bus] listener error', error)
    }
  }
}
