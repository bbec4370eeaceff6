import { computed, reactive } from 'vue'
import { factoryApi } from '@/core/api/factory'
import { isDegraded } from '@/core/http/degraded'
import { readList } from '@/core/http/readList'
import type { FactoryProduct } from '@/core/model/products/products'
import type { SalaryTier, TierEmployee } from '@/core/model/pay/wages'
import { useUserStore } from '@/core/stores/user'
import { useSubmit } from '@/ui/forms/useSubmit'
import { useWriteKey } from '@/ui/forms/useWriteKey'
import { useLatest } from '@/ui/lists/useLatest'
import { toast } from '@/ui/overlays/toast'
import { peopleByTier } from './binding'

/**
 * Assigns employees to wage tiers, for all `products`, and calls `leave` after saving. Saving replaces all
 * people of a tier, so it loads the current ones again right before, and fails without a connection.
 */
export function useStaffTierBinding(
  isOpen: () => boolean,
  products: () => FactoryProduct[],
  leave: () => void,
) {
  const user = useUserStore()
  const factoryId = () => user.factoryInfo?.id ?? user.userInfo?.factory_id

  async function readPeople() {
    const factory = factoryId()
    const staffList = readList<TierEmployee>(await factoryApi.factoryEmployees())
    const bound = new Map<number, number>()
    const response = factory ? await factoryApi.factorySalaryTiers(factory) : []
    const tiers = readList<SalaryTier>(response)
    // Cached data may be shown, but not saved back.
    let isOutdated = isDegraded(response)
    for (const tier of tiers) {
      const people = await factoryApi.factorySalaryTierEmployees(factory!, tier.id)
      isOutdated ||= isDegraded(people)
      for (const { user_id, id } of readList<TierEmployee>(people)) bound.set(user_id ?? id, tier.id)
    }
    return { staffList, bound, tiers, isOutdated }
  }
  const people = useLatest(() => isOpen() || undefined, readPeople, ['staff'])

  /** Choices made here, which are kept when the people are loaded again. */
  const chosen = reactive(new Map<number, number | null>())
  const boundTo = (userId: number) => people.data?.bound.get(userId) ?? null
  const tierOf = (userId: number) => (chosen.has(userId) ? chosen.get(userId)! : boundTo(userId))
  const setStaffTier = (userId: number, tierId: string) => chosen.set(userId, Number(tierId) || null)
  /** How many employees have a newly chosen tier that isn't saved yet. */
  const unsavedCount = computed(
    () => [...chosen].filter(([userId, tierId]) => tierId !== boundTo(userId)).length,
  )

  const { busy, submit } = useSubmit()
  const key = useWriteKey()
  async function batchBind() {
    // Saving an old list would remove people who were added to a tier elsewhere.
    await people.reload()
    await submit({
      wrong() {
        if (!factoryId()) return '未获取到工厂信息，请重新登录'
        if (people.error || !people.data || people.data.isOutdated) return '网络错误'
        const tiers = peopleByTier(people.data.bound, chosen)
        return !tiers.some(({ user_ids }) => user_ids.length) && '请至少选择一名员工绑定等级'
      },
      body() {
        const product_ids = products().map(({ id }) => id)
        return peopleByTier(people.data!.bound, chosen).map((tier) => ({ ...tier, product_ids }))
      },
      key,
      send: (tiers, options) => factoryApi.bindFactorySalaryTiers(factoryId()!, tiers, options),
      close: leave,
      saved: (_, tiers) =>
        toast.success(`已绑定 ${tiers.reduce((sum, { user_ids }) => sum + user_ids.length, 0)} 名员工`),
    })
  }

  return reactive({
    people,
    tierOf,
    setStaffTier,
    unsavedCount,
    batchBind,
    binding: computed(() => busy.value || people.loading),
  })
}
export type StaffTierBinding = ReturnType<typeof useStaffTierBinding>
