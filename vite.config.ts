import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'
import { chunks } from './scripts/chunks.ts'
import { firstFiles } from './scripts/firstFiles.ts'
import { rememberSources } from './scripts/lastBuild.mjs'
import { shortHostPage } from './scripts/shortHostPage.ts'
import { gapsForOlderPhones, stylesForOlderPhones } from './scripts/olderPhones.mjs'
import { OLDEST_BROWSERS } from './scripts/oldestBrowsers.mjs'
import { securityPolicy } from './scripts/securityPolicy.ts'
import { sourceDigest } from './scripts/sourceDigest.ts'
import { rightsOfPages } from './src/core/model/people/rights.ts'
import { standInService } from './service/plugin.ts'

/** A fault report says by this which release failed. */
process.env.VITE_SOURCE_DIGEST ||= sourceDigest()

const port = Number(process.env.PORT) || 5173

export default defineConfig({
  // The HarmonyOS shell serves the page from a folder of its own, with every file beside it.
  base: process.env.VITE_BUILD_TARGET === 'harmony' ? './' : '/',
  // Servers on different ports run side by side, each with prepared packages of its own.
  cacheDir: `node_modules/.vite/${port}`,
  plugins: [
    vue({ features: { optionsAPI: false } }),
    standInService(),
    gapsForOlderPhones(),
    firstFiles(),
    shortHostPage(),
    securityPolicy(),
    rememberSources(),
  ],
  define: { RIGHTS_OF_PAGES: JSON.stringify(rightsOfPages()) },
  css: { postcss: { plugins: [stylesForOlderPhones] } },
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  server: { port, strictPort: true, host: true, watch: { ignored: ['**/.data/**'] } },
  preview: { port, strictPort: true, host: true },
  build: {
    manifest: true,
    target: 'es2020',
    cssTarget: Object.entries(OLDEST_BROWSERS).map(([browser, version]) => browser + version),
    reportCompressedSize: false,
    rolldownOptions: { output: { codeSplitting: chunks } },
  },
})
