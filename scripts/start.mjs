import { installPackages } from './ready.mjs'

installPackages()
const { createServer } = await import('vite')
const server = await createServer()
try {
  await server.listen()
} catch (failure) {
  console.error(
    `${failure.message}. Another port can be named: PORT=${server.config.server.port + 1} npm start`,
  )
  process.exit(1)
}
server.printUrls()
