import { computed, reactive, ref } from 'vue'
import { serviceNow } from '@/core/clock'
import { nowLocalInputValue, readDate } from '@/core/format/dates'
import { toast } from '@/ui/overlays/toast'
import { shiftLabel } from './shiftLabels'
import { formatShiftRange, loadShiftDefinitions, resolveShiftByTime } from './shifts'

/**
 * Date, time and shift of the work, empty until `startNow` is called. The shift follows from the time unless
 * the user chooses one.
 */
export function useWorkMoment() {
  /** YYYY-MM-DDTHH:mm */
  const work_time = ref('')
  const work_date = computed(() => work_time.value.slice(0, 10))
  const shift = ref('')
  const definitions = ref(loadShiftDefinitions())
  let isShiftChosen = false

  const workDateTimeText = computed(() => {
    const moment = readDate(work_time.value)
    if (!moment) return '请选择'
    return `${moment.getMonth() + 1}月${moment.getDate()}日 ${work_time.value.slice(11)}`
  })
  const shiftOptions = computed(() =>
    definitions.value.map((each) => ({
      value: each.code,
      title: each.name,
      subtitle: formatShiftRange(each),
    })),
  )
  const shiftText = computed(
    () =>
      shiftOptions.value.find((option) => option.value === shift.value)?.title ||
      shiftLabel(shift.value) ||
      '白班',
  )

  function resolveShift() {
    if (!isShiftChosen) shift.value = resolveShiftByTime(readDate(work_time.value))
  }

  function setMoment(moment: string) {
    work_time.value = moment
    resolveShift()
  }

  return reactive({
    work_time,
    work_date,
    shift,
    workDateTimeText,
    shiftOptions,
    shiftText,
    /** Starts a new entry at the current time, with the current list of shifts. */
    startNow() {
      isShiftChosen = false
      definitions.value = loadShiftDefinitions()
      setMoment(nowLocalInputValue())
    },
    /** Sets the time of the work. For a time in the future, shows an error and returns false. */
    confirmWorkDateTime(moment: string): boolean {
      if ((readDate(moment)?.getTime() ?? Infinity) > serviceNow()) {
        toast.fail('不能选择未来时间')
        return false
      }
      setMoment(moment)
      return true
    },
    /** Date, time and shift, as fields of a record. */
    recordFields: () => ({ work_date: work_date.value, shift: shift.value, work_time: work_time.value }),
    selectShift(code: string) {
      shift.value = code
      isShiftChosen = true
    },
  })
}
export type WorkMoment = ReturnType<typeof useWorkMoment>
