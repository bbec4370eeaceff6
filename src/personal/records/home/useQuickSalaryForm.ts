import { reactive, ref } from 'vue'
import { independentApi } from '@/core/api/independent'
import { centsToYuan, formatMoney } from '@/core/format/money'
import type { NewWorkRecord } from '@/core/records/independent'
import { timeKey } from '@/platform/device/keys'
import { toast } from '@/ui/overlays/toast'
import { useWriteKey } from '@/ui/forms/useWriteKey'
import { rememberPlaceId, rememberRecordMode } from '../recordMemory'
import { blankQuickSalary, priceDay, priceHours, type InputMode } from './quickSalaryEntry'
import type { PopupFrame } from './useRecordForm'

/** Pay for a day's or some hours' work that is not paid by the piece. */
export function useQuickSalaryForm({ moment, place, submit, close }: PopupFrame) {
  const entry = reactive(blankQuickSalary())
  const dailyInputMode = ref<InputMode>('direct')
  const quickInputMode = ref<InputMode>('rate')

  const price = (mode: 'daily' | 'hourly') =>
    mode === 'daily' ? priceDay(entry, dailyInputMode.value) : priceHours(entry, quickInputMode.value)

  const bodyOf = (mode: 'daily' | 'hourly'): NewWorkRecord => ({
    settlement_mode: mode,
    work_date: moment.work_date,
    work_time: moment.work_time,
    note: '',
    ...place.buildPlacePayload(),
    paid_on_workday: entry.daySettled ? 1 : 0,
    work_content: entry.workContent.trim() || null,
    ...price(mode).fields,
  })
  const key = useWriteKey(() => timeKey('ir-'))

  return reactive({
    entry,
    dailyInputMode,
    quickInputMode,

    async handleQuickSalarySubmit(mode: 'daily' | 'hourly'): Promise<boolean> {
      const end = await submit({
        checks: [() => price(mode).wrong],
        body: () => bodyOf(mode),
        key,
        send: (body, { idempotencyKey, quiet }) =>
          independentApi.createRecord({ ...body, idempotency_key: idempotencyKey }, { quiet }),
        close() {
          rememberRecordMode(mode)
          rememberPlaceId(place.chosen?.id)
          close()
        },
        saved(record, body) {
          const fen = record?.amount_cents ?? body.amount_cents ?? 0
          const owed = fen > 0 && !body.paid_on_workday ? ` · 待结算 ${formatMoney(centsToYuan(fen))}元` : ''
          toast.success(`${mode === 'daily' ? '日工' : '小时工'}已记录${owed}`)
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
