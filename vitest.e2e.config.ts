import { availableParallelism } from 'node:os'
import { defineConfig } from 'vitest/config'

process.env.TZ = 'Asia/Shanghai'

/** Journeys in a real browser, against the built application and a service of their own. */
export default defineConfig({
  test: {
    name: 'journeys',
    include: ['e2e/**/*.spec.ts'],
    testTimeout: 120_000,
    hookTimeout: 120_000,
    // Browser and service want a core each: more at once only get in each other's way.
    maxWorkers: Math.min(4, Math.ceil(availableParallelism() / 2)),
  },
})
