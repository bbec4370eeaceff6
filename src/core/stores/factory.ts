/*
 * Holds the state that a factory's screens share and keeps it in step with the service. Reads fill
 * lists that ignore overtaken responses, and most writes to those lists trigger a reload in the
 * background. Feature switches go another way: a change shows at once, waits in a queue, is saved
 * with the last known revision and is then replaced by what the service returns. The factory's id
 * comes from a join made here or, failing that, from the user store.
 */
import { computed, ref, shallowRef } from 'vue'
import { factoryApi } from '../api/factory'
import { httpClient } from '../http/client'
import { isDegraded } from '../http/degraded'
import { readPage } from '../http/readList'
import * as mirror from '../mirror/reads'
import { type FactoryConfig, type FactoryProfile, isOn } from '../model/office/factory'
import type { ProductionRecord } from '../model/work/production'
import type { FactoryProduct } from '../model/products/products'
import type { StaffMember } from '../model/people/staff'
import type { PurchaseOrder, SalesOrder } from '../model/trade/trade'
import type { SalaryStatement } from '../model/pay/wages'
import { defineStore } from './defineStore'
import { useUserStore } from './user'

/**
 * `never` as the parameter type lets functions with any kind of query match, since parameters are
 * checked in the opposite direction.
 */
type QueryOf<Read extends (query: never, ...more: never[]) => unknown> = Parameters<Read>[0]

/** A list that only the latest request may fill, so that a slow one can't restore old rows. */
function useRows<T>() {
  // Shallow, so screens update when the array is replaced, not when a row is changed or pushed in
  // place.
  const rows = shallowRef<T[]>([])
  const total = ref(0)
  let latestRequest = 0

  // The number is taken before waiting. If request 1 is slow and request 2 starts meanwhile,
  // response 1 finds `latestRequest` at 2 and leaves the rows alone, but its caller still receives
  // it. A failed request throws and keeps the present rows.
  async function fill<Reply>(request: Promise<Reply>): Promise<Reply> {
    const thisRequest = ++latestRequest
    const response = await request
    if (thisRequest === latestRequest) ({ list: rows.value, total: total.value } = readPage<T>(response))
    return response
  }
  function clear() {
    // Makes running requests outdated, so that a response arriving after the reset can't fill the
    // list again.
    latestRequest++
    rows.value = []
    total.value = 0
  }
  return { rows, total, fill, clear }
}

/**
 * Data that a factory's screens share, such as staff, products and feature switches, and functions that load
 * and change it. It is kept in memory only.
 */
