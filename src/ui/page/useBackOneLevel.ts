import { watch } from 'vue'
import { addBackStep } from '@/platform/page/backSteps'

/**
 * Makes "back" lead one level up within a page or sheet as long as `up` returns a function, before it leaves
 * the page or closes the sheet.
 */
export function useBackOneLevel(
  up: () => (() => void) | false | undefined,
  within: 'page' | 'sheet' = 'page',
) {
  const go = () => {
    const step = up()
    if (step) step()
  }
  watch(
    () => Boolean(up()),
    (leadsUp, _, onCleanup) => leadsUp && onCleanup(addBackStep(go, within)),
    { immediate: true },
  )
}
