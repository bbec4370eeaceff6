import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'
import { beginningOfTests } from './scripts/clock.mjs'
import { rightsOfPages } from './src/core/model/people/rights.ts'

process.env.TZ = 'Asia/Shanghai'
process.env.CLOCK = beginningOfTests()

/** Only a test that never ends needs so long; a busy machine may take its time. */
const patience = { testTimeout: 30_000, hookTimeout: 30_000 }
const define = { RIGHTS_OF_PAGES: JSON.stringify(rightsOfPages()) }
const common = { setupFiles: ['scripts/startClock.mjs'], ...patience }
const alias = { '@': fileURLToPath(new URL('./src', import.meta.url)) }

/** The client's rules run in a light page; the stand-in service runs in plain Node. */
export default defineConfig({
  test: {
    projects: [
      {
        plugins: [vue()],
        define,
        resolve: { alias },
        test: {
          name: 'client',
          environment: 'happy-dom',
          ...common,
          include: ['src/**/*.spec.ts'],
          server: { deps: { inline: ['vant'] } },
        },
      },
      {
        resolve: { alias },
        test: {
          name: 'service',
          environment: 'node',
          include: ['service/**/*.spec.ts', 'scripts/**/*.spec.ts'],
          ...common,
        },
      },
    ],
  },
})
