import { computed, reactive } from 'vue'
import { factoryApi } from '@/core/api/factory'
import { readDecimal } from '@/core/format/typedNumber'
import { isDegraded } from '@/core/http/degraded'
import type { SalaryTier } from '@/core/model/pay/wages'
import { useFactoryStore } from '@/core/stores/factory'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { useWaitingWrites } from '@/ui/lists/useWaitingWrites'
import { toast } from '@/ui/overlays/toast'
import type { TierPrices } from './useTierPrices'
import type { Tiers } from './useTiers'

const FAILED = '网络错误'

/** The typed factor; undefined if it isn't a number above 0. */
const factorIn = (text: string) => readDecimal(text) || undefined

/**
 * Changes all prices of a tier at once: multiplies them by a factor, or copies them from another tier. While
 * a multiplication waits in the outbox, there can be no second one.
 */
export function useAllPrices(tiers: Tiers, prices: TierPrices) {
  const factory = useFactoryStore()

  const waiting = useWaitingWrites('salary-tiers.batch-adjust')
  const isAdjusting = () => waiting.value.length > 0 && '上一次调价还没有入账，等它入账后再调，以免调两次'
  const adjustment = useFormSheet({
    name: 'factor for all prices',
    fields: ({ factor }: SalaryTier & { factor: string }) => ({ factor }),
    wrong: ({ factor }) => isAdjusting() || { factor: !factorIn(factor) && '请输入有效的调整系数' },
    body: ({ factor }) => ({ factor: factorIn(factor)! }),
    send: (body, options, { id, tier_name }) =>
      factoryApi.batchAdjustSalaryTier(factory.factoryId!, id, body, {
        ...options,
        summary: `${tier_name} 全部工价 × ${body.factor}`,
      }),
    done: '批量调整完成',
    failed: FAILED,
  })
  /** Loads the prices again first: a table older than the last adjustment could lead to a second one. */
  async function openAdjustment() {
    const tier = tiers.active
    if (!tier) return
    const { stored } = prices
    await stored.reload()
    if (stored.error || isDegraded(stored.data)) return toast.fail(FAILED)
    const waits = isAdjusting()
    if (waits) toast.fail(waits)
    else adjustment.open({ ...tier, factor: adjustment.fields?.factor ?? '1.1' })
  }

  const sources = computed(() => tiers.all.data?.filter(({ id }) => id !== tiers.active?.id) ?? [])
  const copy = useFormSheet({
    fields: ({ source, ratio }: SalaryTier & { source: number; ratio: string }) => ({ source, ratio }),
    wrong: ({ ratio }) => ({ ratio: !factorIn(ratio) && '请输入有效的复制比例' }),
    body: ({ source, ratio }) => ({ source_tier_id: source, ratio: factorIn(ratio)! }),
    send: (body, options, { id }) => factoryApi.copySalaryTierPrices(factory.factoryId!, id, body, options),
    done: '复制完成',
    failed: FAILED,
  })
  function openCopy() {
    const { source, ratio = '1' } = copy.fields ?? {}
    const known = sources.value.find(({ id }) => id === source)
    copy.open({ ...tiers.active!, source: known?.id ?? 0, ratio })
  }

  return reactive({ adjustment, openAdjustment, sources, copy, openCopy })
}
