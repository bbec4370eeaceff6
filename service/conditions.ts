/** A condition for a field other than equality, for queries: `{ work_date: since('2027-01-01') }`. */
export class Condition {
  constructor(
    /** Returns the SQL for a field, with "?" for each value. */
    readonly test: (field: string) => string,
    readonly values: unknown[],
  ) {}
}

const compared = (test: string, ...values: unknown[]) => new Condition((field) => `${field} ${test}`, values)

/** At least this date, time or id. */
export const since = (least: string | number) => compared('>= ?', least)
/** At most this date, time or id. A date alone excludes the times on that day. */
export const until = (most: string | number) => compared('<= ?', most)
/** From the first value to the second, both included as in `since` and `until`. */
export const between = (least: string | number, most: string | number) =>
  compared('BETWEEN ? AND ?', least, most)

/** All dates and times within a year ("2027") or a month ("2027-01"). */
export const within = (period: string) => between(period, `${period}-99`)

export const below = (limit: number) => compared('< ?', limit)
export const above = (limit: number) => compared('> ?', limit)
/** Any other value, or none. `not(null)` selects rows that have a value. */
export const not = (value: string | number | null) => compared('IS NOT ?', value)
/** Equals one of the values. Without values, no row matches. */
export const oneOf = (values: Iterable<unknown>) =>
  compared('IN (SELECT value FROM json_each(?))', JSON.stringify([...values]))

/** Equals a query parameter, whether the field contains it as text or as a number. */
export const equalsParameter = (value: string) =>
  oneOf([value, ...(Number(value) || value === '0' ? [Number(value)] : [])])

/** Contains the text, ignoring case. */
export const containsText = (word: string) =>
  new Condition((field) => `instr(lower(${field}), ?)`, [word.trim().toLowerCase()])

/** Removes undefined conditions, so that they don't filter. `null` still selects rows without a value. */
export const definedOnly = <T extends object>(where: T) =>
  Object.fromEntries(Object.entries(where).filter(([, value]) => value !== undefined)) as Partial<T>
