/*
 * Plays random sequences of user steps, with faults, against a simulated service and compares the
 * outcome with the test's own notes. Each step that writes adds to `entries`, `decisions` or
 * `edits`. After the last step the faults end, and both accounts sign in again to send what is
 * left. Only then are the stored records compared with the notes, leaving out what was refused.
 */
import fc from 'fast-check'
import { expect, it, vi } from 'vitest'
import { FAULTS, testWorld } from './testWorld'

const fault = fc.constantFrom(...FAULTS)
const faults = fc.array(fault, { maxLength: 5 })
const does = <Name extends string>(name: Name) => fc.constant(name)

/**
 * The weights add up to 22, so about 6 in 22 steps are edits and 4 in 22 are single entries.
 */
const step = fc.oneof(
  { weight: 4, arbitrary: fc.record({ does: does('enter'), faults: fc.tuple(fault) }) },
  { weight: 1, arbitrary: fc.record({ does: does('press again'), faults: fc.tuple(fault) }) },
  { weight: 1, arbitrary: fc.record({ does: does('enter several'), faults }) },
  {
    weight: 6,
    arbitrary: fc.record({
      does: does('edit'),
      faults: fc.tuple(fault),
      fields: fc.subarray(['price', 'name', 'role'], { minLength: 1 }),
      at: fc.constantFrom('staff', 'wages'),
      isKept: fc.boolean(),
    }),
  },
  {
    weight: 2,
    arbitrary: fc.record({
      does: does('decide'),
      faults: fc.tuple(fault),
      decision: fc.constantFrom('yes', 'no'),
    }),
  },
  { weight: 2, arbitrary: fc.record({ does: does('flush'), faults }) },
  { weight: 2, arbitrary: fc.record({ does: does('retry later'), faults }) },
  { weight: 1, arbitrary: fc.record({ does: does('restart'), faults: fc.constant([]) }) },
  { weight: 1, arbitrary: fc.record({ does: does('lose the database'), faults: fc.constant([]) }) },
  {
    weight: 2,
    arbitrary: fc.record({
      does: does('sign in'),
      faults: fc.constant([]),
      user: fc.constantFrom('7', '8'),
    }),
  },
)

