import type { InventoryRow } from '@/core/model/stock/stock'

/** Specification of an item; empty if the item's name already contains it. */
export const specNotInName = ({ item_spec, item_name }: Pick<InventoryRow, 'item_spec' | 'item_name'>) =>
  item_spec && !item_name?.includes(item_spec) ? item_spec : ''
