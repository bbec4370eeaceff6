import { ref } from 'vue'
import { downloadPayslipPdf } from '@/core/api/factory/pay'
import { idOf, useUserStore } from '@/core/stores/user'
import type { StatusTable } from '@/ui/lists/StatusTag.vue'
import { toast } from '@/ui/overlays/toast'

/** Labels for paid and unpaid months. */
export const PAID_LABELS: StatusTable = { true: ['已结清', 'good'], false: ['待发放', 'warn'] }

/** Downloads the user's own payslips as PDF. `leftFactoryId` is for a factory that the user has left. */
export function usePayslip() {
  const user = useUserStore()
  const isSaving = ref(false)
  async function save(month: string, leftFactoryId?: number) {
    const id = idOf(user.userInfo)
    if (!id) return toast.info('请先登录')
    isSaving.value = true
    if (await downloadPayslipPdf(id, month, leftFactoryId))
      toast.success('工资条已保存，可在「下载」或「文件管理」里找到')
    isSaving.value = false
  }
  return { isSaving, save }
}
