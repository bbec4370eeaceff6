import { type MaybeRefOrGetter, toValue } from 'vue'

/**
 * Reads the arguments of a loader: `(load, more)` or `(query, load, more)`. The result is the same for both:
 * without a query, `query` returns true, and `load` ignores its first argument.
 */
export function readLoaderArguments<Load, More>(args: unknown[]) {
  const hasQuery = typeof args[1] === 'function'
  const [query, load, more] = hasQuery ? args : [true, args[0], args[1]]
  const withoutQuery = (_: unknown, ...rest: unknown[]) => (load as (...rest: unknown[]) => unknown)(...rest)
  return {
    query: () => toValue(query as MaybeRefOrGetter<unknown>),
    load: (hasQuery ? load : withoutQuery) as Load,
    more: more as More | undefined,
  }
}
