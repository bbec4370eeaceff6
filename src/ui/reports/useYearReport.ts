import { reactive, type Ref, ref, shallowRef, watch } from 'vue'
import type { AnnualExport } from '@/core/model/independentReports'
import { useAddressYear } from '@/ui/choices/useAddressMonth'
import { exportAnnualWorkbook } from '@/ui/exports/annualWorkbook'
import { useLatest } from '@/ui/lists/useLatest'

/**
 * The year that is shown, and its report. A missing report counts as a failure, not as a year without income.
 */
export function useYearReport<Report extends object>(load: (year: number) => Promise<Report>) {
  const year = useAddressYear()
  const report = useLatest(year, async (year) => {
    const response: unknown = await load(year)
    if (response === null || typeof response !== 'object') throw new Error('未获取到年报数据')
    return response as Report
  })
  return { year, report }
}

/**
 * `save` saves the yearly report as a file. It shows no message, but keeps a failure in `error`. It doesn't
 * use `useOnDemand`, which would repeat a failed request later and save a file unexpectedly.
 */
export function useYearExport(year: Ref<number>, load: (year: number) => Promise<AnnualExport>) {
  const error = shallowRef<unknown>()
  const loading = ref(false)
  async function save() {
    const exportedYear = year.value
    loading.value = true
    try {
      await exportAnnualWorkbook(await load(exportedYear))
      error.value = undefined
    } catch (failure) {
      if (exportedYear === year.value) error.value = failure
    } finally {
      loading.value = false
    }
  }
  watch(year, () => (error.value = undefined))
  return reactive({ error, loading, save })
}
