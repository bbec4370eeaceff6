/*
 * Loads the factory's wage tiers and keeps the ids of the chosen ones, from which `selectedTiers`
 * is computed. A tier made by the form or by the presets passes through `addAndSelect`, which
 * lists it before choosing it, so that it shows up among the chosen tiers without another load.
 * The presets are saved one by one, and one whose name is already listed is only chosen.
 */
import { computed, reactive, ref } from 'vue'
import { salaryRateApi } from '@/core/api/factory/pay'
import { readTyped } from '@/core/format/typedNumber'
import { readList } from '@/core/http/readList'
import type { SalaryTier } from '@/core/model/pay/wages'
import { useUserStore } from '@/core/stores/user'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { useSubmit } from '@/ui/forms/useSubmit'
import { useWriteKey } from '@/ui/forms/useWriteKey'
import { useLatest } from '@/ui/lists/useLatest'
import { saveOneByOne } from './saveOneByOne'

const PRESET_TIERS = [
  { tier_name: '学徒', daily_wage: 150, piece_rate: 0.8 },
  { tier_name: '普工', daily_wage: 200, piece_rate: 1 },
  { tier_name: '大师傅', daily_wage: 250, piece_rate: 1.2 },
]

/** The wizard's second step: chooses or creates the wage tiers. */
export function useTierStep() {
  const user = useUserStore()
  // Read at each call, so that a request uses the factory that the store holds at that moment.
  // Without a factory it is undefined, never null.
  const factory_id = () => user.factoryInfo?.id ?? undefined
  const tiers = useLatest(
    async () => readList<SalaryTier>(await salaryRateApi.getTiers({ factory_id: factory_id() })),
    ['salary'],
  )
  const selectedTierIds = ref<number[]>([])
  // Keeps the order in which the tiers were chosen. An id that isn't in the loaded list adds
  // nothing: with 5 and 8 chosen and only 8 loaded, one tier results, and 5 comes back once the
  // list contains it.
  const selectedTiers = computed(() =>
    selectedTierIds.value.flatMap((id) => tiers.data?.find((tier) => tier.id === id) ?? []),
  )

  /**
   * Adds a new tier to the list and chooses it. A tier that waits in the outbox has no id yet, and is listed
   * later.
   */
  function addAndSelect(tier?: SalaryTier | null) {
    if (!tier?.id) return
    // Assigns a new array, and skips a tier that is already listed, as happens when a preset is
    // found by its name.
    if (!tiers.data?.some(({ id }) => id === tier.id)) tiers.data = [...(tiers.data ?? []), tier]
    if (!selectedTierIds.value.includes(tier.id)) selectedTierIds.value.push(tier.id)
  }
  function toggleTier(id: number) {
    const at = selectedTierIds.value.indexOf(id)
    if (at < 0) selectedTierIds.value.push(id)
    else selectedTierIds.value.splice(at, 1)
  }

  const tierForm = useFormSheet({
    name: 'new tier with wages',
    fields: () => ({ tier_name: '', daily_wage: '', piece_rate: '', effective_date: '' }),
    wrong: ({ tier_name, daily_wage, piece_rate }) => ({
      tier_name: !tier_name.trim() && '请输入等级名称',
      daily_wage: Number.isNaN(readTyped(daily_wage)) && '日薪基数须为数字',
      piece_rate: Number.isNaN(readTyped(piece_rate)) && '计件单价须为数字',
    }),
    // Texts are trimmed and numbers parsed only here, after `wrong` has checked them in the same
    // way. An empty date is sent as null.
    body: ({ tier_name, daily_wage, piece_rate, effective_date }) => ({
      factory_id: factory_id(),
      tier_name: tier_name.trim(),
      daily_wage: readTyped(daily_wage),
      piece_rate: readTyped(piece_rate),
      effective_date: effective_date || null,
    }),
    send: salaryRateApi.createTier,
    saved: addAndSelect,
    done: '已添加',
  })

  const { busy, submit } = useSubmit()
  const key = useWriteKey()
  /** Chooses the three usual tiers, and creates those that the factory doesn't have. */
  const fillPresetTiers = () =>
    submit({
      body: () => PRESET_TIERS,
      key,
      send: (presets, options) =>
        saveOneByOne(presets, options, async (preset, options) => {
          // Compares names exactly, and only with the tiers listed now. If 普工 is listed, that tier
          // is chosen with its own wages, and the preset's 200 and 1 aren't applied.
          const known = tiers.data?.find(({ tier_name }) => tier_name === preset.tier_name)
          addAndSelect(
            known ?? (await salaryRateApi.createTier({ factory_id: factory_id(), ...preset }, options)),
          )
        }),
    })

  return reactive({
    tiers,
    selectedTierIds,
    selectedTiers,
    toggleTier,
    tierForm,
    fillPresetTiers,
    filling: busy,
  })
}
export type TierStep = ReturnType<typeof useTierStep>
