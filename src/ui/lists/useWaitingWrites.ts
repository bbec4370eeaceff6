import { computed, onScopeDispose, shallowRef } from 'vue'
import { useRoute } from 'vue-router'
import { changesOfEdit } from '@/core/edits'
import {
  hasUnsettledOutbox,
  isUnfinished,
  isSendable,
  listOutboxItems,
  type OutboxItem,
  subscribeOutbox,
} from '@/core/outbox/outbox'

interface Waiting {
  key: string
  url: string
  /** When it was entered. */
  at: number
  /** Why the write isn't retried any more. The user has to handle it in the list of unsent writes. */
  stuck?: string
  /** The outbox item itself, for lists of several kinds. */
  write: OutboxItem
}

/** Path of the page with all unsent writes, in the layout that the user is in. */
export const useUnsentPath = () =>
  useRoute().path.startsWith('/factory') ? '/factory/outbox-pending' : '/outbox-pending'

/**
 * Whether a write is being sent for the first time. It isn't shown as waiting, because it is usually saved in
 * a moment.
 */
const isFirstTry = ({ status, retries }: OutboxItem) => status === 'syncing' && !retries

/**
 * Writes of an outbox domain ("independent.payment") that wait on this phone, the newest first, but not while
 * they are sent for the first time. Lists show them, and forms subtract them from what is still available.
 * `refused` includes writes that the service refused, until the user has handled them.
 */
export function useWaitingWrites<Body extends object>(domain: string | RegExp, { refused = false } = {}) {
  const waiting = shallowRef<(Body & Waiting)[]>([])
  const isInDomain = (item: OutboxItem) =>
    typeof domain === 'string' ? item.domain === domain : domain.test(item.domain)
  async function load() {
    const items = await listOutboxItems().catch(() => [])
    waiting.value = items
      .filter((item) => isInDomain(item) && !isFirstTry(item))
      .filter((item) => isUnfinished(item) || (refused && hasUnsettledOutbox([item])))
      .sort((a, b) => b.createdAt - a.createdAt)
      .map((item) => ({
        ...(item.payload.data as Body),
        key: item.idempotencyKey,
        url: item.payload.url,
        at: item.enteredAt ?? item.createdAt,
        stuck: isSendable(item) ? undefined : (item.lastError ?? '需处理'),
        write: item,
      }))
  }
  onScopeDispose(subscribeOutbox(({ item }) => void (item && isInDomain(item) && load())))
  void load()
  return waiting
}

/**
 * Returns a function that tells whether a row's deletion waits on this phone, by the outbox domain of
 * deletions ("sales.reverse").
 */
export function useWaitingDeletions(domain: string) {
  const waiting = useWaitingWrites(domain)
  const ids = computed(() => new Set(waiting.value.map(({ url }) => url.split('/').at(-1))))
  return (row: object) => ids.value.has(String((row as { id?: unknown }).id))
}

/**
 * Returns a function that applies the edits of a row that wait on this phone, by outbox domain
 * ("bookkeeping.transactions.update"). Rows with such edits are marked `isKept`.
 */
export function useWaitingEdits(domain: string | RegExp) {
  const edits = useWaitingWrites(domain)
  return <Row extends { id: unknown }>(row: Row): Row & { isKept?: boolean } => {
    const ofRow = edits.value.filter(({ url }) => url.split('/').at(-1) === String(row.id))
    if (!ofRow.length) return row
    const changes = ofRow.map(({ write }) => changesOfEdit(write.payload.data)).reverse()
    return Object.assign({ ...row, isKept: true }, ...changes) as Row & { isKept: boolean }
  }
}

/**
 * Like `useWaitingWrites`, but without writes that the loaded list (`booked`) already contains: only the
 * response to them was lost.
 */
export function useUnbookedWrites<Body extends object>(
  domain: string | RegExp,
  booked: () => { idempotency_key?: string }[] | undefined,
  options?: { refused?: boolean },
) {
  const waiting = useWaitingWrites<Body>(domain, options)
  return computed(() =>
    waiting.value.filter(({ key }) => !booked()?.some(({ idempotency_key }) => idempotency_key === key)),
  )
}
