import { readDecimal } from '@/core/format/typedNumber'
import { warehouseTypeLabel } from '@/core/format/warehouseType'
import { ApiError, errorText } from '@/core/http/errors'
import type { Material, TransferRequest, WarehouseInfo } from '@/core/model/stock/stock'

/** Whether a warehouse is in use. One without a status isn't. */
export const isEnabled = ({ status }: WarehouseInfo) => status === 'active' || status === 1

const COLOURS: Record<string, string> = {
  原材料: 'var(--primary)',
  半成品: 'var(--purple)',
  成品: 'var(--success)',
  次品: 'var(--warning)',
  废料: 'var(--danger)',
}
/** CSS colour for a warehouse type; grey for unknown types. */
export const warehouseTypeColour = (value?: string | null) =>
  COLOURS[warehouseTypeLabel(value)] ?? 'var(--text-secondary)'

/** Input for a transfer between warehouses. */
export interface Transfer {
  to_warehouse_id: number | null
  material_id: number | null
  material: Material | null
  quantity: string
  remark: string
}

/** Errors by field. The available stock is checked by the service. */
export const wrongInTransfer = ({ to_warehouse_id, material_id, quantity }: Transfer) => ({
  to_warehouse_id: !to_warehouse_id && '请选择目标仓库',
  material_id: !material_id && '请选择物料',
  quantity: !((readDecimal(quantity) ?? 0) > 0) && '请输入有效的调拨数量',
})

export const transferBody = (
  { to_warehouse_id, material_id, quantity, remark }: Transfer,
  from_warehouse_id: number,
): TransferRequest => ({
  from_warehouse_id,
  to_warehouse_id: to_warehouse_id!,
  material_id: material_id!,
  quantity: readDecimal(quantity)!,
  remark: remark.trim() || undefined,
})

interface Reference {
  where: string
  count: number
}

/**
 * Error message for a warehouse that can't be disabled: what still refers to it, or else the service's
 * message.
 */
export function disableErrorText(failure: unknown): string {
  const body = failure instanceof ApiError ? (failure.response?.data as { data?: unknown }) : undefined
  const { refs } = Object(body?.data) as { refs?: Reference[] }
  if (!refs?.length) return errorText(failure, '停用失败')
  return `无法停用，仍被引用：${refs.map(({ where, count }) => `${where} ${count} 处`).join('、')}`
}
