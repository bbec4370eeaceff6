import { mkdtempSync, rmSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { json } from 'node:stream/consumers'
import type { Connect, UserConfig } from 'vite'
import { installNativeShell } from './shell.ts'
import { signInPlugins } from './signIn.ts'
import { createNativeSqlite, type NativeSqlite } from './sqlite.ts'

/** Whether the page runs as if inside the native shell, which NATIVE_SHELL=1 requests. */
export const isInNativeShell = () => process.env.NATIVE_SHELL === '1'

/**
 * Vite's settings for an Android build in a folder of its own. The build doesn't contain the simulated shell,
 * which is added when the page is served.
 */
export const forNativeShell: UserConfig = {
  define: { 'import.meta.env.VITE_BUILD_TARGET': '"android"' },
  build: { outDir: '.data/native-shell' },
}

const ADDRESS = '/__native/'

/** Runs in the browser: sends the plugin calls to this server. */
const callServer = `async (plugin, operation, options) => {
  const response = await fetch('${ADDRESS}' + plugin + '/' + operation, { method: 'POST', body: JSON.stringify(options ?? {}) })
  const { data, error } = await response.json()
  if (error) throw new Error(error)
  return data
}`

/** The server runs any SQL, so it only accepts requests from this application's page on this machine. */
const isOwnPage = ({ headers, socket }: IncomingMessage) =>
  headers['sec-fetch-site'] === 'same-origin' && /^(::1|(::ffff:)?127\.)/.test(socket.remoteAddress ?? '')

/** Each service database has its own device, because data copied from one would be wrong with another. */
function openDevice(root: string, database: string) {
  if (database !== ':memory:')
    return createNativeSqlite(join(root, '.data', `device-${basename(database, '.db')}`))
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

/**
 * Simulates the native shell: returns the script that a page starts with, and the handler for its plugin
 * calls. `database` is the service's; the simulated device stores its data elsewhere.
 */
export function standInNativeShell(root: string, database: string) {
  const sqlite = openDevice(root, database)
  const handlePlugins: Connect.NextHandleFunction = async (request, response, next) => {
    if (!request.url?.startsWith(ADDRESS)) return next()
    if (!isOwnPage(request)) return void response.writeHead(403).end()
    const reply = { data: undefined as unknown, error: undefined as string | undefined }
    try {
      const [plugin = '', operation = ''] = request.url.slice(ADDRESS.length).split('/')
      const options = (await json(request)) as object
      reply.data = signInPlugins[plugin]?.[operation]?.() ?? sqlite.call(operation, options)
    } catch (failure) {
      reply.error = (failure as Error).message
    }
    response.setHeader('Content-Type', 'application/json')
    response.end(JSON.stringify(reply))
  }
  const script = `(${installNativeShell})(window, ${JSON.stringify(operationsOf(sqlite))}, ${callServer})`
  return { script, handlePlugins, close: sqlite.close }
}
