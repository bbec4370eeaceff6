// Prints what the application costs beside the bare work under it: the outbox, the copy of the factory's data on this
// device, and the way to the first wage on a weak signal.
import { findWindowlessBrowser, installBrowser, installPackages } from './ready.mjs'

installPackages()
installBrowser()
const { chromium } = await import('playwright-core')
const { createServer, runnerImport } = await import('vite')

const PASSWORD = (process.env.DEMO_PASSWORD ||= 'measured')
process.env.SERVICE_DB = ':memory:'

const browser = await chromium.launch({ executablePath: findWindowlessBrowser() })

/** Runs one comparison in a page of the development server, which serves the application's own modules. */
async function compare({ title, limit, native, run, phone }) {
  process.env.NATIVE_SHELL = native ? '1' : ''
  const server = await createServer({
    cacheDir: 'node_modules/.vite/bench',
    logLevel: 'error',
    server: { port: 5290, host: '127.0.0.1', watch: { ignored: ['**'] }, hmr: false },
  })
  await server.listen()
  const page = await browser.newPage()
  page.on('pageerror', (error) => console.error(error))
  await page.goto(`${server.resolvedUrls.local[0]}scripts/bench/index.html`)
  await page.waitForFunction(() => 'bench' in window)
  const { ours, bare, ratio } = await page.evaluate(
    ([run, ...person]) => window.bench[run](...person),
    [run, phone, PASSWORD],
  )
  await server.close()
  return tell({ title, limit, ours, bare, ratio })
}

function tell({ title, limit, ours, bare, ratio }) {
  const times = `${ours.toFixed(0)} ms against ${bare.toFixed(0)} ms`
  console.log(`${title}: ${ratio.toFixed(2)} (at most ${limit}; ${times})`)
  return ratio <= limit
}

const { homeAgainstBytes } = await import('./bench/weakLine.mjs')
const held = [
  tell({
    title: 'Home shows the wage on a weak line / its bytes in one piece and then its own work',
    limit: 1,
    ...(await homeAgainstBytes(browser, '13800000001', PASSWORD)),
  }),
  await compare({
    title: 'Flushing 1,000 stored writes / 1,000 plain requests in a row',
    limit: 1.3,
    run: 'flushAgainstRequests',
    phone: '13800000001',
  }),
  await compare({
    title: 'First page of 10,000 mirrored rows / the bare query of the same rows',
    limit: 3,
    native: true,
    run: 'listAgainstQuery',
    phone: '13800000002',
  }),
]
await browser.close()

/** An answer may cost what it shows, and not what a factory has done before. */
const HISTORY_LIMIT = 1.5
console.log(
  `Answers after two years of a factory of 150 / after a tenth of them (each at most ${HISTORY_LIMIT})`,
)
const { module } = await runnerImport('./scripts/bench/service.ts', { configFile: false })
for (const { title, ours, bare } of await module.yearsAgainstMonths()) {
  const ratio = ours / bare
  console.log(`  ${title}: ${ratio.toFixed(2)} (${ours.toFixed(1)} ms against ${bare.toFixed(1)} ms)`)
  held.push(ratio <= HISTORY_LIMIT)
}
process.exit(held.every(Boolean) ? 0 : 1)
