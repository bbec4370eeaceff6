// Serves the application with the stand-in service: a build that is renewed after changes (npm start), the
// last build as it is (npm run preview), or the sources for development (npm run dev).
import { installPackages } from './ready.mjs'

installPackages()
const { createServer, preview } = await import('vite')
const { buildIfChanged } = await import('./lastBuild.mjs')

// Temporary files are deleted on "exit", which Ctrl-C alone would skip.
process.once('SIGINT', () => process.exit())

const [mode] = process.argv.slice(2)
try {
  if (!mode) await buildIfChanged()
  const server = mode === 'dev' ? await (await createServer()).listen() : await preview()
  server.printUrls()
} catch (failure) {
  const port = /^Port (\d+) is already in use/.exec(failure.message)?.[1]
  if (!port) throw failure
  const command = mode ? `npm run ${mode}` : 'npm start'
  console.error(`${failure.message}. Another port can be named: PORT=${Number(port) + 1} ${command}`)
  process.exit(1)
}
