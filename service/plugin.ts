import { existsSync, rmSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { getRequestListener } from '@hono/node-server'
import { type Connect, type Plugin, type ViteDevServer, runnerImport } from 'vite'
import type { Service } from './app'
import { DEMO_ACCOUNTS, demoPassword, demoSmsCode } from './settings.ts'

type Load = () => Promise<Service>

/** Wages are counted by Chinese days, wherever this runs. */
process.env.TZ ||= 'Asia/Shanghai'

/** A throw-away database is a file too while we develop: it outlives a reload of the service's code. */
function databaseFile() {
  const file = process.env.SERVICE_DB || '.data/kelvra.db'
  if (file !== ':memory:') return file
  const throwAway = join(tmpdir(), `kelvra-${process.pid}.db`)
  const forget = () => ['', '-wal', '-shm'].forEach((end) => rmSync(throwAway + end, { force: true }))
  forget()
  process.once('exit', forget)
  return throwAway
}

function answerUnderApi(load: Load): Connect.NextHandleFunction {
  const listener = getRequestListener(async (request) => (await load()).fetch(request), {
    overrideGlobalObjects: false,
  })
  return (request, response, next) => {
    if (request.url?.startsWith('/api/')) void listener(request, response).catch(next)
    else next()
  }
}

/** Loads the service through Vite, and anew after one of its files has changed. */
function reloading(server: ViteDevServer, file: string): Load {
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

function greet() {
  console.log(`\n  演示账号（密码 ${demoPassword()}，短信验证码 ${demoSmsCode()}）`)
  for (const { phone, title } of DEMO_ACCOUNTS) console.log(`    ${phone}  ${title}`)
  console.log()
}

/** Unknown page addresses get the host page; a missing script or style is truly missing. */
function servePages(root: string): Connect.NextHandleFunction {
  return (request: IncomingMessage, response: ServerResponse, next) => {
    const path = decodeURIComponent(new URL(request.url ?? '/', 'http://localhost').pathname)
    if (!/\.\w+$/.test(path) || existsSync(join(root, path))) return next()
    response.statusCode = 404
    response.end()
  }
}

/** The development server serves files of public/, but no index page of a folder in it. */
const openFolders: Connect.NextHandleFunction = (request, _, next) => {
  request.url = request.url?.replace(/^\/(manual|maintenance)\/(?=\?|$)/, '$&index.html')
  next()
}

export function standInService(): Plugin {
  return {
    name: 'stand-in-service',
    configureServer(server) {
      server.middlewares.use(openFolders)
      server.middlewares.use(answerUnderApi(reloading(server, databaseFile())))
      const print = server.printUrls.bind(server)
      server.printUrls = () => {
        print()
        greet()
      }
    },
    async configurePreviewServer(server) {
      const app = join(server.config.root, 'service/app.ts')
      const { createService } = (await runnerImport<typeof import('./app')>(app)).module
      const service = createService({ file: databaseFile() })
      server.httpServer.once('close', () => service.close())
      server.middlewares.use(answerUnderApi(async () => service))
      server.middlewares.use(servePages(join(server.config.root, server.config.build.outDir)))
    },
  }
}
