import { computed, reactive, ref, watch } from 'vue'
import { factoryApi } from '@/core/api/factory'
import type { PriceMode } from '@/core/model/products/products'
import { useSubmit } from '@/ui/forms/useSubmit'
import { useWriteKey } from '@/ui/forms/useWriteKey'
import { toast } from '@/ui/overlays/toast'
import { countUnits, defaultUnitForPriceMode, isValidCustomUnit, isWeightUnit } from '@/core/format/units'
import { useWizardLists } from './useWizardLists'
import { newProduct, type WizardForm, wizardRequest, wrongInPrices, wrongInRecipe } from './wizardForm'

/** The step that contains a field. Fields that aren't listed are on the first step. */
const STEPS: { [Name in keyof WizardForm]?: number } = {
  flatBomItems: 1,
  flatOutputs: 1,
  flatLosses: 1,
  prices: 2,
}

/** Creates a product with its recipe and prices, in three steps and one request. */
export function useProductWizard(close: () => void) {
  const form = reactive(newProduct())
  const lists = useWizardLists()
  const currentStep = ref(0)
  const isUnitPickerOpen = ref(false)
  const isWeighed = computed(() => form.price_mode === 'per_weight')
  const { busy, noResponse, faults, refuse, submit } = useSubmit<typeof form>()
  const key = useWriteKey(undefined, 'product with recipe')
  watch(faults, (marks) => {
    for (const name in marks) currentStep.value = STEPS[name as keyof WizardForm] ?? 0
  })

  /** Checks the unit, which wages are based on, and opens the choice of units if it is invalid. */
  function checkProductUnit(): boolean {
    if (isValidCustomUnit(form.unit)) return true
    toast.fail(
      isWeighed.value ? '请选择计价单位（公斤/吨/克等，或自定义）' : '请选择计量单位（个/件等，或自定义）',
    )
    currentStep.value = 0
    isUnitPickerOpen.value = true
    return false
  }

  /**
   * Changes the price mode, and replaces a unit that doesn't fit it, such as kilograms for a price per piece.
   */
  function setPriceMode(mode: PriceMode) {
    form.price_mode = mode
    if (mode === 'per_weight') {
      if ([...countUnits, '米'].includes(form.unit)) form.unit = ''
      isUnitPickerOpen.value = true
    } else if (!form.unit || isWeightUnit(form.unit)) form.unit = defaultUnitForPriceMode(mode)
  }

  function nextStep() {
    if (!refuse({ name: !form.name.trim() && '请输入产品名称' }) && checkProductUnit()) currentStep.value++
  }

  async function submitWizard() {
    if (!checkProductUnit()) return
    const tiers = lists.tiers.data ?? []
    await submit({
      wrong: () => ({ ...wrongInRecipe(form), ...wrongInPrices(form, tiers) }),
      body: () => wizardRequest(form, tiers),
      key,
      send: factoryApi.productWizard,
      close,
      saved: () => toast.success('产品创建成功'),
      failed: '保存失败',
    })
  }

  return reactive({
    form,
    lists,
    currentStep,
    isUnitPickerOpen,
    isWeighed,
    busy,
    noResponse,
    faults,
    setPriceMode,
    prevStep: () => currentStep.value--,
    /** Opens the next step, or saves the product on the last one. */
    goOn: () => (currentStep.value < 2 ? nextStep() : submitWizard()),
  })
}
export type ProductWizard = ReturnType<typeof useProductWizard>
