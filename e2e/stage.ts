import { createServer } from 'node:net'
import { type Browser, chromium } from 'playwright-core'
import { type Connect, createServer as createDevServer, preview } from 'vite'
import { atBeginning } from '../scripts/clock.mjs'
import { browserToLaunch, findBrowser, findWindowlessBrowser } from '../scripts/ready.mjs'
import { createService, type Service } from '../service/app'
import { serveBuilt } from '../service/plugin'

/** What journeys play on. Whatever takes long to start is kept by the process, which runs one file after the other. */

export interface Setup {
  /**
   * Inside the stand-in of the native shell, where the page can also call the application's own modules. All journeys of
   * the file share its service.
   */
  native?: boolean
  /** A build of the file's own in place of the project's. */
  outDir?: string
  /** Further switches, for a browser of the file's own. */
  args?: string[]
  /** Sees every request on its way: a bad line, a proxy, a Wi-Fi portal. */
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

/** The application with the service that is in force at each moment. */
export async function startApp(setup: Setup, service: () => Service) {
  const port = await freePort()
  const server = await (setup.native ? startNative(port) : startBuilt(port, setup, service))
  return { url: `http://127.0.0.1:${port}`, close: () => server.close() }
}

/** The clock begins anew with each file: what took seconds to make for the first would lie ahead of the next. */
const makeDemonstration = (): Buffer =>
  atBeginning(() => {
    const first = createService({ file: ':memory:' })
    const copy = first.copy()
    first.close()
    return copy
  })
let demonstration: Buffer | undefined

/** A service of its own, with the demonstration as it is at first. */
export function startService() {
  demonstration ??= makeDemonstration()
  return createService({ file: demonstration })
}

/** With windows, for what needs them: installing a page, a camera. */
export const launchOptions = (args: string[] = [], browser = findBrowser()) => ({
  ...browserToLaunch(browser),
  args: ['--disable-background-networking', '--disable-component-update', '--no-first-run', ...args],
})

let shared: Promise<Browser> | undefined
/** It ends with the process. */
export const sharedBrowser = () => (shared ??= chromium.launch(launchOptions([], findWindowlessBrowser())))

const settings = { ...process.env }

/** What one file has set is nothing to the next. */
export function restoreSettings() {
  for (const name in process.env) if (!(name in settings)) delete process.env[name]
  Object.assign(process.env, settings)
}
