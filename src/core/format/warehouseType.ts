interface WarehouseType {
  /** The stored value. */
  value: string
  /** What the warehouse is for. */
  label: string
  /** The default name for a new warehouse of this type. */
  name: string
  /** Other values for the same type, from earlier versions or other sources. */
  also?: string[]
}

/** All types of warehouses, for forms and for choosing where goods are stored. */
export const WAREHOUSE_TYPES: WarehouseType[] = [
  { value: 'raw', label: '原材料', name: '原料仓', also: ['material', 'raw_material'] },
  { value: 'semi', label: '半成品', name: '半成品仓', also: ['semi_finished'] },
  { value: 'finished', label: '成品', name: '成品仓', also: ['product', 'finished_product'] },
  { value: 'waste', label: '废料', name: '废料仓', also: ['scrap'] },
  { value: 'tool', label: '工具', name: '工具仓' },
  { value: 'pack', label: '包装', name: '包装仓' },
  { value: 'defective', label: '次品', name: '次品仓' },
  { value: 'general', label: '综合', name: '综合仓' },
]

const LABELS = new Map(
  WAREHOUSE_TYPES.flatMap(({ value, label, also = [] }) => [value, ...also].map((code) => [code, label])),
)

/** The label of a warehouse type; an unknown type is returned as it is. */
export const warehouseTypeLabel = (value?: string | null): string => LABELS.get(value ?? '') ?? value ?? ''
