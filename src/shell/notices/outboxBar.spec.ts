/*
 * Checks the texts of the outbox bar, for the whole list and for a single write, and when the bar
 * learns that a phone is offline. The texts come from pure functions; the offline check runs on
 * fake timers with a simulated connection.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { OutboxItem } from '@/core/outbox/outbox'
import { createOfflineConfirmer, outboxListView, phaseView } from './outboxBar'

const conflict = { server: null, client: null, message: '' }

// A missing `retries` counts as 2, so such a failed write is an error, while one with `retries: 1`
// still waits. In the mixed lists the order of the checks decides: conflict, rejected, dead,
// failed, waiting.
it.each([
  [[], ''],
  [[{ status: 'acked' }], ''],
  [[{ status: 'syncing' }], '待同步'],
  [[{ status: 'pending' }, { status: 'failed', retries: 2 }], '同步失败'],
  [[{ status: 'failed', retries: 1 }], '待同步'],
  [[{ status: 'failed' }, { status: 'dead' }], '需处理'],
  [[{ status: 'dead' }, { status: 'rejected' }], '已拒绝'],
  [[{ status: 'rejected' }, { status: 'failed', conflict }], '冲突待确认'],
] as [OutboxItem[], string][])('summarises the outbox %j as "%s"', (items, text) => {
  expect(outboxListView(items)).toMatchObject({ text, visible: text !== '', openPending: text !== '' })
})

// In the first case 9200 differs from the 8800 sent, so the newer value is reported. In the last
// one `allowance` differs too, but it isn't in `expected_snapshot`, so it must not count as a
// change.
it.each([
  [{ monthly_salary: 9200, name: '吴志强' }, '吴志强：别人改得更晚，现在是 9200，以它为准'],
  [{ monthly_salary: 8800, name: '吴志强' }, '已入账'],
  [{ monthly_salary: 8800, allowance: 80 }, '已入账'],
])('shows a delayed edit with the response %j as "%s"', (response, text) => {
  const data = { monthly_salary: 8800, allowance: 50, expected_snapshot: { monthly_salary: 8000 } }
  const payload = { method: 'put', url: '/factory/staff/6', data }
  const item = { payload, retries: 1 } as OutboxItem
  expect(phaseView({ phase: 'acked', item, response }).text).toBe(text)
})

describe('a phone that goes offline', () => {
  beforeEach(() => void vi.useFakeTimers())
  afterEach(() => void vi.useRealTimers())

  /** The states reported to the bar while the phone is offline for this long. */
  async function simulateOffline({ offlineMs = 5000, reachable = false }) {
    const reported: boolean[] = []
    let offline = true
    const confirmer = createOfflineConfirmer({
      isOffline: () => offline,
      onConfirmed: (confirmed) => reported.push(confirmed),
      probeReachability: async () => reachable,
    })
    confirmer.schedule()
    await vi.advanceTimersByTimeAsync(offlineMs)
    offline = false
    // After 700 ms the default delay of 800 ms hasn't passed, so this only clears the timer and
    // nothing is reported. After 5000 ms, true was reported at 800 ms and false follows here.
    confirmer.recheck()
    await vi.advanceTimersByTimeAsync(5000)
    return reported
  }

  it.each([
    ['is reported when it stays offline, and again when it is back online', {}, [true, false]],
    ['is not reported when it is offline for less than a second', { offlineMs: 700 }, []],
    ['is not reported while the service can be reached', { reachable: true }, []],
  ])('%s', async (_, loss, reported) => expect(await simulateOffline(loss)).toEqual(reported))
})
