import { ref } from 'vue'
import { independentApi } from '@/core/api/independent'
import { errorText } from '@/core/http/errors'
import type { SalarySettings } from '@/core/model/independent'
import { useUserStore } from '@/core/stores/user'
import { useFormerPay } from '@/ui/former/formerPay'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { toast } from '@/ui/overlays/toast'
import { bodyOfSalary, formOf, wrongInSalary } from './salarySettings'

/**
 * Form for how a person's own work is paid; afterwards, `former` offers to correct earlier records. The form
 * opens only after the stored settings are loaded: otherwise saving could switch off a stored rule.
 */
export function useSalarySettings() {
  const user = useUserStore()
  let isLoading = false
  /** New pay applies from today. After a change, earlier records with the old pay can be corrected. */
  const isChanged = ref(false)
  const former = useFormerPay({
    of: 'wages',
    query: () => (isChanged.value ? {} : undefined),
    load: independentApi.formerPay,
    send: independentApi.replaceFormerPay,
    shows: ['profile', 'record'],
  })
  const salary = useFormSheet({
    fields: (stored: Partial<SalarySettings>) => formOf(stored, user.userInfo?.salary_type),
    wrong: (form) => wrongInSalary(form, user.hasFactory),
    body: (form) => bodyOfSalary(form, user.hasFactory),
    change: independentApi.updateSalarySettings,
    saved(_, { salary_type }) {
      user.setUserInfo({ salary_type })
      isChanged.value = true
    },
    done: '薪资方式已更新',
    failed: '保存失败',
  })

  async function openSalarySettings() {
    if (isLoading) return
    isLoading = true
    toast.loading('加载中')
    try {
      const { salary_settings } = await independentApi.getProfile()
      toast.clear()
      salary.open(salary_settings ?? {})
    } catch (failure) {
      toast.fail(errorText(failure, '加载失败'))
    } finally {
      isLoading = false
    }
  }
  return { salary, openSalarySettings, former }
}
