/*
 * Combines the service's low-stock rows with dismissals kept in local storage. When new rows
 * arrive, dismissals that have ended are removed first, and the visible alerts are computed from
 * the rest. Dismissing an alert writes to storage and then updates the shared `dismissed` state,
 * which hides it.
 */
import { computed, reactive, ref, watch } from 'vue'
import { useRouter } from 'vue-router'
import { factoryApi } from '@/core/api/factory'
import type { LowStockRow } from '@/core/model/stock/stock'
import { useUserStore } from '@/core/stores/user'
import { localStore } from '@/platform/device/storage'
import { useRows } from '@/ui/lists/useLatest'
import { alertsLeft, type Dismissals, dismissalKey, dismissalsLeft } from './lowStock'

/**
 * Loads low-stock alerts, without those dismissed on this device. A dismissal ends when the stock reaches the
 * item's threshold again.
 */
export function useLowStockAlerts() {
  const router = useRouter()
  const user = useUserStore()
  // Separates the dismissals of different factories on one device. The key is built once, when the
  // composable is set up.
  const key = `tlx-lowstock-dismissed:${user.userInfo?.factory_id ?? user.factoryInfo?.id ?? 'unknown'}`
  // `Object` turns null or undefined into an empty object, so the callers needn't check for
  // missing data.
  const stored = () => Object(localStore.getJson<Dismissals>(key)) as Dismissals

  const lowStock = useRows(() => factoryApi.inventoryLowStock(), ['inventory'])
  const dismissed = ref(stored())
  watch(
    () => lowStock.data,
    (rows) => {
      // Without rows nothing is known about the stock; treating that as an empty list would end
      // every dismissal.
      if (!rows) return
      const before = stored()
      const left = dismissalsLeft(rows, before)
      // `dismissalsLeft` can only remove entries, so a smaller count is enough to detect a change.
      if (Object.keys(left).length < Object.keys(before).length) localStore.setJson(key, left)
      dismissed.value = left
    },
  )
  return reactive({
    data: computed(() => lowStock.data && alertsLeft(lowStock.data, dismissed.value)),
    error: computed(() => lowStock.error),
    loading: computed(() => lowStock.loading),
    reload: lowStock.reload,
    dismissLowStock(row: LowStockRow) {
      // Merges into what is stored now, so entries saved there since the last read aren't lost.
      localStore.setJson(key, { ...stored(), [dismissalKey(row)]: Date.now() })
      // Read again from storage: if it couldn't be saved, the alert stays.
      dismissed.value = stored()
    },
    goPurchase: ({ material_id, material_name, shortage }: LowStockRow) =>
      router.push({
        path: '/factory/purchases',
        query: { material: material_name, material_id: String(material_id), qty: String(shortage) },
      }),
  })
}
