import { localStore } from '../platform/device/storage'

/** How far the service's clock is ahead of this phone's; kept, so that it is known without a connection too. */
const AHEAD = 'clock_ahead_ms'
/** An answer takes its time, and no clock is exact. */
const TOLERANCE_MS = 60_000

let ahead = Number(localStore.get(AHEAD)) || 0

/** Now, by the service's clock: on a phone that is a day ahead an entry would lie in the future. */
export const serviceNow = () => Date.now() + ahead

/** Each answer of the service carries its time. */
export function learnServiceTime(told?: string | null) {
  const difference = Number(told ?? NaN) - Date.now()
  if (!(Math.abs(difference - ahead) > TOLERANCE_MS)) return
  ahead = Math.abs(difference) > TOLERANCE_MS ? difference : 0
  localStore.set(AHEAD, String(ahead))
}
