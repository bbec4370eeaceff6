/** The label of each type of stock movement, and its colour. */
type MoveTypes = Record<string, readonly [text: string, tone?: 'good' | 'info' | 'warn' | 'bad']>

/** Labels and colours of the two movements of a transfer between warehouses. */
export const TRANSFER_SIDES: MoveTypes = {
  transfer_out: ['调出', 'warn'],
  transfer_in: ['调入', 'good'],
}

/** Labels and colours of stock movements on the warehouse pages. Adjustments are labelled as stocktaking. */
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

/**
 * Labels and colours of stock movements in the inventory and its report. Adjustments are labelled as in or
 * out.
 */
export const SIMPLE_FLOW_TYPES: MoveTypes = {
  ...FLOW_TYPES,
  adjustment_in: ['入库', 'good'],
  adjustment_out: ['出库', 'bad'],
  return_to_production: ['返工退库', 'warn'],
}
