import { scrapApi } from '@/core/api/factory/stock'
import { readDecimal } from '@/core/format/typedNumber'
import type { WasteStockRow } from '@/core/model/stock/scrap'
import { timeKey } from '@/platform/device/keys'
import { useFormSheet } from '@/ui/forms/useFormSheet'

/**
 * Form for selling scrap for cash, which the service takes out of the stock. `closed` is called once the sale
 * is saved, or queued on this device.
 */
export const useScrapSale = (closed: () => unknown) =>
  useFormSheet({
    name: 'sale of scrap',
    fields: () => ({
      scrap: undefined as WasteStockRow | undefined,
      quantity: '',
      unit_price: '',
      customer: '',
      customer_id: null as number | null,
    }),
    wrong: ({ scrap, quantity, unit_price, customer_id }) => ({
      scrap: !scrap && '请选择要卖的废料',
      customer_id: !customer_id && '请选择客户（合作方）',
      quantity: !readDecimal(quantity) && '请填写有效数量',
      unit_price: readDecimal(unit_price) === undefined && '请填写有效单价',
    }),
    body({ scrap, ...fields }) {
      const [quantity, unit_price] = [readDecimal(fields.quantity)!, readDecimal(fields.unit_price)!]
      return {
        product_name: scrap!.material_name,
        quantity,
        unit: scrap!.unit || 'kg',
        unit_price,
        total: quantity * unit_price,
        warehouse_id: scrap!.warehouse_id,
        // Several materials can have the same name.
        material_id: scrap!.material_id,
        customer: fields.customer || undefined,
        customer_id: fields.customer_id,
        payment_mode: 'cash' as const,
      }
    },
    send: scrapApi.sell,
    makeKey: () => timeKey('scrap.sell:'),
    closed,
    done: '卖出成功，废料库已减库存',
    failed: '卖出失败',
  })
