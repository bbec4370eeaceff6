/** The kinds of data. Screens reload when a kind that they show has changed. */
export type DataChangedType =
  | 'record'
  | 'bookkeeping'
  | 'product'
  | 'place'
  | 'profile'
  | 'payment'
  | 'staff'
  | 'purchase'
  | 'sales'
  | 'inventory'
  | 'points'
  | 'salary'
  | 'hr'
  | 'finance'
  | 'dispatch'
  | 'equipment'
  | 'quality'
  | 'settings'
  | 'invite'
  | 'family'
  | 'memo'
  | 'announcement'
  | 'context'
  /** Time has passed, so others may have changed any data. */
  | 'time'

export interface DataChangedEvent {
  type: DataChangedType
  timestamp: number
  [more: string]: unknown
}

const raise = (name: string, detail: object) => window.dispatchEvent(new CustomEvent(name, { detail }))

/** Notifies the screens in this window that a kind of data has changed. */
export function emitDataChanged(type: DataChangedType, extra: Record<string, unknown> = {}) {
  raise('data-changed', { type, timestamp: Date.now(), ...extra })
  if (type === 'context') raise('factory:data-changed', { event: extra.event || type })
}

type DataChangedListener = (type: DataChangedType, detail: DataChangedEvent) => void

/**
 * Calls the listener on every change; twice for "context", which raises two events. Returns a function that
 * unsubscribes it.
 */
export function onDataChanged(listener: DataChangedListener): () => void {
  const onChange = (event: Event) => {
    const { detail } = event as CustomEvent<DataChangedEvent>
    listener(detail.type, detail)
  }
  const onFactoryChange = (event: Event) => {
    const { detail } = event as CustomEvent<object>
    listener('context', { type: 'context', timestamp: Date.now(), ...detail })
  }
  window.addEventListener('data-changed', onChange)
  window.addEventListener('factory:data-changed', onFactoryChange)
  return () => {
    window.removeEventListener('data-changed', onChange)
    window.removeEventListener('factory:data-changed', onFactoryChange)
  }
}
