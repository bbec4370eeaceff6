import { startClock } from './clock.mjs'

// This module runs before each test file.
startClock()
