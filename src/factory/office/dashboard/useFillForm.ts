import { computed, reactive, type Ref, ref, watch } from 'vue'
import { useRouter } from 'vue-router'
import { staffApi } from '@/core/api/factory/people'
import { factoryToday } from '@/core/format/dates'
import { readList } from '@/core/http/readList'
import type { StaffMember } from '@/core/model/people/staff'
import { useFactoryStore } from '@/core/stores/factory'
import { isShared, isWeighed } from '@/factory/work/recordQuality'
import { useSubmit } from '@/ui/forms/useSubmit'
import { useWriteKey } from '@/ui/forms/useWriteKey'
import { useFailureShownInPlace } from '@/ui/lists/oldCopies'
import { useLatest, useRows } from '@/ui/lists/useLatest'
import { toast } from '@/ui/overlays/toast'
import { type FillEntry, fillRecord, fillText, isReportable, wrongInFill } from './fillEntry'

/**
 * Form to report output on behalf of a worker. Its values are kept while the page is open, even if the sheet
 * is closed. Submitting closes it and clears the product and quantity, but not the worker.
 */
export function useFillForm(showFillPopup: Ref<boolean>) {
  const router = useRouter()
  const factory = useFactoryStore()
  const fillForm = reactive<FillEntry>({
    quantity: '',
    gross: '',
    tare: '',
    unit: '个',
    quality: 'good',
    workDate: factoryToday(),
  })

  const staff = useLatest(async () =>
    readList<StaffMember>(await factory.fetchStaff())
      .filter(({ status }) => status !== 'resigned')
      // Members of teams first, because they report most of the output.
      .sort((one, other) => Number(!one.group_id) - Number(!other.group_id)),
  )
  const catalogue = useRows(() => factory.fetchProducts())
  /**
   * Loads the factory's settings. Without them, a defective piece would be sent without its quality and be
   * paid in full.
   */
  const loadSettings = () => factory.loadConfig().catch(() => undefined)
  void loadSettings()

  const selectedWorker = computed(() => staff.data?.find(({ id }) => id === fillForm.workerId))
  const teamProducts = useLatest(() => selectedWorker.value?.group_id ?? undefined, staffApi.getGroupProducts)
  watch(
    () => teamProducts.error,
    (failure) => failure && toast.fail('加载该班组产品失败，请重试'),
  )
  useFailureShownInPlace(() => [teamProducts.error])
  /**
   * The products that the worker can report: those of the team, completed from the catalogue. Workers without
   * a team, or whose team has no products, can report everything that the factory makes.
   */
  const products = computed(() =>
    teamProducts.data?.length
      ? teamProducts.data.map((product) => ({
          ...catalogue.data?.find(({ id }) => Number(id) === Number(product.id)),
          ...product,
        }))
      : (catalogue.data ?? []).filter(isReportable),
  )
  /** The products with their loading state: the team's until they are loaded, then the catalogue's. */
  const productOptions = computed(() => {
    const source = selectedWorker.value?.group_id && !teamProducts.data ? teamProducts : catalogue
    return { ...source, data: source.data && products.value }
  })
  const product = computed(() => products.value.find(({ id }) => id === fillForm.productId))
  const subject = () => ({ worker: selectedWorker.value, product: product.value })

  const isPicking = ref(false)
  const showProductPicker = computed({
    get: () => isPicking.value,
    set(opens) {
      if (opens && !selectedWorker.value) toast.info('请先选择员工')
      else isPicking.value = opens
    },
  })

  const clearMeasure = () => Object.assign(fillForm, { quantity: '', gross: '', tare: '' })
  const latestDay = ref(factoryToday())
  const key = useWriteKey()
  const { busy, noResponse, faults, submit } = useSubmit<FillEntry>()

  watch(
    showFillPopup,
    (opens) => {
      if (!opens) return
      latestDay.value = factoryToday()
      // A started entry keeps its date.
      if (!fillForm.productId) fillForm.workDate = latestDay.value
      if (!Object.keys(factory.config).length) void loadSettings()
    },
    { immediate: true },
  )

  const hasSettings = () => Object.keys(factory.config).length > 0
  /**
   * Loads missing settings before submitting. If the factory checks quality, the user has to choose it first.
   */
  async function isQualityChosen() {
    if (hasSettings()) return true
    await loadSettings()
    if (!hasSettings()) toast.fail('工厂设置还没加载，请检查网络后重试')
    else if (!factory.isEnabled('quality_enabled')) return true
    else toast.info('请确认品质后再提交')
    return false
  }

  const submitFill = () =>
    submit({
      wrong: () => wrongInFill(fillForm, subject()),
      confirm: isQualityChosen,
      body: () => fillRecord(fillForm, subject(), factory.isEnabled('quality_enabled')),
      key,
      send: (record, options) =>
        factory.submitRecord(record, { ...options, summary: fillText(fillForm, subject()) }),
      close() {
        showFillPopup.value = false
        fillForm.productId = undefined
        clearMeasure()
      },
      saved: () => toast.success('录入成功'),
      failed: '录入失败，请重试',
    })

  return reactive({
    fillForm,
    faults,
    staff,
    productOptions,
    product,
    selectedWorker,
    isWeighed: computed(() => isWeighed(product.value)),
    isShared: computed(() => isShared(product.value)),
    checksQuality: computed(() => factory.isEnabled('quality_enabled')),
    showProductPicker,
    latestDay,
    sheet: reactive({ isOpen: showFillPopup, busy, noResponse, submit: submitFill }),

    selectWorker(id?: number) {
      fillForm.workerId = id
      fillForm.productId = undefined
    },
    selectProduct(id?: number) {
      fillForm.productId = id
      fillForm.unit = product.value?.unit || '个'
      clearMeasure()
    },
    /** Opens the product page, for new factories that have no products yet. */
    goProducts() {
      isPicking.value = false
      showFillPopup.value = false
      void router.push('/factory/products')
    },
  })
}
