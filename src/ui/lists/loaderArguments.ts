import { type MaybeRefOrGetter, toValue } from 'vue'

/**
 * Reads the arguments of a loader: `(load, more)` or `(query, load, more)`. A query may be a function too, so
 * the second argument decides which form it is.
 */
export function readLoaderArguments<Load, More>(given: unknown[]) {
  const isAsked = typeof given[1] === 'function'
  const [question, load, more] = isAsked ? given : [true, given[0], given[1]]
  const unasked = (_: unknown, ...rest: unknown[]) => (load as (...rest: unknown[]) => unknown)(...rest)
  return {
    question: () => toValue(question as MaybeRefOrGetter<unknown>),
    load: (isAsked ? load : unasked) as Load,
    more: more as More | undefined,
  }
}
