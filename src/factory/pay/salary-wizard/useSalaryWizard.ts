import { reactive, ref } from 'vue'
import { useRouter } from 'vue-router'
import { confirmed } from '@/ui/forms/ask'
import { useFaults } from '@/ui/forms/faults'
import { usePriceMatrix } from './usePriceMatrix'
import { useProductStep } from './useProductStep'
import { useStaffTierBinding } from './useStaffTierBinding'
import { useTierStep } from './useTierStep'

/** Index of the wizard's step for prices. */
export const PRICES_STEP = 2
/** Index of the wizard's last step, which assigns people to tiers. */
export const PEOPLE_STEP = 3

/**
 * Sets up piece rates in four steps: products, tiers, prices and people. Each step saves its own changes;
 * there is no final save.
 */
export function useSalaryWizard() {
  const router = useRouter()
  const currentStep = ref(0)
  const productStep = useProductStep()
  const tierStep = useTierStep()
  const priceMatrix = usePriceMatrix(() => ({
    isOpen: currentStep.value === PRICES_STEP,
    products: productStep.selectedProducts,
    productIds: productStep.selectedProductIds,
    tiers: tierStep.selectedTiers,
  }))
  const { refuse } = useFaults()
  const leave = () => void router.push({ path: '/factory/salary-center', query: { tab: 'pricing' } })
  const staffBinding = useStaffTierBinding(
    () => currentStep.value === PEOPLE_STEP,
    () => productStep.selectedProducts,
    leave,
  )

  async function finish() {
    const count = staffBinding.unsavedCount
    const question = {
      title: '档位还没有绑定',
      message: `已为 ${count} 名员工选了档位，批量绑定后才会生效。`,
      confirm: '批量绑定',
      cancel: '返回',
    }
    if (!count) leave()
    else if (await confirmed(question)) await staffBinding.batchBind()
  }

  async function nextStep() {
    if (currentStep.value === PEOPLE_STEP) return finish()
    if (!currentStep.value && refuse(!productStep.selectedProductIds.length && '请选择至少一个产品')) return
    // An invalid price has to be corrected first. Prices that the service refuses stay in their fields and
    // don't block the next step.
    const saves = currentStep.value === PRICES_STEP && priceMatrix.priceMatrixTotalCount > 0
    if (saves && (await priceMatrix.saveAllPrices()) === 'stopped') return
    currentStep.value++
  }

  return reactive({
    currentStep,
    productStep,
    tierStep,
    priceMatrix,
    staffBinding,
    nextStep,
    prevStep: () => currentStep.value--,
  })
}
export type SalaryWizard = ReturnType<typeof useSalaryWizard>
