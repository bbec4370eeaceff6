import { multiWarehouseApi } from '@/core/api/warehouse'
import type { WarehouseInfo } from '@/core/model/stock'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { type Transfer, transferBody, wrongInTransfer } from './warehouses'

/** Moves goods out of the warehouse that it is opened for. */
export const useTransfer = () =>
  useFormSheet({
    fields: (_from: WarehouseInfo): Transfer => ({
      to_warehouse_id: null,
      material_id: null,
      quantity: '',
      remark: '',
    }),
    wrong: wrongInTransfer,
    body: (fields, from) => transferBody(fields, from.id),
    send: multiWarehouseApi.transfer,
    dropsRefused: true,
    done: '调拨成功',
    failed: '调拨失败',
  })
