import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'

const SOURCES = ['src', 'public', 'index.html', 'vite.config.ts', 'package-lock.json']

function filesIn(path: string): string[] {
  if (!statSync(path).isDirectory()) return [path]
  return readdirSync(path)
    .sort()
    .flatMap((name) => filesIn(join(path, name)))
}

/** Tells one release from another: the same sources give the same 64 digits on every machine. */
export function sourceDigest(): string {
  const digest = createHash('sha256')
  for (const file of SOURCES.flatMap(filesIn)) digest.update(`${file}\0`).update(readFileSync(file))
  return digest.digest('hex')
}
