import type { OutboxItem } from './item'

export interface OutboxPhaseEvent {
  /** "discarded": a person threw a refused write away. */
  phase: 'syncing' | 'acked' | 'conflict' | 'failed' | 'rejected' | 'discarded'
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
  for (const listener of listeners) {
    try {
      listener(event)
    } catch (error) {
      console.warn('[outbox-bus] listener error', error)
    }
  }
  return event
}
