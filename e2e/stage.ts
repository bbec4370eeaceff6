import { createServer } from 'node:net'
import { type Browser, chromium } from 'playwright-core'
import { type Connect, createServer as createDevServer, preview } from 'vite'
import { atBeginning } from '../scripts/clock.mjs'
import { browserToLaunch, findBrowser, findWindowlessBrowser } from '../scripts/ready.mjs'
import { createService, type Service } from '../service/app'
import { serveBuilt } from '../service/plugin'

/** Servers, data and browser for the journeys. What starts slowly is shared by all files of a process. */

export interface Setup {
  /**
   * Runs in the stand-in for the native shell, where the page can import the application's modules. All
   * journeys of the file share one service.
   */
  native?: boolean
  /** A build for this file only, instead of the project's. */
  outDir?: string
  /** Additional switches, for a browser of this file only. */
  args?: string[]
  /** Handles each request first, to simulate a bad connection, a proxy or a Wi-Fi login page. */
  onTheWay?: Connect.NextHandleFunction
}

export const freePort = () =>
  new Promise<number>((resolve) => {
    const probe = createServer().listen(0, () => {
      const { port } = probe.address() as { port: number }
      probe.close(() => resolve(port))
    })
  })

async function startNative(port: number) {
  process.env.NATIVE_SHELL = '1'
  process.env.SERVICE_DB = ':memory:'
  const server = await createDevServer({
    logLevel: 'warn',
    cacheDir: 'node_modules/.vite/journeys',
    server: { port, host: '127.0.0.1', watch: { ignored: ['**'] }, hmr: false },
  })
  return server.listen()
}

const startBuilt = (port: number, { outDir = 'dist', onTheWay }: Setup, service: () => Service) =>
  preview({
    configFile: false,
    logLevel: 'warn',
    build: { outDir },
    preview: { port, host: '127.0.0.1' },
    plugins: [
      {
        name: 'journeys',
        configurePreviewServer(server) {
          if (onTheWay) server.middlewares.use(onTheWay)
          serveBuilt(server, async () => service())
        },
      },
    ],
  })

/** Starts the application. `service` returns the current journey's service; with `native`, it isn't used. */
export async function startApp(setup: Setup, service: () => Service) {
  const port = await freePort()
  const server = await (setup.native ? startNative(port) : startBuilt(port, setup, service))
  return { url: `http://127.0.0.1:${port}`, close: () => server.close() }
}

/**
 * Creates the demonstration data with the clock stopped at the start time of the test files. Data created
 * some seconds later would be in the future for the next file, whose clock starts again.
 */
const makeDemonstration = (): Buffer =>
  atBeginning(() => {
    const first = createService({ file: ':memory:' })
    const copy = first.copy()
    first.close()
    return copy
  })
let demonstration: Buffer | undefined

/** A new service with the unchanged demonstration data. */
export function startService() {
  demonstration ??= makeDemonstration()
  return createService({ file: demonstration })
}

/** Launch options, by default for a browser with windows, which can install pages and use a camera. */
export const launchOptions = (args: string[] = [], browser = findBrowser()) => ({
  ...browserToLaunch(browser),
  args: ['--disable-background-networking', '--disable-component-update', '--no-first-run', ...args],
})

let shared: Promise<Browser> | undefined
/** Shared by all files; it closes with the process. */
export const sharedBrowser = () => (shared ??= chromium.launch(launchOptions([], findWindowlessBrowser())))

const settings = { ...process.env }

/** Restores the environment variables that a file has changed. */
export function restoreSettings() {
  for (const name in process.env) if (!(name in settings)) delete process.env[name]
  Object.assign(process.env, settings)
}
