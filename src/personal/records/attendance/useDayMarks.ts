import { reactive } from 'vue'
import { independentApi } from '@/core/api/independent'
import type { AttendanceMonth, DayMark } from '@/core/model/independent'
import type { Loaded } from '@/ui/lists/useLatest'
import { showFailure } from '@/ui/forms/keptWrite'
import { toast } from '@/ui/overlays/toast'

/**
 * Marks days as worked, rest or leave, or removes their marks. Each change appears at once, and is undone if
 * the service rejects it.
 */
export function useDayMarks(month: Loaded<AttendanceMonth>) {
  const underway = reactive(new Map<string, DayMark | undefined>())

  const markOf = (date: string) =>
    underway.has(date)
      ? underway.get(date)
      : month.data?.logs?.find(({ work_date }) => work_date === date)?.status

  /** Without a status, the mark is deleted. */
  async function mark(date: string, status?: DayMark) {
    underway.set(date, status)
    try {
      await (status
        ? independentApi.saveAttendanceLog({ work_date: date, status, note: '' }, { quiet: true })
        : independentApi.deleteAttendanceLog(date, { quiet: true }))
      show(date, status)
      toast.success('已保存')
    } catch (failure) {
      if (showFailure(failure, '操作失败')) show(date, status)
      else void month.reload?.()
    } finally {
      underway.delete(date)
    }
  }

  function show(date: string, status?: DayMark) {
    const others = (month.data?.logs ?? []).filter(({ work_date }) => work_date !== date)
    const logs = status ? [...others, { work_date: date, status }] : others
    if (month.data) month.data = { ...month.data, logs }
  }
  return { mark, markOf, isUnderway: (date: string) => underway.has(date) }
}
