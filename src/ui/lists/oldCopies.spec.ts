/*
 * Checks which failures of a loader reach `unreportedFailure`, and that they leave it after a
 * successful reload or when the loader's scope ends. The state is shared by the whole module, so
 * each case has to stop its scope.
 */
import { expect, it } from 'vitest'
import { effectScope } from 'vue'
import { ApiError } from '@/core/http/errors'
import { reloadOutdated, unreportedFailure, useFailureShownInPlace } from './oldCopies'
import { useLatest } from './useLatest'

const NO_LINE = new ApiError('网络错误', { isTransportError: true })
const REFUSED = new ApiError('没有权限', { httpStatus: 403 })

it.each([
  ['missing without a message on the page', NO_LINE, false, true],
  ['missing with a message in its place', NO_LINE, true, false],
  ['refused to this user', REFUSED, false, false],
])('reports content to the frame only if needed: %s', async (_, failure, isShownInPlace, isMissing) => {
  // The loader calls whatever `response` holds at that moment, so later steps can swap the
  // outcome.
  let response = () => Promise.reject<string>(failure)
  const scope = effectScope()
  const loaded = scope.run(() => {
    const loaded = useLatest(() => response())
    if (isShownInPlace) useFailureShownInPlace(() => [loaded.error])
    return loaded
  })!
  await new Promise((resolve) => setTimeout(resolve))
  expect([loaded.error, unreportedFailure.value]).toEqual([failure, isMissing ? failure : undefined])

  if (isMissing) {
    response = async () => '账本'
    // Reaches this loader only because its failure is registered; once it has succeeded, the entry
    // is gone, and the next reload has to be called directly.
    await reloadOutdated()
    expect([loaded.data, unreportedFailure.value]).toEqual(['账本', undefined])
    response = () => Promise.reject(failure)
    await loaded.reload()
    // The loaded data stays.
    expect([loaded.data, unreportedFailure.value]).toEqual(['账本', undefined])
  }
  scope.stop()
  expect(unreportedFailure.value).toBeUndefined()
})
