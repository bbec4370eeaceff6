import type { WriteOptions } from '@/core/http/client'

/**
 * Saves items one after another, each with an idempotency key for its place in the list. If some fail, the
 * others are still saved, and the first error is thrown at the end.
 */
export async function saveOneByOne<Item>(
  items: readonly Item[],
  options: WriteOptions,
  save: (item: Item, options: WriteOptions) => Promise<unknown>,
) {
  const failures: unknown[] = []
  for (const [place, item] of items.entries())
    await save(item, { ...options, idempotencyKey: `${options.idempotencyKey}:${place}` }).catch((failure) =>
      failures.push(failure),
    )
  if (failures.length) throw failures[0]
}
