// Stores with each build a hash of its sources and settings, so that `npm start` only builds again when they
// have changed.
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { resolveConfig } from 'vite'
import { run } from './ready.mjs'

/** Returns a hash of the build's settings, which include the digest of its sources. */
const originOf = ({ env }) => createHash('sha256').update(JSON.stringify(env)).digest('hex')
const noteOf = ({ root, build }) => resolve(root, build.outDir, '.vite/origin')

/** Stores the hash of a build. It is written last, so that an interrupted build doesn't count. */
export function rememberSources() {
  let config
  return {
    name: 'remember-sources',
    apply: 'build',
    configResolved: (resolved) => void (config = resolved),
    writeBundle: () => writeFileSync(noteOf(config), originOf(config)),
  }
}

export async function buildIfChanged() {
  const config = await resolveConfig({}, 'build', 'production', 'production')
  const note = noteOf(config)
  if (existsSync(note) && readFileSync(note, 'utf8') === originOf(config)) return
  console.log('Building, since the sources or settings have changed')
  run('npx', ['vite', 'build', '--logLevel', 'warn'])
}
