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
  at: number
  /** Why it doesn't go out by itself any more: a person has to see to it, in the list of unsent writes. */
  stuck?: string
  /** As it is stored, for a list of several kinds. */
  write: OutboxItem
}

/** Where a person sees to what is stuck. */
export const useUnsentPath = () =>
  useRoute().path.startsWith('/factory') ? '/factory/outbox-pending' : '/outbox-pending'

/** What is sent for the first time is as good as booked; what has waited stays in sight while it is tried again. */
const isFirstTry = ({ status, retries }: OutboxItem) => status === 'syncing' && !retries

/**
 * What was entered under that name ("independent.payment") and waits on this phone to be booked, the newest first. Its
 * list shows it, and what the next entry may take is less by it. `at` tells when it was entered, `url` for what. With `refused`, what the
 * service said no to stands there as well, until somebody has seen to it.
 */
export function useWaitingWrites<Body extends object>(domain: string | RegExp, { refused = false } = {}) {
  const waiting = shallowRef<(Body & Waiting)[]>([])
  const isMeant = (item: OutboxItem) =>
    typeof domain === 'string' ? item.domain === domain : domain.test(item.domain)
  async function look() {
    const items = await listOutboxItems().catch(() => [])
    waiting.value = items
      .filter((item) => isMeant(item) && !isFirstTry(item))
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
  onScopeDispose(subscribeOutbox(({ item }) => void (item && isMeant(item) && look())))
  void look()
  return waiting
}

/** Which rows wait on this phone to be deleted under that name ("sales.reverse"): their list says so. */
export function useWaitingDeletions(domain: string) {
  const waiting = useWaitingWrites(domain)
  const ids = computed(() => new Set(waiting.value.map(({ url }) => url.split('/').at(-1))))
  return (row: object) => ids.value.has(String((row as { id?: unknown }).id))
}

/**
 * A row as the edits of it will leave it that wait on this phone under that name ("bookkeeping.transactions.update"); its
 * list marks it.
 */
export function useWaitingEdits(domain: string) {
  const edits = useWaitingWrites(domain)
  return <Row extends { id: unknown }>(row: Row): Row & { isKept?: boolean } => {
    const ofRow = edits.value.filter(({ url }) => url.split('/').at(-1) === String(row.id))
    if (!ofRow.length) return row
    const changes = ofRow.map(({ write }) => changesOfEdit(write.payload.data)).reverse()
    return Object.assign({ ...row, isKept: true }, ...changes) as Row & { isKept: boolean }
  }
}

/** Without what stands in the list already: there only the answer got lost. */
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
