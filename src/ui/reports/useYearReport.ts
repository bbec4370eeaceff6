import { type Ref, watch } from 'vue'
import type { AnnualExport } from '@/core/model/independentReports'
import { useAddressYear } from '@/ui/choices/useAddressMonth'
import { exportAnnualWorkbook } from '@/ui/exports/annualWorkbook'
import { useToldInPlace } from '@/ui/lists/oldCopies'
import { useLatest, useOnDemand } from '@/ui/lists/useLatest'

/** The year that is shown, and its report. An answer without one is a failure, not a year without income. */
export function useYearReport<Report extends object>(load: (year: number) => Promise<Report>) {
  const year = useAddressYear()
  const report = useLatest(year, async (year) => {
    const answer: unknown = await load(year)
    if (answer === null || typeof answer !== 'object') throw new Error('未获取到年报数据')
    return answer as Report
  })
  return { year, report }
}

/** The year as a file, once somebody asks for it (`reload`). Why there is none is said of that year only. */
export function useYearExport(year: Ref<number>, describe: (year: number) => Promise<AnnualExport>) {
  const exported = useOnDemand(async () => exportAnnualWorkbook(await describe(year.value)))
  useToldInPlace(() => [exported.error])
  watch(year, exported.forget)
  return exported
}
