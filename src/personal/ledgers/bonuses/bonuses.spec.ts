/*
 * Checks that sumOfMonth selects by both month and year and adds amounts given as text or numbers.
 */
import { expect, it } from 'vitest'
import type { BonusRecord } from '@/core/model/independent'
import { sumOfMonth } from './bonuses'

it('adds up only the bonuses of the given month', () => {
  const bonus = (amount: string | number, month: number | null, year = 2027) =>
    ({ id: 1, bonus_type: 'monthly', amount, month, year, note: null }) as BonusRecord
  // The first three make 1000.3; the null month and the year 2026 are left out.
  const bonuses = [bonus('0.10', 3), bonus(0.2, 3), bonus(1000, 3), bonus(5, null), bonus(7, 3, 2026)]
  expect(sumOfMonth(bonuses, '2027-03')).toBe(1000.3)
})
