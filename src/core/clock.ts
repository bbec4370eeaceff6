import { localStore } from '../platform/device/storage'

/** What the last answer of the service has told a phone whose clock is wrong. It is kept for the time without a line. */
interface ClockCorrection {
  /** By how much the service's clock was ahead. */
  ahead: number
  /** When that was, by the phone's clock. */
  at: number
}
const LESSON = 'service_clock'
/** An answer takes its time, and no clock is exact. */
const TOLERANCE_MS = 60_000
const LONGEST_MS = 31 * 86_400_000

let clockCorrection = localStore.getJson<ClockCorrection>(LESSON)

/** The phone's clock may be put right meanwhile: then it has gone back, or on by more than anybody is without a line. */
function isStillWrong({ at }: ClockCorrection) {
  const passed = Date.now() - at
  return passed > -TOLERANCE_MS && passed < LONGEST_MS
}

/** Now, by the service's clock: on a phone that is a day ahead an entry would lie in the future. */
export const serviceNow = () =>
  Date.now() + (clockCorrection && isStillWrong(clockCorrection) ? clockCorrection.ahead : 0)

/** A service that tells its exact time books what has waited as if it had come when it was entered. */
const BOOKS_AS_ENTERED = 'service_books_as_entered'
let isAsEntered = localStore.get(BOOKS_AS_ENTERED) === '1'
/** Whether a person may be promised that an entry counts from when it was made, however late it arrives. */
export const usesEntryTime = () => isAsEntered

/** Each answer of the service carries its time: to the millisecond, or at least in the standard `Date`. */
export function learnServiceTime(told?: string | null, date?: string | null) {
  if (isAsEntered !== Boolean(told)) {
    isAsEntered = !isAsEntered
    localStore.set(BOOKS_AS_ENTERED, isAsEntered ? '1' : '0')
  }
  const at = Date.now()
  const ahead = (told ? Number(told) : Date.parse(date ?? '')) - at
  if (Number.isNaN(ahead)) return
  if (Math.abs(ahead) > TOLERANCE_MS) localStore.setJson(LESSON, (clockCorrection = { ahead, at }))
  else if (clockCorrection) {
    clockCorrection = undefined
    localStore.remove(LESSON)
  }
}
