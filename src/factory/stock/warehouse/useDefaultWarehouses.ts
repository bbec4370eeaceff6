import { onMounted } from 'vue'
import { factoryApi } from '@/core/api/factory'
import { multiWarehouseApi } from '@/core/api/factory/stock'
import { errorText } from '@/core/http/errors'
import { readList } from '@/core/http/readList'
import { useUserStore } from '@/core/stores/user'

const DEFAULTS = [
  { name: '原材料仓', type: 'material' },
  { name: '成品仓', type: 'product' },
]

/**
 * When the page opens, creates the first two warehouses if the factory has none, not even disabled ones, and
 * the user may manage them. Errors are only logged.
 */
export function useDefaultWarehouses() {
  const user = useUserStore()
  onMounted(async () => {
    if (!user.hasPermission('warehouse.manage')) return
    try {
      if (readList(await multiWarehouseApi.list()).length) return
      for (const warehouse of DEFAULTS)
        await factoryApi.addWarehouse(warehouse, {
          idempotencyKey: `first-warehouse:${user.factoryInfo?.id}:${warehouse.type}`,
          quiet: true,
        })
    } catch (failure) {
      console.error('初始化仓库失败', errorText(failure))
    }
  })
}
