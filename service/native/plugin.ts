import { mkdtempSync, rmSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { json } from 'node:stream/consumers'
import type { Plugin } from 'vite'
import { databaseFile } from '../plugin.ts'
import { installNativeShell } from './shell.ts'
import { signInPlugins } from './signIn.ts'
import { createNativeSqlite, type NativeSqlite } from './sqlite.ts'

const ADDRESS = '/__native/'

/** In the browser: the same calls, sent to the development server. */
const callServer = `async (plugin, operation, options) => {
  const answer = await fetch('${ADDRESS}' + plugin + '/' + operation, { method: 'POST', body: JSON.stringify(options ?? {}) })
  const { data, error } = await answer.json()
  if (error) throw new Error(error)
  return data
}`

/** It runs any SQL, so it answers only this application's page in a browser on this machine. */
const isOwnPage = ({ headers, socket }: IncomingMessage) =>
  headers['sec-fetch-site'] === 'same-origin' && /^(::1|(::ffff:)?127\.)/.test(socket.remoteAddress ?? '')

/** A device for each service database: what it mirrored of one would be wrong beside another. */
function openDevice(root: string) {
  const service = databaseFile(root)
  if (service !== ':memory:')
    return createNativeSqlite(join(root, '.data', `device-${basename(service, '.db')}`))
  const folder = mkdtempSync(join(tmpdir(), 'kelvra-device-'))
  const sqlite = createNativeSqlite(folder)
  const close = () => {
    sqlite.close()
    rmSync(folder, { recursive: true, force: true })
  }
  process.once('exit', close)
  return { ...sqlite, close }
}

const operationsOf = (sqlite: NativeSqlite) => ({
  CapacitorSQLite: sqlite.operations,
  ...Object.fromEntries(
    Object.entries(signInPlugins).map(([name, operations]) => [name, Object.keys(operations)]),
  ),
})

/** With NATIVE_SHELL=1 the development server's page runs as if inside the native shell. No build holds any of it. */
export function standInNativeShell(): Plugin | undefined {
  if (process.env.NATIVE_SHELL !== '1') return undefined
  let sqlite: NativeSqlite
  return {
    name: 'stand-in-native-shell',
    apply: (_config, { command, isPreview }) => command === 'serve' && !isPreview,
    config: () => ({ define: { 'import.meta.env.VITE_BUILD_TARGET': '"android"' } }),
    transformIndexHtml: () => [
      {
        tag: 'script',
        injectTo: 'head-prepend',
        children: `(${installNativeShell})(window, ${JSON.stringify(operationsOf(sqlite))}, ${callServer})`,
      },
    ],
    configureServer(server) {
      sqlite = openDevice(server.config.root)
      server.httpServer?.once('close', sqlite.close)
      server.middlewares.use(ADDRESS, async (request, response) => {
        if (!isOwnPage(request)) return void response.writeHead(403).end()
        const answer = { data: undefined as unknown, error: undefined as string | undefined }
        try {
          const [plugin = '', operation = ''] = request.url?.slice(1).split('/') ?? []
          const options = (await json(request)) as object
          answer.data = signInPlugins[plugin]?.[operation]?.() ?? sqlite.call(operation, options)
        } catch (failure) {
          answer.error = (failure as Error).message
        }
        response.setHeader('Content-Type', 'application/json')
        response.end(JSON.stringify(answer))
      })
    },
  }
}
