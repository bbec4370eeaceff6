import { isSameValue, valueInRow } from '../src/core/edits'

/**
 * An error response with a message for the user. If a handler throws it, all its changes are rolled back.
 */
export class Refusal extends Error {
  constructor(
    readonly status: 400 | 401 | 403 | 404 | 409 | 410 | 413 | 429 | 501,
    message: string,
    readonly more: { code?: number | string; data?: unknown; error?: string } = {},
  ) {
    super(message)
  }
}

/** Stops the request with an error message for the user. */
export function refuse(message: string, status: Refusal['status'] = 400): never {
  throw new Refusal(status, message)
}

/**
 * Refuses a change because another user has changed the row since it was loaded. The response contains the
 * current row (`server`) and the client's values (`client`).
 */
export function conflict(server: object, client: object, message = '数据已被他人修改，请刷新后重试'): never {
  throw new Refusal(409, message, { code: 'CONFLICT', data: { code: 'CONFLICT', server, client } })
}

/** Refuses a request because its feature is switched off. */
export function featureDisabled(capability: string): never {
  throw new Refusal(403, '该功能暂未开放', { error: 'FEATURE_DISABLED', data: { capability } })
}

/**
 * Refuses a change that is based on an outdated row. Each field in `expected` must still have its value, or
 * already have the one that an edit (`wanted`) gives it. Without `expected`, nothing is checked.
 */
export function checkSnapshot(row: object, expected: unknown, wanted: Record<string, unknown> = {}) {
  if (!expected || typeof expected !== 'object') return
  const holds = ([field, seen]: [string, unknown]) => {
    const value = valueInRow(row, field)
    return isSameValue(value, seen) || (field in wanted && isSameValue(value, wanted[field]))
  }
  if (!Object.entries(expected).every(holds)) conflict(row, expected)
}
