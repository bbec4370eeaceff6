import { reactive, watch } from 'vue'
import { independentApi } from '@/core/api/independent'
import type { AttendanceMonth } from '@/core/model/independent'
import { useSubmit } from '@/ui/forms/useSubmit'
import type { Loaded } from '@/ui/lists/useLatest'
import { toast } from '@/ui/overlays/toast'
import { agreementOf, blankAgreement, agreementFields, wrongInAgreement } from './agreement'

/**
 * Form for the salary agreed for a month, filled from the agreement in `marks`. A month without an agreement
 * keeps the figures shown before.
 */
export function useAgreement(month: () => string, marks: Loaded<AttendanceMonth>) {
  const fields = reactive(blankAgreement())
  const { busy, faults, submit } = useSubmit<typeof fields>()

  // Compared as text: a reload after marking a day must not replace what the user is typing.
  watch(
    () => JSON.stringify(marks.data?.agreement),
    () => marks.data?.agreement && Object.assign(fields, agreementFields(marks.data.agreement)),
  )

  const save = () =>
    submit({
      wrong: () => wrongInAgreement(fields),
      body: () => agreementOf(fields, month()),
      send: independentApi.saveAttendanceMonth,
      saved: () => toast.success('月约定已保存'),
      failed: '保存失败',
    })
  return reactive({ fields, faults, busy, save })
}
export type AgreementForm = ReturnType<typeof useAgreement>
