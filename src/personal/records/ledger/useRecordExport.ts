/*
 * Passes the month's records and the user's data to the workbook exporter and replaces the loading
 * toast with the outcome.
 */
import type { IndependentWorkRecord } from '@/core/records/independent'
import { useUserStore } from '@/core/stores/user'
import { toast } from '@/ui/overlays/toast'
import { exportRecordsExcel } from '../exports/recordList'

/** Saves the month that is shown as a workbook, once at a time. */
export function useRecordExport() {
  const user = useUserStore()
  let busy = false

  return async (monthKey: string, records: readonly IndependentWorkRecord[]) => {
    if (busy) return
    busy = true
    toast.loading('正在导出')
    // '2027-01' gives 2027 and 1. The zeros stand in only for missing parts, not for NaN.
    const [year = 0, month = 0] = monthKey.split('-').map(Number)
    const { isFixedWage: isFixed, userInfo } = user
    try {
      // A falsy result counts neither as success nor as failure.
      if (await exportRecordsExcel({ records, isFixed, year, month, userInfo })) toast.success('Excel已下载')
      else toast.clear()
    } catch (failure) {
      console.warn('导出失败', failure)
      toast.fail('导出失败，请重试')
    } finally {
      busy = false
    }
  }
}
