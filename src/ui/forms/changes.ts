type Values = Record<string, unknown>

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/** What of `now` differs from `before`. A list counts as one value, and what was emptied is sent as null: left out, it would stay. */
export const changedIn = <T extends object>(before: T, now: T): Partial<T> =>
  Object.fromEntries(
    Object.entries(now)
      .filter(([name, value]) => !isSame(value, (before as Values)[name]))
      .map(([name, value]) => [name, value ?? null]),
  ) as Partial<T>

export const pick = (values: unknown, names: string[]): Values =>
  Object.fromEntries(
    names.filter((name) => name in Object(values)).map((name) => [name, (values as Values)[name]]),
  )
