type Values = Record<string, unknown>

/** Whether two values are written the same. */
export const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

const meaningOf = (value: unknown): string =>
  Array.isArray(value)
    ? value.map(meaningOf).sort().join()
    : typeof value === 'object' && value
      ? meaningOf(Object.entries(value).map(([name, each]) => `${name}:${meaningOf(each)}`))
      : String(typeof value === 'boolean' ? Number(value) : (value ?? ''))
          .replace(/^(-?\d+)(\.\d*[1-9])?\.?0*$/, '$1$2')
          .replace(/^(\d{4}-\d\d-\d\d)[T ]00:00(:00.*)?$/, '$1')

/**
 * Whether two values mean the same although a service or a form writes them differently: "200.00" and 200,
 * "1" and true, nothing and an empty text, a day with and without midnight, a list in another order.
 */
export const isSameValue = (one: unknown, other: unknown) => meaningOf(one) === meaningOf(other)

/** The fields of `now` that differ from `before`. Lists are compared as a whole. */
export const changedFields = <T extends object>(before: T, now: T): Partial<T> =>
  Object.fromEntries(
    Object.entries(now).filter(([name, value]) => !isSame(value, (before as Values)[name])),
  ) as Partial<T>

/** The given fields of an object, without those that it lacks. */
export const pick = (values: unknown, names: string[]): Values =>
  Object.fromEntries(
    names.filter((name) => name in Object(values)).map((name) => [name, (values as Values)[name]]),
  )

/** Whether a field holds the reason for an edit, which is no change by itself. */
export const isReason = (name: string) => name.endsWith('reason')

/** An edit as it is sent: the whole body, with the former values of the changed fields. */
export type Edit<Body> = Body & { expected_snapshot: object }

/**
 * Adds the former values of the given fields. They are taken from `row`, as the service returned it, because
 * a form may write them differently.
 */
function withFormer<Body extends object>(
  now: Body,
  names: string[],
  before: object,
  row: unknown,
): Edit<Body> {
  const former: Values = { ...before, ...Object(row) }
  return { ...now, expected_snapshot: Object.fromEntries(names.map((name) => [name, former[name] ?? null])) }
}

/**
 * The edit from one body to another; undefined if nothing or only the reason has changed. The former values
 * are taken from `row`, the record as the service returned it, if it is given.
 */
export function editOf<Body extends object>(before: Body, now: Body, row?: unknown): Edit<Body> | undefined {
  const changed = Object.entries(changedFields(before, now))
    .filter(([name, value]) => value !== undefined && !isReason(name))
    .map(([name]) => name)
  return changed.length ? withFormer(now, changed, before, row) : undefined
}

/** An edit that changes only the given fields of a body. */
export const withChanges = <Body extends object, Changes extends object>(
  body: Body,
  changes: Changes,
  row: object,
) => withFormer({ ...body, ...changes }, Object.keys(changes), body, row)

/**
 * Removes the given fields from an edit unless it changes them. Not everyone who may edit the row may change
 * these fields, and a service that ignores `expected_snapshot` would overwrite newer values with old ones.
 */
export const onlyIfChanged = <Sent extends { expected_snapshot: object }>(
  edit: Sent,
  ...fields: (keyof Sent)[]
) =>
  Object.fromEntries(
    Object.entries(edit).filter(
      ([name]) => name in edit.expected_snapshot || !fields.includes(name as keyof Sent),
    ),
  ) as Sent

/**
 * The fields that an edit changes, and its reason. Without `expected_snapshot`, as in edits stored by earlier
 * versions, these are all of its fields.
 */
export function changesOfEdit(edit: unknown): Values {
  const { expected_snapshot: formerFields, ...body } = Object(edit) as Values
  const names = Object.keys(body)
  if (!names.some((name) => name in Object(formerFields))) return body
  return pick(
    body,
    names.filter((name) => name in Object(formerFields) || isReason(name)),
  )
}

/** Fields of requests that have another name in the row that the user loaded. */
const NAMES_IN_ROW: Record<string, string> = { price: 'unit_price', contactPerson: 'contact_person' }
/** The value in a row of a field that is named as in requests. */
export const valueInRow = (row: object, name: string) =>
  (row as Values)[name in row ? name : (NAMES_IN_ROW[name] ?? name)]

/** The row (`server`) without values that come from the given edits of the user. */
export function withoutOwnValues(server: object, ownEdits: unknown[]): Values {
  const own = ownEdits.flatMap((edit) => Object.entries(changesOfEdit(edit)))
  const isOwn = ([name, value]: [string, unknown]) =>
    own.some(([sent, to]) => (sent === name || NAMES_IN_ROW[sent] === name) && isSameValue(to, value))
  return Object.fromEntries(Object.entries(server).filter((field) => !isOwn(field)))
}

/**
 * The edit with the service's current values (`server`) as its former ones, if it conflicts only with the
 * user's own earlier edits, which may have been saved although their responses were lost.
 */
export function withoutOwnConflict<Sent>(edit: Sent, server: unknown, ownEdits: unknown[]): Sent | undefined {
  const { expected_snapshot: seen } = Object(edit) as { expected_snapshot?: object }
  const now = Object.fromEntries(
    Object.keys(Object(seen) as Values).map((name) => [name, valueInRow(Object(server) as Values, name)]),
  )
  const changed = Object.entries(Object(seen) as Values)
    .filter(([name, value]) => now[name] !== undefined && !isSameValue(now[name], value))
    .map(([name]) => name)
  // The values after and before each own edit, which may be saved or not.
  const ownValues = ownEdits.flatMap((own) => [changesOfEdit(own), Object(own).expected_snapshot as Values])
  // A wage that was ended with 0 may be returned as null.
  const isOwn = (name: string) =>
    ownValues.some((values) => name in Object(values) && isSameValue(values[name] || null, now[name] || null))
  return changed.length && changed.every(isOwn)
    ? { ...edit, expected_snapshot: { ...seen, ...pick(now, changed) } }
    : undefined
}
