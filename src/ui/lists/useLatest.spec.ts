/*
 * Follows one `useLatest` through a missing query, a response, a failed reload and a change of
 * query. The loader stores the resolvers of each request under its month, so the test decides when
 * and in which order responses arrive.
 */
import { expect, it } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { useLatest } from './useLatest'

it('clears the data for a new query, and ignores a late response to the old one', async () => {
  const month = ref<string | undefined>()
  const answers = new Map<string, { resolve: (text: string) => void; reject: (failure: Error) => void }>()
  const scope = effectScope()
  const report = scope.run(() =>
    useLatest(
      month,
      (month) => new Promise<string>((resolve, reject) => answers.set(month, { resolve, reject })),
    ),
  )!
  const settled = () => new Promise((resolve) => setTimeout(resolve))
  expect(report.loading).toBe(false)

  month.value = '02'
  await nextTick()
  answers.get('02')!.resolve('二月')
  await settled()
  expect(report.data).toBe('二月')

  // This request replaces the stored resolvers for the same month, so the rejection below concerns
  // the reload and not the first load.
  void report.reload()
  answers.get('02')!.reject(new Error('网络错误'))
  await settled()
  expect([report.data, String(report.error)]).toEqual(['二月', 'Error: 网络错误'])

  void report.reload()
  const late = answers.get('02')!
  month.value = '03'
  await nextTick()
  expect([report.data, report.error, report.loading]).toEqual([undefined, undefined, true])
  answers.get('03')!.resolve('三月')
  // Answered last, but its request id is no longer the latest, so March stays.
  late.resolve('二月')
  await settled()
  expect(report.data).toBe('三月')
  scope.stop()
})
