import { type MaybeRefOrGetter, toValue } from 'vue'

/**
 * What a loader was given: `(load, more)` or `(question, load, more)`. A question may be a function, too, so the second
 * place tells.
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
