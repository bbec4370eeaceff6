/*
 * Gives resource the rules for a user's bonuses: check turns the typed fields into the stored ones
 * and adds the key of the write.
 */
import type { Api } from '../api'
import { requestedMonth, text, typedFen } from '../fields'
import { type StoredFields, resource } from '../resource'
import type { BonusFields } from '../workBook'

/** Bonuses that independent workers enter themselves. */
export function addBonusRoutes(api: Api) {
  resource(api, '/independent/bonuses', 'bonus', {
    of: 'user',
    filters: ['year', 'month'],
    check(fields, { writeKey }): StoredFields<BonusFields> {
      // Year and month are stored as separate numbers, so 2024-03 becomes 2024 and 3.
      const [year, month] = requestedMonth({ year: text(fields.year), month: text(fields.month) }).split('-')
      return {
        bonus_type: fields.bonus_type === 'yearly' ? 'yearly' : 'monthly',
        amount: typedFen(fields.amount, '请输入有效金额') / 100,
        year: Number(year),
        month: Number(month),
        note: text(fields.note, 'note') || null,
        idempotency_key: writeKey,
      }
    },
  })
}
