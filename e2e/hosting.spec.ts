/*
 * Tests how the built application is served: by path, with a set clock, and from a subfolder. The
 * first test uses the shared application server, the second starts a preview server of its own,
 * and the third opens a HarmonyOS build made in a temporary folder, which is removed afterwards.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { get } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from 'vite'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { freePort, sharedBrowser } from './stage'
import { people, signOut, useApp } from './support'

const app = useApp()

/** Requests the path unchanged; a browser would normalize it first. */
const request = (path: string) =>
  new Promise<{ status?: number; text: string }>((resolve, reject) => {
    const { hostname, port } = new URL(app.url)
    const request = get({ hostname, port, path }, (response) => {
      let text = ''
      response.on('data', (part) => (text += String(part)))
      response.on('end', () => resolve({ status: response.statusCode, text }))
    })
    request.on('error', reject)
  })

const isHostPage = (text: string) => text.includes('<div id="app">')

it('answers unknown page addresses with the host page, and a missing file with 404', async () => {
  // A dot in the last part, as in v1.2, doesn't make an address a file, and neither does the
  // assets folder itself.
  for (const path of ['/home', '/no/such/page', '/article/v1.2?from=share', '/assets/', '//'])
    expect([path, isHostPage((await request(path)).text)]).toEqual([path, true])
  // The last one ends in an incomplete escape, which can't be decoded; it must get an answer too.
  for (const path of ['/assets/gone.js', '/assets/gone.css?v=1', '/../package.json', '/%E0%A4%A'])
    expect([path, (await request(path)).status]).toEqual([path, 404])
})

it('runs the built page and its service at the time set by CLOCK', async () => {
  const port = await freePort()
  const settings = { ...process.env, PORT: `${port}`, SERVICE_DB: ':memory:', CLOCK: '2028-02-29 05:30' }
  const server = spawn('node', ['node_modules/vite/bin/vite.js', 'preview'], { env: settings })
  try {
    // The first output is taken as the sign that the server accepts requests.
    await once(server.stdout, 'data')
    const page = await (await sharedBrowser()).newPage()
    const response = await page.goto(`http://localhost:${port}/api/health`)
    await page.goto(`http://localhost:${port}/login`)
    const times = [Number(response?.headers()['x-service-time']), await page.evaluate(() => Date.now())]
    const begun = Date.parse(settings.CLOCK)
    // 600,000 ms are 10 minutes. The quotient is rounded down to 0 for a time less than 10 minutes
    // after CLOCK; an earlier time gives -1 and fails as well.
    for (const time of times) expect(Math.floor((time - begun) / 600_000)).toBe(0)
  } finally {
    // Also after a failed check, or the process would go on running.
    server.kill()
  }
})

const outDir = mkdtempSync(join(tmpdir(), 'kelvra-harmony-'))
beforeAll(async () => {
  // The target is read from the environment during the build, so it is set before and withdrawn
  // afterwards.
  vi.stubEnv('VITE_BUILD_TARGET', 'harmony')
  // Built one level below the served folder, so the page isn't at the root of its address.
  await build({ logLevel: 'warn', build: { outDir: join(outDir, 'shell'), emptyOutDir: true } })
  vi.unstubAllEnvs()
})
afterAll(() => rmSync(outDir, { recursive: true, force: true }))
const shell = useApp({ outDir })

it('runs from any folder when built for HarmonyOS', async () => {
  const page = await shell.open('/shell/index.html', { as: people.worker })
  await page.getByText('今日工资').waitFor()
  await page.getByRole('navigation').getByText('我的', { exact: true }).click()
  // The route is kept after the #, so the address of the file itself stays the same.
  await page.waitForURL('**/shell/index.html#/mine')
  await signOut(page)
  await page.waitForURL('**/shell/index.html#/login')
  await page.getByRole('button', { name: '登 录' }).waitFor()
})
