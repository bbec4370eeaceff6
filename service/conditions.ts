/** What a field has to be, where no plain value tells: `{ work_date: since('2027-01-01') }`. */
export class Condition {
  constructor(
    /** With "?" for each value. */
    readonly test: (field: string) => string,
    readonly values: unknown[],
  ) {}
}

const compared = (test: string, ...values: unknown[]) => new Condition((field) => `${field} ${test}`, values)

/** Days, moments and ids, the bound included. */
export const since = (least: string | number) => compared('>= ?', least)
export const until = (most: string | number) => compared('<= ?', most)
export const between = (least: string | number, most: string | number) =>
  compared('BETWEEN ? AND ?', least, most)

/** Every day or moment of a "2027" or a "2027-01". */
export const within = (period: string) => between(period, `${period}-99`)

export const below = (most: number) => compared('< ?', most)
export const above = (least: number) => compared('> ?', least)
export const not = (value: string | number | null) => compared('IS NOT ?', value)
export const oneOf = (values: Iterable<unknown>) =>
  compared('IN (SELECT value FROM json_each(?))', JSON.stringify([...values]))

/** A value as it stands in an address, where a number is a text as well. */
export const equalsParameter = (value: string) =>
  oneOf([value, ...(Number(value) || value === '0' ? [Number(value)] : [])])

/** Bears the word, whatever the case of its letters. */
export const containsText = (word: string) =>
  new Condition((field) => `instr(lower(${field}), ?)`, [word.trim().toLowerCase()])

/** The conditions that were asked for: what is undefined selects nothing, where `null` selects rows without a value. */
export const definedOnly = <T extends object>(where: T) =>
  Object.fromEntries(Object.entries(where).filter(([, value]) => value !== undefined)) as Partial<T>
