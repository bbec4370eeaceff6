// Prints what a cheap phone must download: the first page (start-up and sign-in) and, beyond it, the largest screen, by
// itself and with the pieces that it shares with others.
import { readFileSync } from 'node:fs'
import { gzipSync } from 'node:zlib'

const LIMITS_KB = { first: 130, screen: 30, shared: 50 }
const dist = new URL('../dist/', import.meta.url)
const manifest = JSON.parse(readFileSync(new URL('.vite/manifest.json', dist)))

/** The scripts and styles that a chunk needs before it can run. */
function filesOf(key, seen = new Set(), files = new Set()) {
  if (seen.has(key)) return files
  seen.add(key)
  const chunk = manifest[key]
  files.add(chunk.file)
  for (const style of chunk.css ?? []) files.add(style)
  for (const needed of chunk.imports ?? []) filesOf(needed, seen, files)
  return files
}

const kilobytes = (files) =>
  [...files].reduce((sum, file) => sum + gzipSync(readFileSync(new URL(file, dist))).length, 0) / 1000

const entry = Object.keys(manifest).find((key) => manifest[key].isEntry)
const signIn = Object.keys(manifest).find((key) => key.endsWith('account/login/IndependentLogin.vue'))
const first = filesOf(entry)
filesOf(signIn, new Set(), first)

const screens = Object.keys(manifest).filter(
  (key) => manifest[key].isDynamicEntry && key.endsWith('.vue') && key !== signIn,
)
const ownFiles = (key) => [manifest[key].file, ...(manifest[key].css ?? [])]
const filesBeyondFirst = (key) => [...filesOf(key)].filter((file) => !first.has(file))

const over = []
const line = (label, size, limit) => {
  console.log(`${label}: ${size.toFixed(1)} kB compressed (at most ${limit})`)
  if (size > limit) over.push(label)
}
function largest(label, files, limit) {
  const [[name, size]] = screens.map((key) => [key, kilobytes(files(key))]).sort((a, b) => b[1] - a[1])
  line(`${label}, ${name}`, size, limit)
}

line('First page', kilobytes(first), LIMITS_KB.first)
largest('Largest screen by itself', ownFiles, LIMITS_KB.screen)
largest('Largest with shared pieces', filesBeyondFirst, LIMITS_KB.shared)
if (over.length) process.exit(1)
