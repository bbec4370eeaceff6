export const isRecord = (value: unknown): value is Record<string, unknown> =>
  value !== null && typeof value === 'object' && !Array.isArray(value)

/** What the client last saw of a row; left out where the caller has no row to show. */
export const expectedSnapshotOf = (snapshot?: unknown) =>
  isRecord(snapshot) ? { expected_snapshot: snapshot } : {}
