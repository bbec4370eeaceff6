// Stores with each build a hash of its sources and settings, so that `npm start` only builds again when they
// have changed.
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { resolveConfig } from 'vite'
import { run } from './ready.mjs'

/** Returns a hash of the build's settings, which include the digest of its sources. */
const hashOf = ({ env }) => createHash('sha256').update(JSON.stringify(env)).digest('hex')
const hashFileOf = ({ root, build }) => resolve(root, build.outDir, '.vite/origin')

/** Stores the hash of a build. It is written last, so that an interrupted build doesn't count. */
export function rememberSources() {
  let config
  return {
    name: 'remember-sources',
    apply: 'build',
    configResolved: (resolved) => void (config = resolved),
    writeBundle: () => writeFileSync(hashFileOf(config), hashOf(config)),
  }
}

export async function buildIfChanged() {
  const config = await resolveConfig({}, 'build', 'production', 'production')
  const hashFile = hashFileOf(config)
  if (existsSync(hashFile) && readFileSync(hashFile, 'utf8') === hashOf(config)) return
  console.log('Building, since the sources or settings have changed')
  run('npx', ['vite', 'build', '--logLevel', 'warn'])
}
