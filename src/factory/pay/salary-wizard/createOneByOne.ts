import type { WriteOptions } from '@/core/http/client'

/**
 * Makes one after the other, each under a key of its own. What fails costs none of the others, and is told at the end.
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
