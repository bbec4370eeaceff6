import { startClock } from './clock.mjs'

// Before each file of tests.
startClock()
