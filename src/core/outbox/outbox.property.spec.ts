import fc from 'fast-check'
import { expect, it, vi } from 'vitest'
import { testWorld, type Fault } from './testWorld'

const fault = fc.constantFrom<Fault>(
  'none',
  'noAnswer',
  'lostAnswer',
  'serverError',
  'refused',
  'expired',
  'closed',
)

const step = fc.oneof(
  { weight: 4, arbitrary: fc.record({ does: fc.constant('enter' as const), fault }) },
  { weight: 1, arbitrary: fc.record({ does: fc.constant('press again' as const), fault }) },
  {
    weight: 2,
    arbitrary: fc.record({ does: fc.constant('flush' as const), faults: fc.array(fault, { maxLength: 5 }) }),
  },
  { weight: 1, arbitrary: fc.record({ does: fc.constant('restart' as const) }) },
  {
    weight: 2,
    arbitrary: fc.record({ does: fc.constant('sign in' as const), user: fc.constantFrom('7', '8') }),
  },
)

it.each([
  { where: 'in the browser', native: false, numRuns: 150 },
  { where: 'in the native app', native: true, numRuns: 60 },
])(
  'stores every entry exactly once, for the person who made it, $where',
  { timeout: 60_000 },
  async ({ native, numRuns }) => {
    vi.spyOn(console, 'warn').mockImplementation(() => undefined)
    await fc.assert(
      fc.asyncProperty(fc.array(step, { maxLength: 14 }), async (steps) => {
        const world = testWorld({ native })
        const entries: { key: string; user: string }[] = []
        let page = await world.openPage()
        let user = '7'
        world.signIn(user)

        const enter = (key: string) =>
          world.untilClosed(
            page.outboxRequest({ url: '/records', data: key, idempotencyKey: key, http: world.service }),
          )
        const flush = async () => {
          await page.recoverSyncingOutboxItems()
          await page.flushOutbox({ http: world.service })
        }

        for (const next of steps) {
          if (next.does === 'sign in') {
            if (localStorage.getItem('token') && user !== next.user) await world.signOut()
            world.signIn((user = next.user))
          }
          if (next.does === 'restart') page = await world.openPage()
          if (!localStorage.getItem('token')) continue
          if (next.does === 'enter') {
            world.willMeet(next.fault)
            entries.push({ key: `entry-${entries.length}`, user })
            await enter(entries.at(-1)!.key)
          }
          const last = entries.at(-1)
          if (next.does === 'press again' && last?.user === user) {
            world.willMeet(next.fault)
            await enter(last.key)
          }
          if (next.does === 'flush') {
            world.willMeet(...next.faults)
            await world.untilClosed(flush())
          }
          if ('fault' in next && next.fault === 'closed') page = await world.openPage()
          if ('faults' in next && next.faults.includes('closed')) page = await world.openPage()
        }

        world.willMeet()
        const refused: string[] = []
        for (const person of ['7', '8']) {
          await world.signOut()
          world.signIn(person)
          page = await world.openPage()
          await flush()
          for (const item of await page.listOutboxItems()) {
            if (item.status === 'rejected') refused.push(item.idempotencyKey)
            else await page.retryOutboxItem(item, world.service)
          }
        }
        const owed = entries.filter(({ key }) => !refused.includes(key))
        const found = world.service.stored.map(({ key, user: of }) => ({ key, user: of }))
        const byKey = (a: { key: string }, b: { key: string }) => a.key.localeCompare(b.key)
        expect(found.sort(byKey)).toEqual(owed.sort(byKey))
        world.end()
      }),
      { numRuns },
    )
  },
)
