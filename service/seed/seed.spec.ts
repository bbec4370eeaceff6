import { afterEach, expect, it, vi } from 'vitest'
import { DEMO_ACCOUNTS } from '../settings'
import { tryService } from '../tryService'

afterEach(() => vi.useRealTimers())

it.each(['2027-01-01T00:00:10', '2027-03-01T12:00:00', '2028-02-29T23:59:50', '2027-06-20T08:00:00'])(
  'shows a worker in the middle of a busy month, also when it starts on %s',
  async (moment) => {
    vi.useFakeTimers({ now: new Date(moment), toFake: ['Date'] })
    const service = tryService()
    const worker = await service.as(DEMO_ACCOUNTS[0].phone)
    const { data: stats } = await worker('GET', '/independent/stats')
    expect(stats).toMatchObject({ today_count: 4, today_amount: '351.90', month_bonus: '200.00' })
    const { total, ...kinds } = stats.breakdown as Record<string, number>
    expect(Object.values(kinds).reduce((sum, amount) => sum + amount, 0)).toBeCloseTo(total!, 6)
    const { data: balance } = await worker('GET', '/bookkeeping/balance')
    expect(balance.current_balance).toBeGreaterThan(10_000)
    const { data: latest } = await worker('GET', '/independent/records?page=1&pageSize=1')
    expect(new Date(latest.list[0].work_time) <= new Date()).toBe(true)
    service.close()
  },
)

it('lets all nine people in, each with the role that the guards ask for', async () => {
  const service = tryService()
  for (const person of DEMO_ACCOUNTS) {
    const ask = await service.as(person.phone)
    const { status, data, message } = await ask('GET', '/factory/permissions/effective')
    if ('role' in person) expect(data.capability_snapshot.role).toBe(person.role)
    else expect([status, message]).toEqual([403, '非工厂用户'])
  }
  service.close()
})
