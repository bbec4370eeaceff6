/*
 * Creates quality inspections by walking through the days, with products and check types taking
 * turns. Each inspection is stored first, because its defect rows need its id, and the quantities
 * of those rows add up to its defect quantity.
 */
import type { Row } from '../database'
import type { Chronicle } from './chronicle'

const TYPES = ['incoming', 'in_process', 'outgoing'] as const
const DEFECTS = ['毛刺', '尺寸偏差', '表面划伤', '孔位偏移', '镀层不匀', '铆接松动']

/** One inspection for each working day, and three more for the last. The final one has no result yet. */
export function seedQuality({ add, days, between, byNow, at }: Chronicle, products: Row<{ name: string }>[]) {
  const inspected = [...days, ...Array<string>(3).fill(days.at(-1)!)]
  inspected.forEach((day, place) => {
    const product = products[place % products.length]!
    const created_at = at(day, byNow(day, 600 + (place % 4) * 45))
    const total_qty = between(4, 20) * 10
    const isOpen = place === inspected.length - 1
    // An open inspection counts as 0 here, so that no defect rows follow. Otherwise a third have
    // none, and 200 pieces have at most 23.
    const defect_qty = isOpen || between(1, 3) === 1 ? 0 : between(1, Math.ceil(total_qty / 9))
    const check = add('quality_check', {
      batch_no: `QC${day.replaceAll('-', '')}-${String(place + 1).padStart(4, '0')}`,
      product_id: product.id,
      product_name: product.name,
      check_type: TYPES[place % TYPES.length]!,
      total_qty,
      pass_qty: isOpen ? null : total_qty - defect_qty,
      defect_qty: isOpen ? null : defect_qty,
      result: isOpen ? 'pending' : defect_qty ? 'fail' : 'pass',
      idempotency_key: '',
      created_at,
    })
    const defect = { check_id: check.id, idempotency_key: '', created_at }
    // The defects are split into two rows, the larger half first: 5 become 3 and 2. A single
    // defect makes one row, and 0 makes none.
    const first = Math.ceil(defect_qty / 2)
    // The two indexes always differ, since their remainders by 3 do, so the two rows never name
    // the same defect.
    if (first) add('quality_defect', { ...defect, defect_type: DEFECTS[place % 6], qty: first })
    if (defect_qty > first)
      add('quality_defect', { ...defect, defect_type: DEFECTS[(place + 2) % 3], qty: defect_qty - first })
  })
}
