/** A "no" that the asker can act on. Thrown anywhere in a handler; nothing the handler wrote is kept. */
export class Refusal extends Error {
  constructor(
    readonly status: 400 | 401 | 403 | 404 | 409 | 410 | 413 | 429 | 501,
    message: string,
    readonly more: { code?: number | string; data?: unknown; error?: string } = {},
  ) {
    super(message)
  }
}

export function refuse(message: string, status: Refusal['status'] = 400): never {
  throw new Refusal(status, message)
}

/** Somebody changed the row since the asker last saw it. */
export function conflict(server: object, client: object, message = '数据已被他人修改，请刷新后重试'): never {
  throw new Refusal(409, message, { code: 'CONFLICT', data: { code: 'CONFLICT', server, client } })
}

export function featureDisabled(capability: string): never {
  throw new Refusal(403, '该功能暂未开放', { error: 'FEATURE_DISABLED', data: { capability } })
}

const plain = (value: unknown) =>
  value == null ? '' : typeof value === 'boolean' ? String(Number(value)) : String(value)

/** Refuses a change made on the ground of an outdated row: every field the asker saw must still hold. */
export function checkSnapshot(row: object, expected: unknown) {
  if (!expected || typeof expected !== 'object') return
  const stored = row as Record<string, unknown>
  const same = Object.entries(expected).every(([field, seen]) =>
    typeof stored[field] === 'number' && plain(seen) !== ''
      ? Number(seen) === stored[field]
      : typeof seen === 'object' && seen !== null
        ? JSON.stringify(seen) === JSON.stringify(stored[field])
        : plain(seen) === plain(stored[field]),
  )
  if (!same) conflict(row, expected)
}
