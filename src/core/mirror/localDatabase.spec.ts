/*
 * Checks that rows on the device stay with their account, and that unsent writes outlast whatever
 * happens to the database. The first table covers the names of the databases. The other tests run
 * in a simulated native app, where `testWorld` signs users in, breaks the database or loses its
 * secret between steps. Reloading the page in mid-test shows what was really stored, as opposed to
 * what page memory still held.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { testWorld } from '../outbox/testWorld'
import { resolveLocalDbScope } from './scope'

// A factory id of 0 counts as no factory, the personal context wins over a factory id, and without
// a user the factory is ignored.
it.each([
  [{ userId: 7, context: 'personal' }, 'tlx_7_personal'],
  [{ userId: 7, factoryId: 3, context: 'factory' }, 'tlx_7_f3'],
  [{ userId: 7, factoryId: 3 }, 'tlx_7_f3'],
  [{ userId: 7, factoryId: 3, context: 'personal' }, 'tlx_7_personal'],
  [{ userId: 7, factoryId: 0, context: 'factory' }, 'tlx_7_personal'],
  [{ userId: '', factoryId: 3 }, 'tlx_local'],
])('stores rows of %o in %s', (person, name) => expect(resolveLocalDbScope(person)).toBe(name))

describe('in the native app', () => {
  let world: ReturnType<typeof testWorld>
  beforeEach(() => {
    // Falling back to page storage logs a warning, which several tests here cause on purpose.
    vi.spyOn(console, 'warn').mockImplementation(() => undefined)
    world = testWorld({ native: true })
    world.signIn('7', 3)
  })
  afterEach(() => world.end())

  /** Reloads the page and returns its local database. */
  async function openPage() {
    await world.openPage()
    return import('./localDatabase')
  }

  it('keeps each account’s rows after a reload', async () => {
    let db = await openPage()
    await db.localUpsert('materials', 1, { id: 1, name: '钢' })
    await db.localUpsert('materials', 2, { id: 2, name: '铜' })
    expect(await db.localDelete('materials', 2)).toBe(true)
    // The second delete finds nothing, which is how a caller can tell that the row was already
    // gone.
    expect(await db.localDelete('materials', 2)).toBe(false)
    db = await openPage()
    expect(await db.localList('materials')).toEqual([{ id: 1, name: '钢', _pk: '1' }])
    // The scope is read anew by each call, so the same module now looks into the database of user
    // 8.
    world.signIn('8', 3)
    expect(await db.localGet('materials', 1)).toBeUndefined()
  })

  it('adds writes that were made while the database could not be opened', async () => {
    world.breakDatabase(true)
    let db = await openPage()
    expect(await db.openLocalStore()).toBe(false)
    await db.localUpsert(db.OUTBOX_TABLE, 'k', { status: 'failed' })
    world.breakDatabase(false)
    // This read opens the database, which first copies the missed write from page storage into it.
    expect(await db.localList(db.OUTBOX_TABLE)).toEqual([{ status: 'failed', _pk: 'k' }])
    // Both copies have the same key, so another reload must not double the row.
    db = await openPage()
    expect(await db.localList(db.OUTBOX_TABLE)).toHaveLength(1)
  })

  it('keeps a write when the open database fails', async () => {
    const db = await openPage()
    await db.localUpsert(db.OUTBOX_TABLE, 'first', { status: 'failed' })
    world.breakDatabase(true)
    await db.localUpsert(db.OUTBOX_TABLE, 'second', { status: 'failed' })
    world.breakDatabase(false)
    expect(await db.localList(db.OUTBOX_TABLE)).toHaveLength(2)
  })

  it('replaces an unreadable database without losing unsent writes', async () => {
    let db = await openPage()
    await db.localUpsert('materials', 1, { id: 1 })
    await db.localUpsert(db.OUTBOX_TABLE, 'waits', { status: 'failed' })
    await db.localUpsert(db.OUTBOX_TABLE, 'booked', { status: 'failed' })
    // A delete has to reach the copy in page storage too, or the refilled database would bring
    // this write back.
    await db.localDelete(db.OUTBOX_TABLE, 'booked')
    world.loseSecret()
    db = await openPage()
    expect(await db.openLocalStore()).toBe(true)
    // Mirrored rows have no second copy and start empty; only the outbox is refilled.
    expect(await db.localList('materials')).toEqual([])
    expect(await db.localList(db.OUTBOX_TABLE)).toEqual([{ status: 'failed', _pk: 'waits' }])
  })

  it('deletes the mirror on sign-out, but no user’s unsent writes', async () => {
    const db = await openPage()
    await db.localUpsert(db.OUTBOX_TABLE, 'k', { status: 'failed' })
    await db.localUpsert('materials', 1, { id: 1 })
    await db.clearLocalDatabase()
    expect(await db.localList('materials')).toEqual([])

    world.signIn('8', 3)
    await db.localUpsert('materials', 1, { id: 1 })
    // This clears the databases of all accounts on the device, so user 7's unsent write is at
    // stake here as well.
    await db.clearLocalDatabase()
    expect(await db.localList('materials')).toEqual([])

    world.signIn('7', 3)
    expect(await db.localList(db.OUTBOX_TABLE)).toHaveLength(1)
    // With the last unsent write gone, no database has to be kept, and the shared secret may go
    // too.
    await db.localDelete(db.OUTBOX_TABLE, 'k')
    const before = world.secret()
    await db.clearLocalDatabase()
    expect(world.secret()).toBeUndefined()
    expect(await db.openLocalStore()).toBe(true)
    expect(world.secret()).not.toBe(before)
  })
})

it('skips a damaged row', async () => {
  const world = testWorld({ native: true })
  world.signIn('7')
  await world.openPage()
  const db = await import('./localDatabase')
  await db.localUpsert('materials', 1, { id: 1 })
  await db.localUpsert('materials', 2, { id: 2 })
  // A lone brace is not valid JSON, so parsing this row fails while its neighbour stays readable.
  world.sql('tlx_7_personal', "UPDATE local_rows SET row_json = '{' WHERE pk = '1'")
  expect(await db.localList('materials')).toEqual([{ id: 2, _pk: '2' }])
  world.end()
})
