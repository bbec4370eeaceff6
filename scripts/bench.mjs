// Compares the application's times with the shortest possible ones for the same work: sending the outbox,
// reading the local copy of a factory's data, and opening the home page on a weak connection, for a worker
// and for a boss with two years of data. Also checks that the service doesn't get slower as data grows.
import { browserToLaunch, findWindowlessBrowser, installBrowser, installPackages } from './ready.mjs'

installPackages()
installBrowser()
const { chromium } = await import('playwright-core')
const { createServer, runnerImport } = await import('vite')

const PASSWORD = (process.env.DEMO_PASSWORD ||= 'measured')
process.env.SERVICE_DB = ':memory:'

const browser = await chromium.launch(browserToLaunch(findWindowlessBrowser()))

/**
 * Runs one comparison in a page of the development server, which serves the application's own modules. Returns
 * whether the result is within the limit.
 */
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
  return checkRatio({ title, limit, ours, bare, ratio })
}

/** Prints a comparison, and returns whether its ratio is within the limit. */
function checkRatio({ title, limit, ours, bare, ratio }) {
  const times = `${ours.toFixed(0)} ms against ${bare.toFixed(0)} ms`
  console.log(`${title}: ${ratio.toFixed(2)} (at most ${limit}; ${times})`)
  return ratio <= limit
}

/** Prints a size, and returns whether it is within the limit. */
function checkSize({ title, kilobytes, maxKilobytes }) {
  console.log(`  ${title}: ${kilobytes.toFixed(0)} kB (at most ${maxKilobytes})`)
  return kilobytes <= maxKilobytes
}

const YEARS = 730
const results = []
const { homesAgainstBytes } = await import('./bench/weakLine.mjs')
for (const { who, kilobytes, maxKilobytes, ...times } of await homesAgainstBytes(browser, PASSWORD, YEARS)) {
  const title = `Home of ${who} on a weak line / its bytes in one piece and then its own work`
  results.push(
    checkRatio({ title, limit: 1, ...times }),
    checkSize({ title: 'Until then', kilobytes, maxKilobytes }),
  )
}
results.push(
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
)
await browser.close()

/** How many times as long a response may take with two years of data as with a tenth of them. */
const HISTORY_LIMIT = 1.5
/** Maximum size of a list in kB: about a second on a weak connection. */
const LIST_LIMIT = 50
console.log(
  `Answers after two years of a factory of 150 / after a tenth of them (each at most ${HISTORY_LIMIT})`,
)
const { module } = await runnerImport('./scripts/bench/service.ts', { configFile: false })
const { times, lists } = await module.yearsAgainstMonths(YEARS)
for (const { title, ours, bare } of times) {
  const ratio = ours / bare
  console.log(`  ${title}: ${ratio.toFixed(2)} (${ours.toFixed(1)} ms against ${bare.toFixed(1)} ms)`)
  results.push(ratio <= HISTORY_LIMIT)
}
console.log('The longest lists that pages ask for, compressed')
for (const list of lists) results.push(checkSize({ ...list, maxKilobytes: LIST_LIMIT }))
process.exit(results.every(Boolean) ? 0 : 1)
