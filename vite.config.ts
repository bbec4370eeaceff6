import { existsSync, readdirSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { VantResolver } from '@vant/auto-import-resolver'
import vue from '@vitejs/plugin-vue'
import Components from 'unplugin-vue-components/vite'
import { defineConfig } from 'vite'
import { chunks } from './scripts/chunks.ts'
import { firstFiles } from './scripts/firstFiles.ts'
import { gapsForOlderPhones, stylesForOlderPhones } from './scripts/olderPhones.mjs'
import { OLDEST } from './scripts/oldest.mjs'
import { sourceDigest } from './scripts/sourceDigest.ts'
import { rightsOfPages } from './src/core/model/people/rights.ts'
import { standInNativeShell } from './service/native/plugin.ts'
import { standInService } from './service/plugin.ts'

/** A fault report says by this which release failed. */
process.env.VITE_SOURCE_DIGEST ||= sourceDigest()

const port = Number(process.env.PORT) || 5173

/** Prepared beforehand: what is first met on a later page would reload that page in the middle of somebody's work. */
const kit = fileURLToPath(new URL('./node_modules/vant/es/', import.meta.url))
const kitStyles = readdirSync(kit)
  .filter((name) => existsSync(`${kit}${name}/style/index.mjs`))
  .map((name) => `vant/es/${name}/style/index`)

export default defineConfig({
  // The HarmonyOS shell serves the page from a folder of its own, with every file beside it.
  base: process.env.VITE_BUILD_TARGET === 'harmony' ? './' : '/',
  // Servers on different ports run side by side, each with prepared packages of its own.
  cacheDir: `node_modules/.vite/${port}`,
  plugins: [
    vue({ features: { optionsAPI: false } }),
    Components({ dirs: [], dts: 'src/components.d.ts', resolvers: [VantResolver()] }),
    standInService(),
    standInNativeShell(),
    gapsForOlderPhones(),
    firstFiles(),
  ],
  define: { RIGHTS_OF_PAGES: JSON.stringify(rightsOfPages()) },
  css: { postcss: { plugins: [stylesForOlderPhones] } },
  optimizeDeps: { include: ['vant/es', ...kitStyles] },
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  server: { port, strictPort: true, host: true, watch: { ignored: ['**/.data/**'] } },
  preview: { port, strictPort: true, host: true },
  build: {
    manifest: true,
    target: 'es2020',
    cssTarget: Object.entries(OLDEST).map(([browser, version]) => browser + version),
    reportCompressedSize: false,
    rolldownOptions: {
      // Only for turning whole pages into a PDF, which nobody does here.
      external: ['html2canvas', 'canvg', 'dompurify'],
      output: { codeSplitting: chunks },
    },
  },
})