export const useFactoryStore = defineStore(() => {
  const user = useUserStore()

  // Set by joining and placed before the user store's values, which may still name the previous
  // factory or none.
  const joinedId = ref<number | null>(null)
  const factoryId = computed(
    () => joinedId.value ?? user.factoryInfo?.id ?? user.userInfo?.factory_id ?? null,
  )
  const factoryName = ref('')
  const inviteCode = ref<string | null>(null)
  const inviteCodeExpires = ref<string | null>(null)
  const isOwner = computed(() => user.userInfo?.factory_role === 'boss')

  // A counter rather than a flag, because requests overlap: when one of two ends, it goes from 2
  // to 1 and loading stays on.
  const running = ref(0)
  const loading = computed(() => running.value > 0)
  async function showLoading<T>(work: Promise<T>): Promise<T> {
    running.value++
    try {
      return await work
    } finally {
      running.value--
    }
  }

  // ---- lists, read from the mirror if it holds them completely

  const staff = useRows<StaffMember>()
  const products = useRows<FactoryProduct>()
  const records = useRows<ProductionRecord>()
  const purchases = useRows<PurchaseOrder>()
  const sales = useRows<SalesOrder>()
  const salaries = useRows<SalaryStatement>()
  // Covers the loaded rows alone, so it can be far shorter than `staffTotal` when the service
  // returned one page or a search result.
  const activeStaff = computed(() => staff.rows.value.filter(({ status }) => status === 'active'))

  // The request to the service is passed as a function, so that the mirror decides whether it is
  // made. The query has a default because `thenReload` calls this without arguments.
  const fetchStaff = (query: QueryOf<typeof factoryApi.staff> = {}) =>
    showLoading(staff.fill(mirror.staff(query, () => factoryApi.staff(query))))
  const fetchProducts = () => products.fill(mirror.products(() => factoryApi.products()))
  const fetchRecords = (query: QueryOf<typeof factoryApi.records> = {}) =>
    showLoading(records.fill(mirror.records(query, () => factoryApi.records(query))))
  const fetchPurchases = (query: QueryOf<typeof factoryApi.purchases> = {}) =>
    purchases.fill(mirror.purchases(query, () => factoryApi.purchases(query)))
  const fetchSales = (query: QueryOf<typeof factoryApi.sales> = {}) =>
    sales.fill(mirror.sales(query, () => factoryApi.sales(query)))
  // Unlike the lists above, salaries are read directly from the service, without the mirror.
  const fetchSalaries = (query: QueryOf<typeof factoryApi.salaries> = {}) =>
    salaries.fill(factoryApi.salaries(query))

  /**
   * Wraps a write so that its list reloads afterwards. The write doesn't wait for that, and errors in
   * reloading are ignored.
   */
  const thenReload =
    <Args extends unknown[], T>(write: (...args: Args) => Promise<T>, reload: () => Promise<unknown>) =>
    async (...args: Args): Promise<T> => {
      // If the write fails, the error goes to the caller and nothing is reloaded.
      const response = await write(...args)
      reload().catch(() => undefined)
      return response
    }

  // ---- the factory itself

  async function joinFactory(code: string) {
    const response = await showLoading(factoryApi.join(code))
    joinedId.value = response.factory_id
    factoryName.value = response.factory_name
    return response
  }

  async function generateInviteCode() {
    const response = await factoryApi.invite()
    inviteCode.value = response.code ?? null
    inviteCodeExpires.value = response.expires_at ?? null
    return response
  }

  async function fetchSettings() {
    const response: FactoryProfile & { data?: FactoryProfile } = await factoryApi.getSettings()
    // The profile may come wrapped in `data` or bare. `||` also passes over an empty name, whereas
    // the returned profile is chosen by whether `data` exists.
    factoryName.value = response.data?.name || response.name || ''
    return response.data ?? response
  }

  async function updateSettings(settings: FactoryProfile) {
    const response = await factoryApi.updateSettings(settings)
    if (settings.name) factoryName.value = settings.name
    return response
  }

  // ---- feature switches

  const config = shallowRef<FactoryConfig>({})
  /** The configuration as last loaded, without changes that are still being saved. */
  let servedConfig: FactoryConfig = {}
  // The end of the queue of saves. It holds a promise that doesn't reject, so a failed save can't
  // block those after it.
  let lastSave: Promise<unknown> = Promise.resolve()

  async function loadConfig() {
    const response = await httpClient.get<{ data?: FactoryConfig } | null>('/factory/config')
    // An old copy lacks later changes.
    if (isDegraded(response) && Object.keys(servedConfig).length) return
    // Both names now point to the same object, so neither may be changed in place: an edit to
    // `config` would also alter what a failed save goes back to. An empty response gives {}.
    config.value = servedConfig = response?.data ?? (response as FactoryConfig | null) ?? {}
  }

  async function saveConfig(updates: FactoryConfig) {
    // Applied a second time because the reload after the previous save may have replaced `config`
    // with values that lack this change.
    config.value = { ...servedConfig, ...updates }
    // An empty or missing revision becomes undefined, which JSON leaves out. This happens before
    // the first load, and after a save whose reload failed.
    const expectedConfigRevision = servedConfig.config_revision || undefined
    try {
      await httpClient.put('/factory/config', { updates, expectedConfigRevision })
      // Only the service knows the new revision.
      servedConfig = { ...servedConfig, ...updates, config_revision: '' }
    } catch (failure) {
      config.value = servedConfig
      throw failure
    } finally {
      // Awaited, so that the next save in the queue finds the new revision. Its errors are
      // dropped: thrown from here, they would make a successful save look failed or hide the real
      // failure.
      await loadConfig().catch(() => undefined)
    }
  }

  /**
   * Changes switches at once, then saves them. Saves run one after another, because each must send the
   * revision that the previous one created.
   */
  function updateConfig(updates: FactoryConfig): Promise<void> {
    // Builds on the shown values, not the served ones, so that earlier changes still waiting in
    // the queue stay visible.
    config.value = { ...config.value, ...updates }
    const saving = lastSave.then(() => saveConfig(updates))
    // The caller gets `saving`, with its error; the queue continues from a copy without it.
    lastSave = saving.catch(() => undefined)
    return saving
  }

  // Until the configuration is loaded it is {}, so switches read as off and the production mode is
  // "active".
  const isEnabled = (key: string) => isOn(config.value, key)
  /** "dispatch" if workers complete assigned orders, "active" if they report their own output. */
  const productionMode = computed(() =>
    config.value.production_mode === 'dispatch' && isEnabled('dispatch_enabled') ? 'dispatch' : 'active',
  )

  // ---- announcements

  const unreadAnnounceCount = ref(0)

  async function fetchUnreadCount() {
    try {
      const response = await httpClient.get<number | { count?: number; unread?: number } | null>(
        '/factory/announce/unread-count',
      )
      // `??` keeps a count of 0, where `||` would go on to `unread`.
      const count = typeof response === 'number' ? response : (response?.count ?? response?.unread)
      // A missing or non-numeric count becomes NaN and then 0.
      unreadAnnounceCount.value = Number(count) || 0
    } catch {
      // The old count is kept until the next attempt.
    }
  }

  // Leaves the switches and the unread count as they are. `factoryId` falls back to the user
  // store, so it needn't become null.
  function resetState() {
    joinedId.value = null
    factoryName.value = ''
    inviteCode.value = inviteCodeExpires.value = null
    for (const list of [staff, products, records, purchases, sales, salaries]) list.clear()
  }

  // `defineStore` makes this object reactive, which unwraps the refs: screens read `staffList` as
  // an array and can assign `config` directly. The API functions are handed over detached from
  // `factoryApi`, so they must not rely on `this`.
  return {
    factoryId,
    factoryName,
    isOwner,
    loading,
    joinFactory,
    inviteCode,
    inviteCodeExpires,
    generateInviteCode,
    // Keeps nothing in the store; the caller has to hold on to the response.
    fetchDashboard: () => showLoading(factoryApi.dashboard()),
    fetchSettings,
    updateSettings,
    resetState,

    staffList: staff.rows,
    staffTotal: staff.total,
    activeStaff,
    fetchStaff,
    addStaff: thenReload(factoryApi.addStaff, fetchStaff),
    updateStaff: thenReload(factoryApi.updateStaff, fetchStaff),
    removeStaff: thenReload(factoryApi.deleteStaff, fetchStaff),
    fetchGroups: factoryApi.groups,
    updateWages: factoryApi.updateWages,

    productList: products.rows,
    fetchProducts,
    addProduct: thenReload(factoryApi.addProduct, fetchProducts),
    updateProduct: thenReload(factoryApi.updateProduct, fetchProducts),
    deleteProduct: thenReload(factoryApi.deleteProduct, fetchProducts),

    recordsList: records.rows,
    fetchRecords,
    submitRecord: factoryApi.submitRecord,
    updateRecord: thenReload(factoryApi.updateRecord, fetchRecords),
    deleteRecord: thenReload(factoryApi.deleteRecord, fetchRecords),

    purchasesList: purchases.rows,
    fetchPurchases,
    submitPurchase: thenReload(factoryApi.submitPurchase, fetchPurchases),
    deletePurchase: thenReload(factoryApi.deletePurchase, fetchPurchases),

    salesList: sales.rows,
    fetchSales,
    submitSale: thenReload(factoryApi.submitSale, fetchSales),
    deleteSale: thenReload(factoryApi.deleteSale, fetchSales),

    salaryList: salaries.rows,
    fetchSalaries,

    config,
    loadConfig,
    updateConfig,
    isEnabled,
    productionMode,

    unreadAnnounceCount,
    fetchUnreadCount,
  }
})
