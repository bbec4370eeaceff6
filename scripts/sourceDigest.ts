import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = fileURLToPath(new URL('..', import.meta.url))
const SOURCES = ['src', 'public', 'scripts', 'index.html', 'vite.config.ts', 'package-lock.json']

function filesIn(path: string): string[] {
  if (!statSync(join(root, path)).isDirectory()) return [path]
  return readdirSync(join(root, path))
    .sort()
    .flatMap((name) => filesIn(join(path, name)))
}

/** Returns a hash that identifies a release. The same sources give the same hash on every machine. */
export function sourceDigest(): string {
  const digest = createHash('sha256')
  for (const file of SOURCES.flatMap(filesIn))
    digest.update(`${file}\0`).update(readFileSync(join(root, file)))
  return digest.digest('hex')
}
