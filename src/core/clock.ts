import { localStore } from '../platform/device/storage'

/** How far this device's clock was off at the last response. It is stored for times without a connection. */
interface ClockCorrection {
  /** How far the service's clock was ahead, in ms. */
  ahead: number
  /** When this was measured, by the device's clock. */
  at: number
}
const CORRECTION_KEY = 'service_clock'
/** Smaller differences are ignored: responses take time, and no clock is exact. */
const TOLERANCE_MS = 60_000
const LONGEST_MS = 31 * 86_400_000

let clockCorrection = localStore.getJson<ClockCorrection>(CORRECTION_KEY)

/**
 * Whether the correction still applies. If the device's clock has since gone back, or forward by more than a
 * month, it was probably set right.
 */
function isStillWrong({ at }: ClockCorrection) {
  const passed = Date.now() - at
  return passed > -TOLERANCE_MS && passed < LONGEST_MS
}

/** The current time by the service's clock, in ms, so that a wrong device clock doesn't misdate entries. */
export const serviceNow = () =>
  Date.now() + (clockCorrection && isStillWrong(clockCorrection) ? clockCorrection.ahead : 0)

/** Storage key for whether the service dates late entries by their time of entry. */
const ENTRY_TIME_KEY = 'service_books_as_entered'
let areEntryTimesUsed = localStore.get(ENTRY_TIME_KEY) === '1'
/** Whether the service dates an entry by when it was made, however late it arrives. */
export const usesEntryTime = () => areEntryTimesUsed

/**
 * Learns the service's time from a response: its own exact time, or else the `Date` header. Only a service
 * that sends its exact time dates late entries by their time of entry (`usesEntryTime`).
 */
export function learnServiceTime(serviceTime?: string | null, date?: string | null) {
  if (areEntryTimesUsed !== Boolean(serviceTime)) {
    areEntryTimesUsed = !areEntryTimesUsed
    localStore.set(ENTRY_TIME_KEY, areEntryTimesUsed ? '1' : '0')
  }
  const at = Date.now()
  const ahead = (serviceTime ? Number(serviceTime) : Date.parse(date ?? '')) - at
  if (Number.isNaN(ahead)) return
  if (Math.abs(ahead) > TOLERANCE_MS) localStore.setJson(CORRECTION_KEY, (clockCorrection = { ahead, at }))
  else if (clockCorrection) {
    clockCorrection = undefined
    localStore.remove(CORRECTION_KEY)
  }
}
