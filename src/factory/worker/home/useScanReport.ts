import { useRoute, useRouter } from 'vue-router'
import type { ScanResolution } from '@/core/model/work/production'
import type { FactoryProduct } from '@/core/model/products/products'
import { useFactoryStore } from '@/core/stores/factory'
import { toast } from '@/ui/overlays/toast'

type OpenReport = (start: { product: FactoryProduct; quantity?: string }) => void

/**
 * Opens the report form for a scanned product or a link with a product, and the list of work orders for a
 * scanned order. Factories that use work orders have no report form: a message says so.
 */
export function useScanReport(openReport: OpenReport) {
  const route = useRoute()
  const router = useRouter()
  const factory = useFactoryStore()
  let link = route.query

  function onScanResolved({ payload: { code_type, product, order } }: { payload: ScanResolution }) {
    if (code_type === 'product' && product) {
      if (factory.productionMode === 'dispatch') toast.info('本厂当前是派工工单模式，请扫派工单码')
      else openReport({ product })
    }
    if (code_type === 'dispatch_order' && order) {
      const query = { order_id: order.id, scan: 1, ...(order.status && { status: order.status }) }
      void router.push({ path: '/factory/worker-dispatch', query })
    }
  }

  /**
   * Opens the report form for the product in the address, and removes it from there. Call this once the
   * products and the production mode are loaded.
   */
  function followLink(products: FactoryProduct[]) {
    const { product_id, report_product_id, report_quantity, report_unit } = link
    const id = report_product_id ?? product_id
    if (!id) return
    link = {}
    void router.replace(route.path)
    const product = products.find((each) => String(each.id) === id)
    if (factory.productionMode === 'dispatch') toast.info('本厂当前是派工工单模式，请扫派工单码')
    else if (!product)
      toast.info(report_product_id ? '没找到该产品，请手动选择后报工' : '没找到这个产品，请手动选择后报工')
    else if (report_product_id) {
      const unit = String(report_unit || product.unit || '个')
      const quantity = Number(report_quantity) > 0 ? String(report_quantity) : ''
      openReport({ product: { ...product, unit }, quantity })
      toast.info(`已填好 ${product.name}${quantity && ` × ${quantity}${unit}`}，请核对后点「提交报工」`)
    } else {
      openReport({ product })
      toast.info(`已扫到「${product.name}」，填好数量后点「提交报工」`)
    }
  }
  return { onScanResolved, followLink }
}
