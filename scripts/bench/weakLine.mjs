import { randomBytes } from 'node:crypto'
import { rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build, preview, runnerImport } from 'vite'

/** The slow phone and weak connection for which the first page is optimised. */
const SLOW_PROCESSOR = 4
const WEAK_LINE = { offline: false, latency: 300, downloadThroughput: 125_000, uploadThroughput: 125_000 }

const median = (times) => times.sort((a, b) => a - b)[Math.floor(times.length / 2)]

/** Serves a page that only downloads the given number of bytes in one file. */
const serveBytes = {
  name: 'plain-bytes',
  configurePreviewServer({ middlewares }) {
    middlewares.use('/plain', (request, response) => {
      const count = new URL(request.url, 'http://here').searchParams.get('bytes')
      if (count) return response.end(randomBytes(Number(count)))
      response.setHeader('Content-Type', 'text/html')
      response.end(`<script>
        fetch('/plain' + location.hash.slice(1)).then((answer) => answer.arrayBuffer()).then(() => {
          document.body.append(document.createElement('hr'))
        })
      </script>`)
    })
  },
}

/** The home pages, with the most kB that may be loaded until the first amount is shown. */
const HOMES = [
  { who: 'a worker', phone: '13800000001', path: 'home', maxKilobytes: 155 },
  { who: 'a boss after two years', phone: '13800000002', path: 'factory/dashboard', maxKilobytes: 210 },
]
const AMOUNT = '.money, .figure'

/**
 * Measures the time from opening a home page to its first amount, on a slow phone with a weak connection. The
 * least possible time is the page's own work on such a phone, plus downloading the same bytes in one file.
 */
export async function homesAgainstBytes(browser, password, days) {
  const outDir = join(tmpdir(), `kelvra-bench-${process.pid}`)
  await build({ logLevel: 'error', build: { outDir, emptyOutDir: true } })
  const { module } = await runnerImport('./scripts/bench/factory.ts', { configFile: false })
  const file = `${outDir}.db`
  writeFileSync(file, module.factoryAfter(days).copy())
  process.env.SERVICE_DB = file
  const server = await preview({
    logLevel: 'error',
    build: { outDir },
    preview: { port: 5291, host: '127.0.0.1' },
    plugins: [serveBytes],
  })
  process.env.SERVICE_DB = ':memory:'
  const url = server.resolvedUrls.local[0]

  async function signIn(phone) {
    const answer = await fetch(`${url}api/independent/login-by-id`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ id: phone, password }),
    })
    return (await answer.json()).data
  }

  /** Returns the milliseconds until the page contains `shown`, and the bytes loaded until then. */
  async function open({ token, user }, path, shown, line) {
    const visitor = await browser.newContext({
      viewport: { width: 390, height: 844 },
      serviceWorkers: 'block',
    })
    await visitor.addInitScript(
      ([token, user]) => {
        localStorage.setItem('privacy_agreed', 'true')
        localStorage.setItem('token', token)
        localStorage.setItem('userInfo', user)
        const day = new Date().toLocaleDateString('sv')
        localStorage.setItem('brand_splash_v1', JSON.stringify({ day, count: 9 }))
      },
      [token, JSON.stringify(user)],
    )
    const page = await visitor.newPage()
    const devtools = await visitor.newCDPSession(page)
    let bytes = 0
    devtools.on('Network.loadingFinished', ({ encodedDataLength }) => (bytes += encodedDataLength))
    await devtools.send('Network.enable')
    if (line) await devtools.send('Network.emulateNetworkConditions', line)
    await devtools.send('Emulation.setCPUThrottlingRate', { rate: SLOW_PROCESSOR })
    const start = performance.now()
    await page.goto(url + path, { waitUntil: 'commit' })
    await page.locator(shown).first().waitFor({ state: 'attached' })
    const result = { time: performance.now() - start, bytes }
    await visitor.close()
    return result
  }

  const results = []
  for (const { who, phone, path, maxKilobytes } of HOMES) {
    const session = await signIn(phone)
    const [homes, works, lines, bytes] = [[], [], [], []]
    for (let round = 0; round < 5; round++) {
      const home = await open(session, path, AMOUNT, WEAK_LINE)
      homes.push(home.time)
      bytes.push(home.bytes)
      works.push((await open(session, path, AMOUNT)).time)
      lines.push((await open(session, `plain#?bytes=${home.bytes}`, 'hr', WEAK_LINE)).time)
    }
    const [ours, bare] = [median(homes), median(works) + median(lines)]
    results.push({ who, ours, bare, ratio: ours / bare, kilobytes: median(bytes) / 1000, maxKilobytes })
  }
  await server.close()
  for (const end of ['', '-wal', '-shm']) rmSync(file + end, { force: true })
  rmSync(outDir, { recursive: true })
  return results
}
