import type { WriteOptions } from '@/core/http/client'

/**
 * Sends one request after another, one for each item, each with its own idempotency key. If some fail, the
 * others are still sent, and the first error is thrown at the end.
 */
export async function createOneByOne<Item>(
  items: readonly Item[],
  options: WriteOptions,
  make: (item: Item, options: WriteOptions) => Promise<unknown>,
) {
  const failures: unknown[] = []
  for (const [place, item] of items.entries())
    await make(item, { ...options, idempotencyKey: `${options.idempotencyKey}:${place}` }).catch((failure) =>
      failures.push(failure),
    )
  if (failures.length) throw failures[0]
}
