// Fails if the component kit is used outside src/ui, which wraps it for all screens.
import { readdirSync, readFileSync } from 'node:fs'

const src = new URL('../src/', import.meta.url)
const KIT = /\b(van-\w|vant\b|Van[A-Z]\w+)/
const found = readdirSync(src, { recursive: true })
  .filter((path) => /\.(vue|ts|css)$/.test(path) && !/^ui[\\/]/.test(path))
  .flatMap((path) =>
    readFileSync(new URL(path, src), 'utf8')
      .split('\n')
      .flatMap((line, at) => (KIT.test(line) ? [`src/${path}:${at + 1}  ${line.trim()}`] : [])),
  )
if (found.length) {
  console.error(`The component kit is named outside src/ui:\n${found.join('\n')}`)
  process.exit(1)
}
