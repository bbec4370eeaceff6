/*
 * Pins the clock to check the last day on which an archived place still accepts records.
 */
import { afterEach, expect, it, vi } from 'vitest'
import type { WorkPlace } from '@/core/model/independent'
import { acceptsRecords } from './useWorkPlaceChoice'

afterEach(() => void vi.useRealTimers())

it('accepts records for an archived place for seven more days', () => {
  vi.useFakeTimers({ now: new Date('2026-03-08T23:30:00+08:00') })
  const ended = (archived_at: string | null) => acceptsRecords({ status: 'ended', archived_at } as WorkPlace)
  expect(acceptsRecords({ status: 'active' } as WorkPlace)).toBe(true)
  // 1 March plus seven days is 8 March, still today; 28 February gives 7 March, already past.
  expect(['2026-03-01 08:00:00', '2026-02-28 23:59:00', null].map(ended)).toEqual([true, false, false])
})
