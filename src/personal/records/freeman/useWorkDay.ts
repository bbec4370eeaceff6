import { computed, reactive, ref } from 'vue'
import { independentApi } from '@/core/api/independent'
import { formatDateTimeChinese, nowLocalInputValue, shortDayText, todayIsoDate } from '@/core/format/dates'
import { readList } from '@/core/http/readList'
import type { IndependentWorkRecord } from '@/core/model/independent'
import { nextWorkDay } from './nextWorkDay'

/**
 * Date and time of the work, at first the current time. `followLastEntry` moves it to the day after the last
 * record, if that record is from before today and the user hasn't chosen a time.
 */
export function useWorkDay() {
  /** YYYY-MM-DDTHH:mm */
  const work_time = ref(nowLocalInputValue())
  const movedTo = ref('')
  const hint = ref('')
  let keepsDay = false

  return reactive({
    work_time,
    work_date: computed(() => work_time.value.slice(0, 10)),
    text: computed(() => formatDateTimeChinese(work_time.value)),
    hint,

    /** Stops `followLastEntry` from moving the day, because an entry was submitted with it. */
    keepDay() {
      keepsDay = true
    },

    choose(moment: string): boolean {
      keepsDay = true
      if (moment.slice(0, 10) !== movedTo.value) hint.value = ''
      work_time.value = moment
      return true
    },

    async followLastEntry() {
      const response = await independentApi.getRecords({ page: 1, pageSize: 1 }).catch(() => undefined)
      const last = readList<IndependentWorkRecord>(response)[0]?.work_date
      const next = nextWorkDay(last, todayIsoDate())
      if (!next || keepsDay) return
      movedTo.value = next
      work_time.value = next + work_time.value.slice(10)
      hint.value = `已自动顺延到 ${shortDayText(next)}（上一笔记的是 ${shortDayText(last)}），可手动改回`
    },
  })
}
