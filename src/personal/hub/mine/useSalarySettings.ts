import { independentApi } from '@/core/api/independent'
import { errorText } from '@/core/http/errors'
import type { SalarySettings } from '@/core/model/independent'
import { useUserStore } from '@/core/stores/user'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { toast } from '@/ui/overlays/toast'
import { bodyOfSalary, formOf, wrongInSalary } from './salarySettings'

/**
 * How one's own work is paid. The form opens once the stored settings are there: saved over settings that were never
 * read, it would switch off a rule of one's pay unseen.
 */
export function useSalarySettings() {
  const user = useUserStore()
  let isReading = false
  const salary = useFormSheet({
    fields: (stored: Partial<SalarySettings>) => formOf(stored, user.userInfo?.salary_type),
    wrong: (form) => wrongInSalary(form, user.hasFactory),
    body: (form) => bodyOfSalary(form, user.hasFactory),
    change: independentApi.updateSalarySettings,
    saved: (_, { salary_type }) => user.setUserInfo({ salary_type }),
    done: '薪资方式已更新',
    failed: '保存失败',
  })

  async function openSalarySettings() {
    if (isReading) return
    isReading = true
    toast.loading('加载中')
    try {
      const { salary_settings } = await independentApi.getProfile()
      toast.clear()
      salary.open(salary_settings ?? {})
    } catch (failure) {
      toast.fail(errorText(failure, '加载失败'))
    } finally {
      isReading = false
    }
  }
  return { salary, openSalarySettings }
}
