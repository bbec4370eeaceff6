/*
 * Checks the demonstration data through the service's own requests instead of looking into the
 * database. The cases cover awkward starting moments, the sign-in and role of each demonstration
 * user, and a password setting that changes between two starts. Each test creates its own service
 * and closes it.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, it, vi } from 'vitest'
import { DEMO_ACCOUNTS, DEMO_WITHOUT_PHONE, demoPassword } from '../settings'
import { createTestService } from '../testService'

// Runs after failed tests too, so a fixed clock or a changed setting can't leak into the next one.
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

// Last month's bonus of 150 was paid on the first of the month.
it.each([
  ['2027-01-01T00:00:10', '501.90'],
  ['2027-03-01T12:00:00', '501.90'],
  ['2028-02-29T23:59:50', '351.90'],
  ['2027-06-20T08:00:00', '351.90'],
])('has records of today when the demonstration starts on %s', async (moment, today_amount) => {
  // The clock is set before the service is created, so that its records are dated from that
  // moment. Only Date is replaced, and real timers go on working for the asynchronous requests.
  vi.useFakeTimers({ now: new Date(moment), toFake: ['Date'] })
  const service = createTestService()
  const worker = await service.as(DEMO_ACCOUNTS[0].phone)
  const { data: stats } = await worker('GET', '/independent/stats')
  expect(stats).toMatchObject({ today_count: 4, today_amount })
  // The total is split off so that the remaining kinds can be added up and compared with it. The
  // comparison is approximate because decimal fractions don't add up exactly.
  const { total, ...kinds } = stats.breakdown as Record<string, number>
  expect(Object.values(kinds).reduce((sum, amount) => sum + amount, 0)).toBeCloseTo(total!, 6)
  const { data: balance } = await worker('GET', '/bookkeeping/balance')
  expect(balance.current_balance).toBeGreaterThan(10_000)
  // A page of one record is enough to check that the newest doesn't lie in the future.
  const { data: latest } = await worker('GET', '/independent/records?page=1&pageSize=1')
  expect(new Date(latest.list[0].work_time) <= new Date()).toBe(true)
  service.close()
})

it('lets all demonstration users sign in, each with the right role', async () => {
  const service = createTestService()
  for (const person of DEMO_ACCOUNTS) {
    const request = await service.as(person.phone)
    const { status, data, message } = await request('GET', '/factory/permissions/effective')
    // Accounts without a role don't belong to a factory, so the refusal is the right answer for
    // them.
    if ('role' in person) expect(data.capability_snapshot.role).toBe(person.role)
    else expect([status, message]).toEqual([403, '非工厂用户'])
  }
  // This user has no phone number to sign in with, so the id is used, and the answer must ask for
  // a phone to be bound.
  const { data } = await service.request('POST', '/independent/login-by-id', {
    id: DEMO_WITHOUT_PHONE.id,
    password: demoPassword(),
  })
  expect(data.user).toMatchObject({ nickname: DEMO_WITHOUT_PHONE.name, requires_phone_bind: true })
  service.close()
})

it('follows a changed password setting, except for users who chose their own password', async () => {
  // The database must outlive the first service, so it is kept in a file that the second one opens
  // again.
  const folder = mkdtempSync(join(tmpdir(), 'kelvra-'))
  const file = join(folder, 'demo.db')
  const signIn = (service: ReturnType<typeof createTestService>, id: string, password: string) =>
    service.request('POST', '/independent/login-by-id', { id, password })
  const [worker, boss] = DEMO_ACCOUNTS
  const before = createTestService(file)
  // The boss chooses a password through the normal reset with a code, while the worker keeps the
  // one from the setting.
  const sms_code = await before.smsCode(boss.phone, 'reset_password')
  const chosen = { phone: boss.phone, sms_code, new_password: 'wodemima1' }
  await before.request('POST', '/independent/reset-password', chosen)
  before.close()

  // Changed after the first service is closed and before the second is created on the same file.
  vi.stubEnv('DEMO_PASSWORD', 'Geheim2028')
  const after = createTestService(file)
  // For the worker the former password must fail and the new setting must work. The boss still
  // signs in with the chosen one.
  expect((await signIn(after, worker.phone, 'Kelvra2027')).status).toBe(400)
  expect((await signIn(after, worker.phone, 'Geheim2028')).status).toBe(200)
  expect((await signIn(after, boss.phone, 'wodemima1')).status).toBe(200)
  after.close()
  rmSync(folder, { recursive: true })
})
