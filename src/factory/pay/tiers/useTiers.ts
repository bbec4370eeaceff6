/*
 * Loads the wage tiers of the factory in the store and offers them with a selection, a form for a
 * new tier and a deletion that asks first. The selection is kept as an id and looked up in the
 * loaded rows, so it follows each new list.
 */
import { computed, reactive, ref } from 'vue'
import { factoryApi } from '@/core/api/factory'
import { todayIsoDate } from '@/core/format/dates'
import type { NewSalaryTier, SalaryTier } from '@/core/model/pay/wages'
import { useFactoryStore } from '@/core/stores/factory'
import { confirmThen } from '@/ui/forms/ask'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { useRows } from '@/ui/lists/useLatest'

/**
 * The factory's wage tiers, and the active one: the first until another is selected. Also creates and deletes
 * tiers; the people in a deleted tier are still paid by it.
 */
export function useTiers() {
  const factory = useFactoryStore()
  const all = useRows(() => factory.factoryId ?? undefined, factoryApi.factorySalaryTiers, [
    'salary',
    'product',
    'staff',
  ])
  const activeId = ref<number>()
  // If the selected tier is gone from the list, its id matches no row and the first one takes
  // over. Undefined while there are no rows.
  const active = computed(() => all.data?.find(({ id }) => id === activeId.value) ?? all.data?.[0])

  const newTier = useFormSheet({
    name: 'new tier',
    fields: () => ({ name: '' }),
    wrong: ({ name }) => ({ name: !name.trim() && '请输入等级名称' }),
    body: ({ name }): NewSalaryTier => ({ tier_name: name.trim(), effective_date: todayIsoDate() }),
    // The `!` checks nothing at runtime: a factory must be set before sending.
    send: (body, options) => factoryApi.createFactorySalaryTier(factory.factoryId!, body, options),
    done: '等级已创建',
    failed: '网络错误',
  })

  const remove = (tier: SalaryTier) =>
    confirmThen(
      {
        title: '删除等级',
        message: `确定删除「${tier.tier_name}」？已绑定的员工不受影响。`,
        confirm: '删除',
        danger: true,
      },
      () => factoryApi.deleteFactorySalaryTier(factory.factoryId!, tier.id, { quiet: true }),
      { done: '已删除', failed: '网络错误' },
    )

  // `reactive` unwraps `active`, so callers read it without `.value`; destructuring it would lose
  // later updates.
  return reactive({
    all,
    active,
    select: (tier: SalaryTier) => (activeId.value = tier.id),
    newTier,
    remove,
  })
}
export type Tiers = ReturnType<typeof useTiers>