it.each([
  { where: 'in the browser', native: false, numRuns: 200 },
  { where: 'in the native app', native: true, numRuns: 60 },
])(
  'stores every entry exactly once, for the person who made it, and lets no old edit undo a newer one, $where',
  { timeout: 60_000 },
  async ({ native, numRuns }) => {
    vi.spyOn(console, 'warn').mockImplementation(() => undefined)
    await fc.assert(
      fc.asyncProperty(fc.array(step, { maxLength: 16 }), async (steps) => {
        // After a failure, fast-check runs this function again with shorter sequences, so the
        // world and the notes must start afresh in each run.
        const world = testWorld({ native })
        const entries: { key: string; user: string }[] = []
        /** Decisions about one subject, sent to one of two URLs. */
        const decisions: { user: string; number: number }[] = []
        /** Edits that must not be undone. Each writes its own number. */
        const edits: { user: string; field: string; number: number }[] = []
        let page = await world.openPage()
        let user = '7'
        world.signIn(user)

        // `push` returns the new length, so the index is one less. The result is the noted object
        // itself, not a copy: changing its key changes the note.
        const newEntry = () => entries[entries.push({ key: `entry-${entries.length}`, user }) - 1]!
        /** All entries are equal; only their keys differ. */
        const write = { url: '/records', data: { quantity: 'ten' } }
        const flush = async () => {
          await page.recoverSyncingOutboxItems()
          await page.flushOutbox()
        }
        /** Another request gets a response, which starts the retry of writes that failed long enough ago. */
        async function retryLater() {
          world.advanceClock(3_600_000)
          // A fault may hit this request too. Its failure is ignored so that the loop below still
          // runs.
          await page.httpClient.get('/any').catch(() => undefined)
          // Flushes again as long as the result gives a `reason`. The timeout lets other pending
          // work go on between two attempts.
          while ((await page.flushOutbox({ isServiceUp: true })).reason)
            await new Promise((resolve) => setTimeout(resolve))
        }
        async function edit(number: number, fields: string[], at: string, isKept: boolean) {
          const url = `/factory/${at}/${user}`
          const data = Object.fromEntries(fields.map((field) => [field, number]))
          const counts = () => edits.push(...fields.map((field) => ({ user, field, number })))
          if (isKept) {
            // Noted before the call, because a kept edit is owed even if the call meets a fault.
            counts()
            await page.outboxRequest({ method: 'put', url, data })
          } else {
            await page.httpClient.put(url, data, { idempotencyKey: `edit-${number}` })
            // Reached only if the direct request succeeded. After a failure the edit isn't noted,
            // so the final check doesn't demand it.
            counts()
          }
        }

        // The step's number is also the value that its edit or decision writes, so a later write
        // has a higher one. If steps 2 and 5 both set the price, ending with 2 means that the old
        // edit came back.
        for (const [number, next] of steps.entries()) {
          if (next.does === 'sign in') {
            if (localStorage.getItem('token') && user !== next.user) await world.signOut()
            world.signIn((user = next.user))
          }
          if (next.does === 'lose the database') world.loseSecret()
          const isNewPage = ['restart', 'lose the database'].includes(next.does)
          if (isNewPage) page = await world.openPage()
          // Without a signed-in user the step is skipped and nothing is noted.
          if (!localStorage.getItem('token')) continue
          // The application does this on each start, before the user can do anything.
          if (isNewPage || next.does === 'sign in') await page.listOutboxItems()
          // Set only now, so that the faults are meant for the step itself and not for opening the
          // page or listing the outbox.
          world.setFaults(...next.faults)
          const last = entries.at(-1)
          const work = () => {
            switch (next.does) {
              case 'enter': {
                const entry = newEntry()
                return page.outboxRequest({ ...write, idempotencyKey: entry.key })
              }
              case 'press again':
                // Sends the last entry again under its own key and notes nothing new, so a second
                // stored record would show up as a surplus. After a change of account the step
                // does nothing.
                return last?.user === user && page.outboxRequest({ ...write, idempotencyKey: last.key })
              case 'enter several': {
                const several = [1, 2, 3].map((part) => ({ part, entry: newEntry() }))
                // The parts are expected under keys made from the series' key: step 4 gives
                // "series-4:1" to "series-4:3".
                for (const { part, entry } of several) entry.key = `series-${number}:${part}`
                return page.outboxSeries(
                  several.map(({ part }) => ({ part, ...write })),
                  { idempotencyKey: `series-${number}` },
                )
              }
              case 'decide':
                decisions.push({ user, number })
                return page.outboxRequest({
                  url: `/decisions/${next.decision}`,
                  data: { number },
                  subject: 'the question',
                })
              case 'edit':
                return edit(number, next.fields, next.at, next.isKept)
              case 'flush':
                return flush()
              case 'retry later':
                return retryLater()
            }
          }
          await world.untilClosed(work)
          // Goes by the faults planned for the step, so a new page is opened even if the step
          // ended before meeting this one.
          if (next.faults.some((met) => met === 'closed')) page = await world.openPage()
        }

        world.setFaults()
        // Holds the keys of refused writes together with the values of their data. Edits and
        // decisions are looked up by number; the quantity of a record is a text, so it can't be
        // taken for one.
        const refused: unknown[] = []
        for (const person of ['7', '8']) {
          await world.signOut()
          world.signIn(person)
          page = await world.openPage()
          await flush()
          // Flushing passes over writes that are in conflict or have failed too often. They are
          // retried one by one here, as a user would do.
          for (const item of await page.listOutboxItems()) {
            if (item.status === 'rejected')
              refused.push(item.idempotencyKey, ...Object.values(Object(item.payload.data)))
            else await page.retryOutboxItem(item)
          }
        }
        const owed = entries.filter(({ key }) => !refused.includes(key))
        const found = world.stored
          .filter(({ sent }) => sent.includes('/records'))
          .map(({ key, user: of }) => ({ key, user: of }))
        const byKey = (a: { key: string }, b: { key: string }) => a.key.localeCompare(b.key)
        // Comparing whole lists finds a missing entry, one stored twice and one stored for the
        // wrong person. Both are sorted because the order of arrival doesn't matter here.
        expect(found.sort(byKey)).toEqual(owed.sort(byKey))

        for (const { user: of, number } of decisions)
          if (!refused.includes(number)) expect(world.decisions.get(of)).toBeGreaterThanOrEqual(number)

        // A higher number is fine, since a newer edit may have replaced this one. Edits sent to
        // the `wages` address are also expected in the `staff` record.
        for (const { user: of, field, number } of edits)
          if (!refused.includes(number))
            expect(world.editedRecords.get(`/api/factory/staff/${of}`)?.[field]).toBeGreaterThanOrEqual(
              number,
            )
        world.end()
      }),
      { numRuns },
    )
  },
)
