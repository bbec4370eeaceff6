import { formatDateTimeShort } from '@/core/format/dates'
import type { InventoryLog } from '@/core/model/stock/stock'

/** Time of a stock movement, as text; empty if it is missing. */
export const movementTimeText = ({ created_at_text, created_at }: InventoryLog) =>
  created_at_text || formatDateTimeShort(created_at) || created_at || ''
