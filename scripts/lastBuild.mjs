// A build remembers what it was made of, so that `npm start` makes a new one only where that has changed.
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { resolveConfig } from 'vite'
import { run } from './ready.mjs'

/** The settings that go into a build; the digest of its sources is one of them. */
const originOf = ({ env }) => createHash('sha256').update(JSON.stringify(env)).digest('hex')
const noteOf = ({ root, build }) => resolve(root, build.outDir, '.vite/origin')

/** Noted last: one that was broken off counts for nothing. */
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
