/** What a movement is called, and whether that is good or bad to see. */
type MoveTypes = Record<string, readonly [text: string, tone?: 'good' | 'info' | 'warn' | 'bad']>

/** Goods on their way between two warehouses: each side is a movement of its own. */
export const TRANSFER_SIDES: MoveTypes = {
  transfer_out: ['调出', 'warn'],
  transfer_in: ['调入', 'good'],
}

/** Why stock changed, as the office reads it. */
export const FLOW_TYPES: MoveTypes = {
  ...TRANSFER_SIDES,
  purchase_in: ['采购入库', 'info'],
  production_consume: ['生产消耗', 'warn'],
  product_in: ['成品入库', 'good'],
  sales_out: ['销售出库', 'bad'],
  adjustment_in: ['盘点入库'],
  adjustment_out: ['盘点出库', 'bad'],
  waste: ['报损', 'bad'],
  return_to_production: ['返工退库'],
  initial_in: ['期初入库', 'info'],
  material_out: ['物料出库', 'warn'],
  produce_in: ['生产入库', 'good'],
}

/** The same for whoever keeps a warehouse. */
export const KEEPER_TYPES: MoveTypes = {
  ...FLOW_TYPES,
  adjustment_in: ['入库', 'good'],
  adjustment_out: ['出库', 'bad'],
  return_to_production: ['返工退库', 'warn'],
}
