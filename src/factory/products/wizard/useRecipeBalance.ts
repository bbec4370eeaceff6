import { computed, onScopeDispose, shallowRef, watch } from 'vue'
import { factoryApi } from '@/core/api/factory'
import type { ConservationResult } from '@/core/model/products/recipes'
import { useLatest } from '@/ui/lists/useLatest'
import { balanceOf, type WizardForm } from './wizardForm'

const PAUSE_MS = 400

/** Describes the result of the check for the user; empty without a result. */
export function balanceText(found?: ConservationResult | null): string {
  if (!found) return ''
  const { comparable, reason, conserves, inputTotal, outputTotal, unit, difference = 0 } = found
  if (reason === 'empty') return '填齐用料和产出后，这里会自动帮你对账'
  if (reason === 'cross_dimension')
    return '投入与产出的单位不属于同一类（例如「张」和「公斤」），这类配方不对账'
  if (reason === 'pieces') return '按件数计的用料加不到一起，这类配方不对账'
  if (!comparable) return '有单位认不出来，暂时对不了账'
  if (conserves) return `对得上：投入 ${inputTotal} ${unit} = 产出 ${outputTotal} ${unit}`
  const off = difference < 0 ? `产出多了 ${-difference}` : `少了 ${difference}`
  return `对不上：投入 ${inputTotal} ${unit}，产出 ${outputTotal} ${unit}，${off} ${unit}`
}

/**
 * Lets the service check during input whether the outputs of a recipe add up to its materials. It never
 * prevents saving.
 */
export function useRecipeBalance(form: WizardForm) {
  const typed = computed(() => JSON.stringify(balanceOf(form)))
  const checkedRecipe = shallowRef(typed.value)
  let timer: ReturnType<typeof setTimeout> | undefined
  watch(typed, (now) => {
    clearTimeout(timer)
    timer = setTimeout(() => (checkedRecipe.value = now), PAUSE_MS)
  })
  onScopeDispose(() => clearTimeout(timer))
  return useLatest(checkedRecipe, (parts) =>
    factoryApi.productWizardRecipeCheck(JSON.parse(parts) as ReturnType<typeof balanceOf>),
  )
}
