export const isRecord = (value: unknown): value is Record<string, unknown> =>
  value !== null && typeof value === 'object' && !Array.isArray(value)

/**
 * The field that sends the row as last loaded, by which the service detects conflicts; empty without a row.
 */
export const expectedSnapshotOf = (snapshot?: unknown) =>
  isRecord(snapshot) ? { expected_snapshot: snapshot } : {}
