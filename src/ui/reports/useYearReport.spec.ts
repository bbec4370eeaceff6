/*
 * Runs the yearly export with a mocked loader, to check when a request goes out and how long its
 * failure is kept.
 */
import { expect, it, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { reloadOutdated } from '@/ui/lists/oldCopies'
import { useYearExport } from './useYearReport'

/**
 * A timeout fires only after the pending microtasks, so Vue's watchers have run by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))

it('saves a file only on request, and hides the error after the year was changed', async () => {
  const load = vi.fn<(year: number) => Promise<object>>(async () => ({ sheets: [] }))
  const year = ref(2026)
  const exported = effectScope().run(() => useYearExport(year, load))!
  await settled()
  expect(load).not.toHaveBeenCalled()
  await exported.save()
  // A report without sheets fails in the export, and `save` keeps that failure instead of throwing
  // it.
  expect(exported.error).toEqual(new Error('没有可导出的数据'))
  // When the connection returns, only the data of visible pages is loaded again.
  await reloadOutdated()
  expect(load).toHaveBeenCalledOnce()
  year.value = 2025
  await settled()
  expect(exported.error).toBeUndefined()
})
