import type { Kind, Kinds } from './kinds'

/**
 * For each kind, the fields that decide whether work entries and punches are accepted, for whom and at which
 * price. If one of them changes while an entry is queued on a device, its value from when the entry was made
 * counts.
 */
export const DECISIVE: { readonly [K in Kind]?: readonly (keyof Kinds[K] & string)[] } = {
  account: ['factory_id', 'factory_role', 'group_id'],
  group: ['leader_id'],
  product: [
    'status',
    'unit',
    'unit_price',
    'price_mode',
    'wage_mode',
    'default_weight_per_unit',
    'defective_settle_pct',
  ],
  config: ['values'],
  attendance_rules: [
    'work_start',
    'work_end',
    'work_days',
    'late_threshold',
    'early_threshold',
    'late_fine',
    'early_fine',
    'absent_fine',
  ],
  tier_price: ['unit_price', 'rate_unit_id'],
  dispatch_order: ['status', 'assignee_id', 'target_quantity', 'unit_price'],
  work_product: ['unit_price', 'unit', 'piece_rate_type'],
  work_place: ['default_daily_rate_cents'],
  boss_account: ['status'],
}

/** Kinds to which queued entries may still refer after the row was deleted. */
export const KINDS_USED_AFTER_DELETION: Kind[] = ['group', 'work_product', 'book_category', 'boss_account']

/** The former values of the `DECISIVE` fields that a change replaces; undefined if there are none. */
export function decisivePart(kind: Kind, before: object, after: object) {
  const fields: readonly string[] = DECISIVE[kind] ?? []
  const was = Object.entries(before).filter(
    ([field, value]) => fields.includes(field) && Reflect.get(after, field) !== value,
  )
  return was.length ? Object.fromEntries(was) : undefined
}
