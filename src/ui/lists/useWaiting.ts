import { computed, onScopeDispose, shallowRef } from 'vue'
import { isOpen, listOutboxItems, subscribeOutbox } from '@/core/outbox/outbox'

/**
 * What was entered under that name ("independent.payment") and waits on this phone to be booked, the newest first. Its
 * list shows it, and what the next entry may take is less by it. `at` tells when it was entered, `url` for what.
 */
export function useWaiting<Body extends object>(domain: string) {
  const waiting = shallowRef<(Body & { key: string; url: string; at: number })[]>([])
  async function look() {
    const items = await listOutboxItems().catch(() => [])
    waiting.value = items
      .filter((item) => item.domain === domain && item.status !== 'syncing' && isOpen(item))
      .sort((a, b) => b.createdAt - a.createdAt)
      .map(({ idempotencyKey: key, payload, enteredAt, createdAt }) => ({
        ...(payload.data as Body),
        key,
        url: payload.url,
        at: enteredAt ?? createdAt,
      }))
  }
  onScopeDispose(subscribeOutbox(({ item }) => void (item?.domain === domain && look())))
  void look()
  return waiting
}

/** Without what stands in the list already: there only the answer got lost. */
export function useUnbooked<Body extends object>(
  domain: string,
  booked: () => { idempotency_key?: string }[] | undefined,
) {
  const waiting = useWaiting<Body>(domain)
  return computed(() =>
    waiting.value.filter(({ key }) => !booked()?.some(({ idempotency_key }) => idempotency_key === key)),
  )
}
