import { ref } from 'vue'
import { useLatest } from '@/ui/lists/useLatest'

/** The year that is shown, and its report. An answer without one is a failure, not a year without income. */
export function useYearReport<Report extends object>(load: (year: number) => Promise<Report>) {
  const year = ref(new Date().getFullYear())
  const report = useLatest(year, async (year) => {
    const answer: unknown = await load(year)
    if (answer === null || typeof answer !== 'object') throw new Error('未获取到年报数据')
    return answer as Report
  })
  return { year, report }
}
