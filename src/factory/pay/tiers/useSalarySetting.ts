import { computed, reactive, ref, watch } from 'vue'
import { factoryApi } from '@/core/api/factory'
import { todayIsoDate } from '@/core/format/dates'
import { readDecimal } from '@/core/format/typedNumber'
import { isDegraded } from '@/core/http/degraded'
import { readList } from '@/core/http/readList'
import { type Wage, WAGES } from '@/core/model/pay/agreedWage'
import type { StaffMember } from '@/core/model/people/staff'
import type { PriceInTier, SalaryTier, TierEmployee, NewSalaryTier, TierPeople } from '@/core/model/pay/wages'
import { isOpen, listOutboxItems } from '@/core/outbox/outbox'
import { useFactoryStore } from '@/core/stores/factory'
import { useUserStore } from '@/core/stores/user'
import { confirmThen } from '@/ui/forms/ask'
import { endsKept } from '@/ui/forms/keptWrite'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { useSubmit } from '@/ui/forms/useSubmit'
import { useWriteKey } from '@/ui/forms/useWriteKey'
import { useRows } from '@/ui/lists/useLatest'
import { useWaiting } from '@/ui/lists/useWaiting'
import { toast } from '@/ui/overlays/toast'
import { useFormerPrices, useFormerWages } from '../former/useFormerPay'
import { faultInWages, typedWages, wagesIn } from '../wages/wageForm'

export const idOfPerson = ({ user_id, id }: TierEmployee) => user_id ?? id
export const nameOfPerson = ({ name, real_name }: TierEmployee) => name ?? real_name ?? ''

/** Whether the wage stands; otherwise the one before comes back. */
export type SaveWage = (person: TierEmployee, field: Wage, typed: string) => Promise<boolean>

const PRICES = 'salary-tiers.prices.update'
const FAILED = '网络错误'

/** A factor that was typed; undefined for what is none above 0. */
const factorIn = (text: string) => readDecimal(text) || undefined

/** Prices of one tier that were typed on this device and are not booked yet. */
async function pricesWaiting(tierId: number) {
  const items = (await listOutboxItems().catch(() => []))
    .filter((item) => item.domain === PRICES && isOpen(item))
    .filter(({ payload }) => payload.url.endsWith(`/salary-tiers/${tierId}/prices`))
    .sort((a, b) => a.createdAt - b.createdAt)
  const rows = items.flatMap(({ payload }) => (payload.data as { prices: PriceInTier[] }).prices)
  return new Map(rows.map(({ id, unit_price }) => [id, Number(unit_price)]))
}

