import { computed, reactive, ref } from 'vue'
import { useRouter } from 'vue-router'
import { factoryApi } from '@/core/api/factory'
import { idOf, useUserStore } from '@/core/stores/user'
import { localStore } from '@/platform/device/storage'
import { useSubmit } from '@/ui/forms/useSubmit'
import { useWriteKey } from '@/ui/forms/useWriteKey'
import { toast } from '@/ui/overlays/toast'
import { industryTemplates } from '@/core/model/office/industryTemplates'

/**
 * Offers templates with the first products to users who may add products, then opens the tutorials. It
 * appears until it is closed or used, which is stored for each user and factory.
 */
export function useOnboarding() {
  const router = useRouter()
  const user = useUserStore()
  const factoryId = user.factoryInfo?.id ?? user.userInfo?.factory_id ?? 'unknown'
  const closedKey = `tlx_onboarding_closed:${idOf(user.userInfo) ?? 'anonymous'}:${factoryId}`

  const isClosed = ref(Boolean(localStore.get(closedKey)))
  const obExpanded = ref(false)
  const obSelected = ref('')
  const key = useWriteKey()
  const { busy: obApplying, faults, submit } = useSubmit<{ industry: string }>()

  function closeOnboarding() {
    isClosed.value = true
    localStore.set(closedKey, '1')
  }
  function continueInTutorials() {
    closeOnboarding()
    void router.push('/tutorials')
  }

  return reactive({
    /** Only shown to users who may add products. */
    showOnboarding: computed(() => !isClosed.value && user.hasPermission('product.manage')),
    obExpanded,
    obSelected,
    obApplying,
    faults,
    selected: computed(() => industryTemplates.find(({ id }) => id === obSelected.value)),
    closeOnboarding,
    skipOnboarding: continueInTutorials,
    applyTemplate: () =>
      submit({
        wrong: () => ({ industry: !obSelected.value && '请先选择一个行业' }),
        body: () => obSelected.value,
        key,
        send: factoryApi.applyTemplate,
        saved(response) {
          toast.success(response?.template ? `已套用「${response.template}」模板` : '模板套用成功！')
          continueInTutorials()
        },
        failed: '套用失败，请重试',
      }),
  })
}
export type Onboarding = ReturnType<typeof useOnboarding>
