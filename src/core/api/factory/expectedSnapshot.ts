/** Whether a value is an object, and not a list. */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  value !== null && typeof value === 'object' && !Array.isArray(value)

/**
 * `{ expected_snapshot }` with the row as last loaded, by which the service detects conflicts; `{}` without a
 * row.
 */
export const expectedSnapshotOf = (snapshot?: unknown) =>
  isRecord(snapshot) ? { expected_snapshot: snapshot } : {}
