/*
 * Shows the people of the active tier and changes them by sending the tier's complete list of ids.
 * Both `bindChosen` and `unbind` first get the current ids from `peopleIn`, then add or drop some
 * and send the result. The picker offers employees who aren't known to be in the tier, and
 * collects their ids in `chosen`.
 */
import { computed, reactive, ref } from 'vue'
import { factoryApi } from '@/core/api/factory'
import { isDegraded } from '@/core/http/degraded'
import { readList } from '@/core/http/readList'
import type { SalaryTier, TierEmployee, TierPeople } from '@/core/model/pay/wages'
import { useFactoryStore } from '@/core/stores/factory'
import { confirmThen } from '@/ui/forms/ask'
import { useSubmit } from '@/ui/forms/useSubmit'
import { useWriteKey } from '@/ui/forms/useWriteKey'
import { useRows } from '@/ui/lists/useLatest'
import { toast } from '@/ui/overlays/toast'
import { idOfPerson, nameOfPerson } from './tierEmployee'
import type { Tiers } from './useTiers'

const FAILED = '网络错误'

/** The people in the active tier. Adds and removes people, which needs a connection. */
export function useTierPeople(tiers: Tiers) {
  const factory = useFactoryStore()
  const bound = useRows(
    () => tiers.active?.id,
    (tier) => factoryApi.factorySalaryTierEmployees(factory.factoryId!, tier),
    ['salary', 'staff'],
  )
  /**
   * Ids of all people in a tier, loaded from the service. Saving replaces the whole list, so an outdated one
   * would remove people from the tier.
   */
  async function peopleIn(tier: SalaryTier) {
    const response = await factoryApi.factorySalaryTierEmployees(factory.factoryId!, tier.id)
    if (isDegraded(response)) throw new Error(FAILED)
    return readList<TierEmployee>(response).map(idOfPerson)
  }

  const isPicking = ref(false)
  const chosen = ref<number[]>([])
  const employees = useRows(() => isPicking.value || undefined, factoryApi.factoryEmployees, ['staff'])
  const candidates = computed(() => {
    // Empty until the tier's people are loaded, so everyone is a candidate until then. Choosing
    // somebody who is already in the tier does no harm, because `bindChosen` removes duplicates.
    const known = new Set(bound.data?.map(idOfPerson))
    return (employees.data ?? []).filter((person) => !known.has(idOfPerson(person)))
  })
  function openPicker() {
    chosen.value = []
    isPicking.value = true
  }
  // Makes a new array instead of changing the old one, which `bindChosen` may still hold while it
  // loads.
  const toggle = (id: number) =>
    (chosen.value = chosen.value.includes(id)
      ? chosen.value.filter((each) => each !== id)
      : [...chosen.value, id])

  const { busy: sending, submit } = useSubmit()
  const isLoading = ref(false)
  const key = useWriteKey()
  async function bindChosen() {
    // Taken before the first `await`, so that switching tiers or toggling people during the load
    // doesn't change what is saved.
    const [tier, addedIds] = [tiers.active, chosen.value]
    // Loading and sending are separate phases, and a second call during either does nothing.
    if (!tier || !addedIds.length || isLoading.value || sending.value) return
    let before: number[]
    isLoading.value = true
    try {
      before = await peopleIn(tier)
    } catch {
      // Nothing is sent without a current list. The picker stays open with its choice, and
      // `finally` still ends the loading state.
      return toast.fail(FAILED)
    } finally {
      isLoading.value = false
    }
    await submit({
      // Joins both lists without duplicates: 3, 5 before and 5, 8 chosen give 3, 5, 8.
      body: (): TierPeople => ({ tier_id: tier.id, user_ids: [...new Set([...before, ...addedIds])] }),
      key,
      send: (body, options) =>
        factoryApi.bindFactorySalaryTierEmployees(factory.factoryId!, tier.id, body, options),
      close: () => (isPicking.value = false),
      saved: () => toast.success('绑定成功'),
      failed: FAILED,
    })
  }

  function unbind(person: TierEmployee) {
    const tier = tiers.active!
    return confirmThen(
      { title: '取消绑定', message: `确定将「${nameOfPerson(person)}」从「${tier.tier_name}」移除？` },
      async () => {
        // Loaded inside the confirmed action and not before the question, so people added to the
        // tier in the meantime are kept. Removing 5 from 3, 5, 8 sends 3, 8.
        const user_ids = (await peopleIn(tier)).filter((id) => id !== idOfPerson(person))
        const body = { tier_id: tier.id, user_ids }
        await factoryApi.bindFactorySalaryTierEmployees(factory.factoryId!, tier.id, body, { quiet: true })
      },
      { failed: FAILED },
    )
  }

  return reactive({
    bound,
    isPicking,
    chosen,
    employees,
    candidates,
    openPicker,
    toggle,
    bindChosen,
    isBinding: computed(() => isLoading.value || sending.value),
    unbind,
  })
}
