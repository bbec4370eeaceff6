// One clock for everything in a test run: the tests, the stand-in service, and the pages in the browser.

const MINUTE = 60_000
const HOUR = 60 * MINUTE
/** The longest time that a test file may run. */
const LONGEST_TEST_FILE = 5 * MINUTE

/**
 * The start time of each test file: the setting CLOCK, or the time when the first one started. Shortly before
 * the end of an hour, it is the next full hour, so that no day, month or night shift ends during a test.
 */
export function beginningOfTests() {
  const now = Date.now()
  const soon = now + LONGEST_TEST_FILE
  const moment = soon % HOUR < LONGEST_TEST_FILE ? soon - (soon % HOUR) : now - (now % MINUTE)
  return process.env.CLOCK || new Date(moment).toISOString()
}

/**
 * Sets `Date` ahead by this many milliseconds. Pages get this function as text, so it can't use anything
 * outside it.
 */
export function shiftClock(ahead) {
  const RealDate = Date.prototype.constructor
  const realNow = RealDate.now
  const now = () => realNow() + ahead
  globalThis.Date = new Proxy(RealDate, {
    construct: (_, values, self) => Reflect.construct(RealDate, values.length ? values : [now()], self),
    apply: () => new RealDate(now()).toString(),
    // A test may have replaced `Date.now`.
    get: (_, name) => (name === 'now' && RealDate.now === realNow ? now : RealDate[name]),
  })
}

/** Runs a function with the clock stopped at the start time of the test file. */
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

/** Returns a script that sets a page to the clock of this process. */
export const clockOfPage = () => `(${shiftClock})(${ahead()})`

/** Starts this process's clock at the setting CLOCK, such as "2028-02-29 05:30". */
export function startClock() {
  const { CLOCK } = process.env
  if (!CLOCK) return
  const moment = Date.parse(CLOCK)
  if (Number.isNaN(moment)) throw new Error(`CLOCK is no moment: ${CLOCK}`)
  shiftClock(moment - Date.prototype.constructor.now())
}