/** The factory's wage tiers: what each earns by each product, who belongs to it, and who is paid by time instead. */
export function useSalarySetting() {
  const store = useFactoryStore()
  const user = useUserStore()
  const factoryId = () => store.factoryId ?? undefined
  const own = () => store.factoryId!

  const tiers = useRows(factoryId, factoryApi.factorySalaryTiers, ['salary', 'product', 'staff'])
  const activeId = ref<number>()
  const activeTier = computed(() => {
    const all = tiers.data ?? []
    return all.find(({ id }) => id === activeId.value) ?? all[0]
  })
  const activeTierId = () => activeTier.value?.id

  const priceRows = useRows(activeTierId, (tier) => factoryApi.getFactoryTierPrices(own(), tier), [
    'salary',
    'product',
  ])
  const bound = useRows(activeTierId, (tier) => factoryApi.factorySalaryTierEmployees(own(), tier), [
    'salary',
    'staff',
  ])
  const fixed = useRows(factoryId, factoryApi.getFixedSalaryEmployees, ['salary', 'staff'])

  const formerPrices = useFormerPrices(() => (activeTierId() ? { tier_id: activeTierId() } : undefined))

  // ---- one price

  /** What was typed here and the service's list doesn't show yet. */
  const typed = ref(new Map<number, number>())
  watch(
    () => priceRows.data,
    async () => {
      const tier = activeTierId()
      const waiting = tier ? await pricesWaiting(tier) : new Map<number, number>()
      if (tier === activeTierId()) typed.value = waiting
    },
  )
  const prices = computed(() =>
    (priceRows.data ?? []).map((row) => ({
      ...row,
      unit_price: typed.value.get(row.id) ?? Number(row.unit_price ?? 0),
    })),
  )
  async function savePrice({ id, product_name }: PriceInTier, unit_price: number) {
    const tier = activeTier.value!
    typed.value.set(id, unit_price)
    const summary = `${tier.tier_name} · ${product_name} 单价 ${unit_price}`
    try {
      const body = { prices: [{ id, unit_price }] }
      await factoryApi.updateFactoryTierPrices(own(), tier.id, body, { quiet: true, summary })
    } catch (failure) {
      if (!endsKept(failure, '保存失败') && tier.id === activeTierId()) typed.value.delete(id)
    }
  }

  // ---- tiers, and all prices of one

  const newTier = useFormSheet({
    fields: () => ({ name: '' }),
    wrong: ({ name }) => ({ 等级名称: !name.trim() && '请输入等级名称' }),
    body: ({ name }): NewSalaryTier => ({ tier_name: name.trim(), effective_date: todayIsoDate() }),
    send: (body, options) => factoryApi.createFactorySalaryTier(own(), body, options),
    done: '等级已创建',
    failed: FAILED,
  })

  /** What the next opening begins with. */
  const last = { factor: '1.1', ratio: '1', source: 0 }
  const adjustments = useWaiting('salary-tiers.batch-adjust')
  const isAdjusting = () => adjustments.value.length > 0 && '上一次调价还没有入账，等它入账后再调，以免调两次'
  const adjustment = useFormSheet({
    fields: (_tier: SalaryTier) => ({ factor: last.factor }),
    wrong: ({ factor }) => isAdjusting() || { 调整倍率: !factorIn(factor) && '请输入有效的调整系数' },
    body: ({ factor }) => ({ factor: factorIn((last.factor = factor))! }),
    send: (body, options, { id, tier_name }) =>
      factoryApi.batchAdjustSalaryTier(own(), id, body, {
        ...options,
        summary: `${tier_name} 全部工价 × ${body.factor}`,
      }),
    done: '批量调整完成',
    failed: FAILED,
  })
  /** Prices rise by what they are now: nobody adjusts a table that may be older than the last adjustment. */
  async function openAdjustment() {
    const tier = activeTier.value
    if (!tier) return
    await priceRows.reload()
    if (priceRows.error || isDegraded(priceRows.data)) return toast.fail(FAILED)
    const waits = isAdjusting()
    if (waits) toast.fail(waits)
    else adjustment.open(tier)
  }

  const sources = computed(() => (tiers.data ?? []).filter(({ id }) => id !== activeTierId()))
  const copy = useFormSheet({
    fields: (_tier: SalaryTier) => ({
      source: sources.value.some(({ id }) => id === last.source) ? last.source : 0,
      ratio: last.ratio,
    }),
    wrong: ({ ratio }) => ({ 缩放比率: !factorIn(ratio) && '请输入有效的复制比例' }),
    body({ source, ratio }) {
      Object.assign(last, { source, ratio })
      return { source_tier_id: source, ratio: factorIn(ratio)! }
    },
    send: (body, options, { id }) => factoryApi.copySalaryTierPrices(own(), id, body, options),
    done: '复制完成',
    failed: FAILED,
  })

  const removeTier = (tier: SalaryTier) =>
    confirmThen(
      {
        title: '删除等级',
        message: `确定删除「${tier.tier_name}」？已绑定的员工不受影响。`,
        confirm: '删除',
        danger: true,
      },
      () => factoryApi.deleteFactorySalaryTier(own(), tier.id, { quiet: true }),
      { done: '已删除', failed: FAILED },
    )

  // ---- who belongs to a tier

  /**
   * Everybody in a tier as of now, from the service itself. The tier is always sent whole, so that a list which is old, or
   * another tier's, would throw people out.
   */
  async function peopleIn(tier: SalaryTier) {
    const answer = await factoryApi.factorySalaryTierEmployees(own(), tier.id)
    if (isDegraded(answer)) throw new Error(FAILED)
    return readList<TierEmployee>(answer).map(idOfPerson)
  }

  const picker = reactive({ isOpen: false, chosen: [] as number[] })
  const employees = useRows(() => picker.isOpen || undefined, factoryApi.factoryEmployees, ['staff'])
  const candidates = computed(() => {
    const known = new Set(bound.data?.map(idOfPerson))
    return (employees.data ?? []).filter((person) => !known.has(idOfPerson(person)))
  })
  function openPicker() {
    picker.chosen = []
    picker.isOpen = true
  }
  function toggleChosen(id: number) {
    const { chosen } = picker
    picker.chosen = chosen.includes(id) ? chosen.filter((each) => each !== id) : [...chosen, id]
  }

  const { busy: sending, submit } = useSubmit()
  const reading = ref(false)
  const bindKey = useWriteKey()
  async function bindChosen() {
    const [tier, chosen] = [activeTier.value, picker.chosen]
    if (!tier || !chosen.length || reading.value || sending.value) return
    let before: number[]
    reading.value = true
    try {
      before = await peopleIn(tier)
    } catch {
      return toast.fail(FAILED)
    } finally {
      reading.value = false
    }
    await submit({
      body: (): TierPeople => ({ tier_id: tier.id, user_ids: [...new Set([...before, ...chosen])] }),
      key: bindKey,
      send: (body, options) => factoryApi.bindFactorySalaryTierEmployees(own(), tier.id, body, options),
      close: () => (picker.isOpen = false),
      saved: () => toast.success('绑定成功'),
      failed: FAILED,
    })
  }

  function unbind(person: TierEmployee) {
    const tier = activeTier.value!
    return confirmThen(
      { title: '取消绑定', message: `确定将「${nameOfPerson(person)}」从「${tier.tier_name}」移除？` },
      async () => {
        const user_ids = (await peopleIn(tier)).filter((id) => id !== idOfPerson(person))
        const body = { tier_id: tier.id, user_ids }
        await factoryApi.bindFactorySalaryTierEmployees(own(), tier.id, body, { quiet: true })
      },
      { failed: FAILED },
    )
  }

  const showsFixed = ref(false)
  const formerWages = useFormerWages(() => (showsFixed.value ? {} : undefined))

  /** Somebody who was paid by the piece until now. */
  const newWage = useFormSheet({
    fields: () => ({ user_id: null as number | null, person: null as StaffMember | null, ...typedWages() }),
    wrong: (fields) =>
      fields.user_id
        ? faultInWages(fields) || (wagesIn(fields).salary_type === 'piece' && '请填写月薪、日薪或时薪')
        : '请选择员工',
    body: ({ user_id, ...fields }) => ({ user_id: user_id!, ...wagesIn(fields) }),
    send: ({ user_id, ...wages }, options) =>
      factoryApi.updateFixedSalaryEmployee(own(), user_id, wages, options),
    done: '已保存',
    failed: '保存失败',
  })
  const choosePaid = (person: StaffMember | null) =>
    Object.assign(newWage.fields, { person }, typedWages(person ?? undefined))

  /** Sends the one wage that was typed; it takes the place of the one before. */
  const saveFixed: SaveWage = async (person, field, typed) => {
    const wage = typed.trim() && readDecimal(typed)
    if (wage === undefined) {
      toast.info('请输入有效的金额')
      return false
    }
    try {
      const summary = `${nameOfPerson(person)} ${WAGES[field].name} ${typed.trim() || '无'}`
      const body = { [field]: wage }
      await factoryApi.updateFixedSalaryEmployee(own(), idOfPerson(person), body, { quiet: true, summary })
      return true
    } catch (failure) {
      return endsKept(failure, '保存失败')
    }
  }

  return reactive({
    /** Others only look: a refused change would wait here for somebody to clear it away. */
    readOnly: computed(() => !user.hasPermission('salary.rate.manage')),
    tiers,
    activeTier,
    select: (tier: SalaryTier) => (activeId.value = tier.id),
    priceRows,
    prices,
    savePrice,
    formerPrices,
    newTier,
    adjustment,
    openAdjustment,
    sources,
    copy,
    removeTier,
    bound,
    picker,
    employees,
    candidates,
    openPicker,
    toggleChosen,
    bindChosen,
    isBinding: computed(() => reading.value || sending.value),
    unbind,
    fixed,
    formerWages,
    newWage,
    choosePaid,
    saveFixed,
    showsFixed,
  })
}
export type SalarySetting = ReturnType<typeof useSalarySetting>
