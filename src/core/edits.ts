type Values = Record<string, unknown>

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/** What of `now` differs from `before`; a list counts as one value. */
export const changedFields = <T extends object>(before: T, now: T): Partial<T> =>
  Object.fromEntries(
    Object.entries(now).filter(([name, value]) => !isSame(value, (before as Values)[name])),
  ) as Partial<T>

export const pick = (values: unknown, names: string[]): Values =>
  Object.fromEntries(
    names.filter((name) => name in Object(values)).map((name) => [name, (values as Values)[name]]),
  )

/** The reason of an edit is no change by itself. */
export const isReason = (name: string) => name.endsWith('reason')

/** An edit as it is sent: the whole body, and what stood in the changed fields. */
export type Edit<Body> = Body & { expected_snapshot: object }

/** `row` holds the former values as the service returned them, which may write them otherwise than a body. */
function withFormer<Body extends object>(
  now: Body,
  names: string[],
  before: object,
  row: unknown,
): Edit<Body> {
  const former: Values = { ...before, ...Object(row) }
  return { ...now, expected_snapshot: Object.fromEntries(names.map((name) => [name, former[name] ?? null])) }
}

/** The edit that makes one body of another; nothing when both say the same. */
export function editOf<Body extends object>(before: Body, now: Body, row?: unknown): Edit<Body> | undefined {
  const changed = Object.entries(changedFields(before, now))
    .filter(([name, value]) => value !== undefined && !isReason(name))
    .map(([name]) => name)
  return changed.length ? withFormer(now, changed, before, row) : undefined
}

/** An edit of some fields only; the others go along as they are. */
export const withChanges = <Body extends object, Changes extends object>(
  body: Body,
  changes: Changes,
  row: object,
) => withFormer({ ...body, ...changes }, Object.keys(changes), body, row)

/**
 * The edit, with these fields only where it changes them. Not everybody who may edit the row may change them, and a service
 * that ignores `expected_snapshot` would also write an old value over a newer one.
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
 * The fields that an edit changes: those whose former values it names, and its reason. An edit that names none changes all
 * that it holds, such as one that an earlier version has left on the phone.
 */
export function changesOfEdit(edit: unknown): Values {
  const { expected_snapshot: seen, ...body } = Object(edit) as Values
  const names = Object.keys(body)
  if (!names.some((name) => name in Object(seen))) return body
  return pick(
    body,
    names.filter((name) => name in Object(seen) || isReason(name)),
  )
}
