/*
 * Builds and submits work records for daily, hourly and monthly wages from one shared set of
 * fields. The mode is passed in on submitting, and the pricing functions use it to pick the fields
 * that count. Validation and body both come from `price`, so what is checked is also what is sent.
 */
import { reactive, ref } from 'vue'
import { independentApi } from '@/core/api/independent'
import { fenText } from '@/core/format/money'
import type { NewWorkRecord } from '@/core/model/independent'
import { timeKey } from '@/platform/device/keys'
import { toast } from '@/ui/overlays/toast'
import { useWriteKey } from '@/ui/forms/useWriteKey'
import { rememberPlaceId, rememberRecordMode } from '../recordMemory'
import { blankQuickSalary, priceDay, priceHours, priceMonth, type InputMode } from './quickSalaryEntry'
import type { PopupFrame } from './useRecordForm'

export type QuickMode = 'daily' | 'hourly' | 'monthly'

/**
 * Needs only a date and a time instead of the popup's full moment, so simpler callers can use the
 * form too.
 */
interface Frame extends Omit<PopupFrame, 'moment'> {
  moment: { work_date: string; work_time: string }
  /** How daily wages are entered by default. */
  dailyInputMode?: InputMode
  /** The message after saving. */
  done?: (mode: QuickMode, owedFen: number) => string
}

const bookedText = (mode: QuickMode, owedFen: number) =>
  `${mode === 'daily' ? '日工' : '小时工'}已记录${owedFen > 0 ? ` · 待结算 ${fenText(owedFen)}` : ''}`

/** Form for daily, hourly or monthly wages. */
export function useQuickSalaryForm({ moment, place, faults, submit, close, ...frame }: Frame) {
  const entry = reactive(blankQuickSalary())
  const dailyInputMode = ref<InputMode>(frame.dailyInputMode ?? 'direct')
  const quickInputMode = ref<InputMode>('rate')

  function price(mode: QuickMode) {
    if (mode === 'monthly') return priceMonth(entry)
    return mode === 'daily' ? priceDay(entry, dailyInputMode.value) : priceHours(entry, quickInputMode.value)
  }

  // The priced fields come last and win over the common ones. Monthly records leave the settled
  // flag and the work content undefined, as neither applies to a whole month.
  const bodyOf = (mode: QuickMode): NewWorkRecord => ({
    settlement_mode: mode,
    work_date: moment.work_date,
    work_time: moment.work_time,
    note: '',
    ...place.buildPlacePayload(),
    paid_on_workday: mode === 'monthly' ? undefined : entry.daySettled ? 1 : 0,
    work_content: mode === 'monthly' ? undefined : entry.workContent.trim() || null,
    ...price(mode).fields,
  })
  const key = useWriteKey(() => timeKey('ir-'))

  return reactive({
    entry,
    faults,
    dailyInputMode,
    quickInputMode,

    async handleQuickSalarySubmit(mode: QuickMode): Promise<boolean> {
      const end = await submit({
        wrong: () => price(mode).wrong,
        body: () => bodyOf(mode),
        key,
        // The key travels in the body as well as in the request options, and both must be the
        // same.
        send: (body, options) =>
          independentApi.createRecord({ ...body, idempotency_key: options.idempotencyKey }, options),
        // The inner `close()` is the popup's function, not this method. Monthly pay passes null as
        // the place instead of the chosen one.
        close() {
          rememberRecordMode(mode)
          rememberPlaceId(mode === 'monthly' ? null : place.chosen?.id)
          close()
        },
        saved(record, body) {
          // The service's amount comes first, then the one calculated here. A typed wage of 28000
          // fen is reported as owed, but as 0 if the day is already settled. With neither amount
          // known, it is also 0 and the default message omits it.
          const fen = record?.amount_cents ?? body.amount_cents ?? 0
          toast.success((frame.done ?? bookedText)(mode, body.paid_on_workday ? 0 : fen))
        },
        failed: '记工失败',
      })
      return end === 'saved'
    },

    startEntry() {
      Object.assign(entry, blankQuickSalary())
      key.renew()
    },
  })
}
export type QuickSalaryForm = ReturnType<typeof useQuickSalaryForm>
