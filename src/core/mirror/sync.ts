import { errorText } from '@/core/http/errors'
import { recoverSyncingOutboxItems } from '@/core/outbox/outbox'
import { pullAllChanges, type Http, PAUSE_MS } from './changeFeed'
import { deleteOldResponses } from './storedResponses'
import { isLocalReadEnabled, localRows, type LocalRows, switchLocalDbScopeFromStorage } from './localDatabase'
import { factoryOfScope, storedScope } from './scope'
import { ensureMirrorConfirmed, seedFactoryProducts } from './snapshots'
import { isSeeded } from './syncMeta'

/** Updates the mirror at start, when a factory is opened, and when the connection returns. */

interface NativeSyncOptions {
  force?: boolean
  seedProducts?: boolean
  verifySeed?: boolean
  http?: Http
  db?: LocalRows
  now?: () => number
}

async function bootstrap({
  seedProducts = true,
  verifySeed = false,
  http,
  db = localRows(),
}: NativeSyncOptions) {
  try {
    const pull = await pullAllChanges({ http, db })
    const seed = seedProducts
      ? await seedFactoryProducts({ verify: verifySeed === true, http, db })
      : undefined
    if (await isSeeded('factory_users', db)) await ensureMirrorConfirmed({ http, db })
    return { skipped: false, pull, seed }
  } catch (error) {
    console.warn('[p2-r] native sync bootstrap failed:', errorText(error))
    return { skipped: false, error: errorText(error) }
  }
}

interface Run {
  dbName?: string
  startedAt: number
  /** Set until the run has ended. */
  running?: ReturnType<typeof bootstrap>
}

let last: Run | undefined

/**
 * Recovers interrupted writes, then updates the mirror unless that was done a few seconds ago. `reason` says
 * why it was skipped; a failure is returned as `error`.
 */
export async function runNativeSync(options: NativeSyncOptions = {}) {
  const { force = false, now = Date.now } = options
  const { dbName } = await switchLocalDbScopeFromStorage().catch(() => ({ dbName: undefined }))
  const outboxRecovered = (await recoverSyncingOutboxItems().catch(() => [])).length
  const about = { dbName, outboxRecovered }
  if (!(await isLocalReadEnabled()))
    return { ...about, skipped: true, reason: 'not_native_or_local_disabled' }
  await deleteOldResponses().catch(() => undefined)
  // An independent worker has no factory data to mirror.
  if (!factoryOfScope(storedScope())) return { ...about, skipped: true, reason: 'no_factory' }

  const same = !force && last?.dbName === dbName ? last : undefined
  if (same?.running) return { ...about, ...(await same.running) }
  if (same && now() - same.startedAt < PAUSE_MS) return { ...about, skipped: true, reason: 'throttled' }

  const running = bootstrap(options)
  const run: Run = { dbName, startedAt: now(), running }
  last = run
  const result = await running
  run.running = undefined
  return { ...about, ...result }
}

/** Starts the sync in the background. Errors are only logged. */
export function scheduleNativeSync(options?: NativeSyncOptions): void {
  Promise.resolve()
    .then(() => runNativeSync(options))
    .catch((error) => console.warn('[p2-r] schedule native sync failed:', errorText(error)))
}
