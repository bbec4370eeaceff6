/** Whether a value is an object, and not a list. */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  value !== null && typeof value === 'object' && !Array.isArray(value)

/**
 * Wraps a row, as last loaded, into `{ expected_snapshot }`, by which the service detects conflicts. Returns
 * `{}` without a row.
 */
export const expectedSnapshotOf = (snapshot?: unknown) =>
  isRecord(snapshot) ? { expected_snapshot: snapshot } : {}
