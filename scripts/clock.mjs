// One clock for all that runs together: tests, the stand-in service, and the pages that a browser shows of it.

const MINUTE = 60_000
const HOUR = 60 * MINUTE
/** No file of tests lasts longer. */
const LONGEST = 5 * MINUTE

/**
 * When each file of tests begins: at the setting CLOCK, or when the first did. Shortly before an hour ends it is the next
 * hour, so that no day, month or night shift ends while a test runs.
 */
export function beginningOfTests() {
  const now = Date.now()
  const soon = now + LONGEST
  const moment = soon % HOUR < LONGEST ? soon - (soon % HOUR) : now - (now % MINUTE)
  return process.env.CLOCK || new Date(moment).toISOString()
}

/** Has `Date` run ahead by so many milliseconds. Pages are given it as text, so it needs nothing around it. */
export function shiftClock(ahead) {
  const RealDate = Date.prototype.constructor
  const realNow = RealDate.now
  const now = () => realNow() + ahead
  globalThis.Date = new Proxy(RealDate, {
    construct: (_, values, self) => Reflect.construct(RealDate, values.length ? values : [now()], self),
    apply: () => new RealDate(now()).toString(),
    // A test may put its own in place of it.
    get: (_, name) => (name === 'now' && RealDate.now === realNow ? now : RealDate[name]),
  })
}

/** Does something as if no time had passed since this file of tests began. */
export function atBeginning(work) {
  const Running = Date
  const beginning = Date.parse(process.env.CLOCK)
  globalThis.Date = class extends Running {
    constructor(...parts) {
      super(...(parts.length ? parts : [beginning]))
    }
    static now = () => beginning
  }
  try {
    return work()
  } finally {
    globalThis.Date = Running
  }
}

const ahead = () => Date.now() - Date.prototype.constructor.now()

/** The script that gives a page the clock of this process. */
export const clockOfPage = () => `(${shiftClock})(${ahead()})`

/** Time begins at the setting CLOCK, such as "2028-02-29 05:30". */
export function startClock() {
  const { CLOCK } = process.env
  if (!CLOCK) return
  const moment = Date.parse(CLOCK)
  if (Number.isNaN(moment)) throw new Error(`CLOCK is no moment: ${CLOCK}`)
  shiftClock(moment - Date.prototype.constructor.now())
}
