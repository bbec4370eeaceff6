// Prints what a cheap phone must download, and fails if a limit is exceeded: the first page (start-up and
// sign-in), the home pages of independent workers and of a factory, and the largest screen, by itself and
// with its shared files. Files are counted too, because each costs a round trip on a weak connection.
import { readFileSync } from 'node:fs'
import { gzipSync } from 'node:zlib'

const LIMITS = {
  first: { kilobytes: 100, files: 15 },
  home: { kilobytes: 115, files: 15 },
  factory: { kilobytes: 165, files: 15 },
  screen: { kilobytes: 30 },
  shared: { kilobytes: 110 },
}
const dist = new URL('../dist/', import.meta.url)
const manifest = JSON.parse(readFileSync(new URL('.vite/manifest.json', dist)))
const keys = Object.keys(manifest)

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

const sizes = new Map()
function kilobytesOf(file) {
  if (!sizes.has(file)) sizes.set(file, gzipSync(readFileSync(new URL(file, dist))).length / 1000)
  return sizes.get(file)
}
const kilobytes = (files) => [...files].reduce((sum, file) => sum + kilobytesOf(file), 0)

/** Returns the files of index.html, of the application's start and of the named chunk. */
const firstFiles = (name) => {
  const start = keys.find((key) => manifest[key].isEntry)
  const named = keys.filter((key) => manifest[key].name === name && manifest[key].file.endsWith('.js'))
  // An icon may have the same name.
  const [screen] = named.sort((a, b) => kilobytesOf(manifest[b].file) - kilobytesOf(manifest[a].file))
  return new Set(['index.html', ...filesOf(start), ...filesOf(screen)])
}

let isOver = false
/** Prints the size of files, and sets `isOver` if it exceeds the limit. */
function checkSize(label, files, limit) {
  const size = kilobytes(files)
  const count = limit.files ? `, ${files.size} files (at most ${limit.files})` : ''
  console.log(`${label}: ${size.toFixed(1)} kB compressed (at most ${limit.kilobytes})${count}`)
  isOver ||= size > limit.kilobytes || files.size > (limit.files ?? Infinity)
}

const home = firstFiles('home')
checkSize('First page', firstFiles('sign-in'), LIMITS.first)
checkSize('Home', home, LIMITS.home)
checkSize("A factory's home", firstFiles('factory'), LIMITS.factory)

const screens = keys.filter((key) => manifest[key].isDynamicEntry && key.endsWith('.vue'))
function checkLargest(label, files, limit) {
  const [largest] = screens.sort((a, b) => kilobytes(files(b)) - kilobytes(files(a)))
  checkSize(`${label}, ${largest}`, files(largest), limit)
}
const beyondHome = (key) => new Set([...filesOf(key)].filter((file) => !home.has(file)))
checkLargest(
  'Largest screen by itself',
  (key) => new Set([manifest[key].file, ...(manifest[key].css ?? [])]),
  LIMITS.screen,
)
checkLargest('Largest with shared pieces', beyondHome, LIMITS.shared)
if (isOver) process.exit(1)
