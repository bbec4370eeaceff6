import type { InventoryRow } from '@/core/model/stock/stock'

/** Tells two items of one name apart; products often bear it in their name already. */
export const specOf = ({ item_spec, item_name }: Pick<InventoryRow, 'item_spec' | 'item_name'>) =>
  item_spec && !item_name?.includes(item_spec) ? item_spec : ''
