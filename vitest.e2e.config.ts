import { availableParallelism } from 'node:os'
import { defineConfig } from 'vitest/config'
import { beginningOfTests } from './scripts/clock.mjs'

process.env.TZ = 'Asia/Shanghai'
process.env.CLOCK = beginningOfTests()

/** Journeys in a real browser, against the built application and a service of their own. */
export default defineConfig({
  test: {
    name: 'journeys',
    include: ['e2e/**/*.spec.ts'],
    setupFiles: ['scripts/startClock.mjs'],
    testTimeout: 120_000,
    hookTimeout: 120_000,
    // On a crowded machine an answer may take its time.
    expect: { poll: { timeout: 20_000 } },
    // A process keeps its browser and the loaded service from file to file.
    isolate: false,
    // A journey takes the browser, the service and the test by turns, one and a half cores in all.
    maxWorkers: Math.ceil(availableParallelism() * 0.75),
  },
})
