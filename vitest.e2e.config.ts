import { defineConfig } from 'vitest/config'

process.env.TZ = 'Asia/Shanghai'

/** Journeys in a real browser, against the built application and a service of their own. */
export default defineConfig({
  test: {
    name: 'journeys',
    include: ['e2e/**/*.spec.ts'],
    testTimeout: 120_000,
    hookTimeout: 60_000,
    maxWorkers: 4,
  },
})
