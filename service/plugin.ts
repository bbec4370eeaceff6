import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join, posix, resolve } from 'node:path'
import { getRequestListener } from '@hono/node-server'
import { type Connect, type Plugin, type PreviewServer, type ViteDevServer, runnerImport } from 'vite'
import { clockOfPage, startClock } from '../scripts/clock.mjs'
import type { Service } from './app'
import { forNativeShell, isInNativeShell, standInNativeShell } from './native/standInShell.ts'
import { DEMO_ACCOUNTS, DEMO_WITHOUT_PHONE, demoPassword, demoSmsCode } from './settings.ts'

type Load = () => Promise<Service>

/** Wages are calculated by dates in China, wherever the service runs. */
process.env.TZ = 'Asia/Shanghai'

/**
 * The path of the database file. It depends on the demonstration data, so that changed data start a new file.
 */
function databaseFile(root: string) {
  const seeds = join(root, 'service/seed')
  const digest = createHash('sha256')
  for (const name of readdirSync(seeds).sort()) digest.update(readFileSync(join(seeds, name)))
  return process.env.SERVICE_DB || join(root, `.data/kelvra-${digest.digest('hex').slice(0, 8)}.db`)
}

/** The path of a temporary database. As a file, it survives a reload of the service's code. */
function temporaryDatabaseFile(server: ViteDevServer) {
  const file = join(tmpdir(), `kelvra-${process.pid}.db`)
  const forget = () => ['', '-wal', '-shm'].forEach((end) => rmSync(file + end, { force: true }))
  forget()
  server.httpServer?.once('close', forget)
  process.once('exit', forget)
  return file
}

function serveApi(load: Load): Connect.NextHandleFunction {
  const listener = getRequestListener(async (request) => (await load()).fetch(request), {
    overrideGlobalObjects: false,
  })
  return (request, response, next) => {
    if (request.url?.startsWith('/api/')) void listener(request, response).catch(next)
    else next()
  }
}

/** Loads the service through Vite, and again after one of its files has changed. */
function loadWithReload(server: ViteDevServer, file: string): Load {
  let running: Promise<Service> | undefined
  async function start() {
    const { createService } = (await server.ssrLoadModule('/service/app.ts')) as typeof import('./app')
    return createService({ file })
  }
  async function stop() {
    const former = running
    running = undefined
    await former?.then((service) => service.close()).catch(() => {})
  }
  server.watcher.on('change', (path) => {
    if (path.startsWith(join(server.config.root, 'service/'))) void stop()
  })
  server.httpServer?.once('close', () => void stop())
  return () => {
    const current = (running ??= start())
    current.catch(() => (running = running === current ? undefined : running))
    return current
  }
}

/** Prints the demonstration accounts below the server's URLs. */
function printDemoAccounts(server: ViteDevServer | PreviewServer) {
  const print = server.printUrls.bind(server)
  server.printUrls = () => {
    print()
    console.log(`\n  演示账号（密码 ${demoPassword()}，短信验证码 ${demoSmsCode()}）`)
    for (const { phone, title } of DEMO_ACCOUNTS) console.log(`    ${phone}  ${title}`)
    console.log(`    ${DEMO_WITHOUT_PHONE.id.padEnd(11)}  ${DEMO_WITHOUT_PHONE.title}\n`)
  }
}

/** Responds with 404 to missing files. Other unknown URLs are passed on, and get the application's page. */
function servePages(root: string): Connect.NextHandleFunction {
  return (request, response, next) => {
    const path = posix.normalize(`/${request.url?.replace(/[?#].*/, '')}`)
    if (!/\.[a-z]\w*$/i.test(path) || existsSync(join(root, path))) return next()
    response.statusCode = 404
    response.end()
  }
}

/** The development server is open to the whole network, so it must not serve secrets or users' data. */
const SECRET_FILES = [
  '.env*',
  '.npmrc',
  '*.{crt,pem,key,p12,pfx}',
  '**/.git/**',
  '**/.data/**',
  `${basename(process.env.SERVICE_DB || '.data')}*`,
]

/** Adds "index.html" to the URLs of folders in public/, which the development server doesn't do. */
const addFolderIndex: Connect.NextHandleFunction = (request, _, next) => {
  request.url = request.url?.replace(/^\/(manual|maintenance)\/(?=\?|$)/, '$&index.html')
  next()
}

/** Sets the simulated clock also in the service worker, which compares times with its page. */
function setWorkerClock({ middlewares }: ViteDevServer | PreviewServer, folder: string) {
  if (!process.env.CLOCK) return
  middlewares.use('/sw.js', (_, response) => {
    response.setHeader('Content-Type', 'text/javascript')
    response.end(`${clockOfPage()}\n${readFileSync(join(folder, 'sw.js'), 'utf8')}`)
  })
}

/** Serves a build as a host would, together with the service. */
export function serveBuilt(server: PreviewServer, load: Load) {
  const { root, build } = server.config
  const pages = resolve(root, build.outDir)
  if (!existsSync(pages)) throw new Error('Nothing is built yet: npm run build')
  setWorkerClock(server, pages)
  server.middlewares.use(serveApi(load))
  server.middlewares.use(servePages(pages))
}

/** Serves the built page with these scripts at its start, as the development server does. */
function servePageWithScripts(scripts: string[], page: string): Connect.NextHandleFunction {
  const tags = scripts.map((script) => `<script>${script}</script>`).join('')
  return (_, response) => {
    response.setHeader('Content-Type', 'text/html; charset=utf-8')
    response.end(readFileSync(page, 'utf8').replace('<head>', (head) => head + tags))
  }
}

/**
 * A Vite plugin that runs the stand-in service, both for a build (`npm start`, `npm run preview`) and for
 * development (`npm run dev`).
 */
export function standInService(): Plugin {
  /** Scripts that run before the page's own. */
  const scripts: string[] = []
  function prepare(server: ViteDevServer | PreviewServer, database: string) {
    startClock()
    if (process.env.CLOCK) scripts.push(clockOfPage())
    printDemoAccounts(server)
    if (!isInNativeShell()) return
    const shell = standInNativeShell(server.config.root, database)
    server.httpServer?.once('close', shell.close)
    server.middlewares.use(shell.handlePlugins)
    scripts.push(shell.script)
  }
  return {
    name: 'stand-in-service',
    config: () => ({ server: { fs: { deny: SECRET_FILES } }, ...(isInNativeShell() && forNativeShell) }),
    transformIndexHtml: () =>
      scripts.map((children) => ({ tag: 'script', injectTo: 'head-prepend', children })),
    configureServer(server) {
      const database = databaseFile(server.config.root)
      prepare(server, database)
      setWorkerClock(server, server.config.publicDir)
      server.middlewares.use(addFolderIndex)
      const load = loadWithReload(server, database === ':memory:' ? temporaryDatabaseFile(server) : database)
      server.middlewares.use(serveApi(load))
    },
    async configurePreviewServer(server) {
      const { root, build } = server.config
      const database = databaseFile(root)
      prepare(server, database)
      const app = join(root, 'service/app.ts')
      const { createService } = (await runnerImport<typeof import('./app')>(app)).module
      const service = createService({ file: database })
      server.httpServer.once('close', () => service.close())
      serveBuilt(server, async () => service)
      const page = resolve(root, build.outDir, 'index.html')
      return () =>
        void (scripts.length && server.middlewares.use('/index.html', servePageWithScripts(scripts, page)))
    },
  }
}
