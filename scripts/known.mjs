// Functions and styles that the oldest phones (oldest.mjs) don't know show up here, not on somebody's phone.
//   node scripts/known.mjs        what is written: src, which the build puts in older words, and what is served as it is
//   node scripts/known.mjs dist   what the build has put out, libraries included
// What may be missing is asked for first, or stands inside `@supports`; an older value stands before a newer one.
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { createRequire } from 'node:module'
import { fileURLToPath } from 'node:url'
import postcss from 'postcss'
import { stylesForOlderPhones } from './olderPhones.mjs'
import { OLDEST_BROWSERS } from './oldestBrowsers.mjs'

const { api, css, javascript } = createRequire(import.meta.url)('@mdn/browser-compat-data')

/** Where these are missing nobody misses anything. */
const HARMLESS =
  /^(accent-color|appearance|color-scheme|contain-intrinsic-size|container-type|content-visibility|cursor|line-break|outline|overscroll-behavior.*|overflow-wrap|resize|scroll-margin.*|scrollbar-.*|text-underline-offset|text-wrap|user-select)$/
/** `index.html` brings them. */
const BROUGHT = /^(at|hasOwn|replaceAll)$/
/** Much that isn't the browser's has these names too. */
const COMMON = /^(dispose|resize|restore)$/
/** Libraries have functions of these names, which nobody here calls or which are their own. */
const WRAPPED = /^(toReversed|toSorted|toSpliced|[gs]etBig(Int|Uint)64|toHex)$/
/** What belongs to these is called by their own name: `Object.groupBy`. */
const KINDS = /^(Array|Atomics|Intl|Iterator|JSON|Map|Math|Object|Promise|Reflect)$/
/** What a page calls things of without asking first; others are new as a whole, and found by their name. */
const THINGS =
  /^(AbortSignal|Blob|Crypto|CSSStyleSheet|Document|DOMTokenList|Element|Event|File|FormData|Headers|History|HTML(Dialog|Form|Input|Select)?Element|Node|Range|ReadableStream|Request|Response|Selection|Storage|URL|URLSearchParams|Window)$/

const isIn = (support, version) =>
  [support ?? []]
    .flat()
    .some(
      ({ flags, version_added: since, version_removed: gone }) =>
        !flags && !gone && parseFloat(String(since).replace('≤', '')) <= version,
    )
const isKnown = ({ __compat: { support } }) =>
  isIn(support.chrome, OLDEST_BROWSERS.chrome) && isIn(support.safari_ios, OLDEST_BROWSERS.ios)
const isNewer = (feature) => Boolean(feature?.__compat) && !isKnown(feature)

/** Of a kind (`Object.groupBy`), and of its things (`toSorted`) where nothing older has that name. */
function newCalls(owners) {
  const isNew = new Map()
  const named = []
  for (const [owner, members] of owners)
    for (const [key, member] of Object.entries(members)) {
      const name = key.replace(/_static$/, '')
      if (!member.__compat || !/^[a-z]\w+$/i.test(name) || name === owner) continue
      const ofThings = key === name && (!KINDS.test(owner) || name in (globalThis[owner]?.prototype ?? {}))
      if (ofThings) isNew.set(name, isNew.get(name) !== false && !isKnown(member))
      else if (!isKnown(member) && !BROUGHT.test(name)) named.push(`${owner}.${name}`)
    }
  const ofThings = [...isNew.keys()].filter((name) => isNew.get(name))
  return { named, ofThings: ofThings.filter((name) => !BROUGHT.test(name) && !COMMON.test(name)) }
}

const { Intl, ...builtins } = javascript.builtins
const all = Object.entries({ ...api, ...Intl, ...builtins }).filter(([name]) => /^[A-Z]/.test(name))
const ofLanguage = (name) => name in builtins || name in Intl
const { named, ofThings } = newCalls(
  all.filter(([name, kind]) => !isNewer(kind) && (ofLanguage(name) || THINGS.test(name))),
)
const kinds = all.filter(([, kind]) => isNewer(kind)).map(([name]) => name)
const oneOf = (names) => `(${names.join('|')})`
const CALL = new RegExp(
  `\\b${oneOf(named)}\\(|\\.${oneOf(ofThings)}\\(|\\bnew (?:Intl\\.)?${oneOf(kinds)}\\(|\\b(structuredClone)\\(`,
  'g',
)
const WORDS = [
  [/\(\?<[=!]/g, 'a look behind in a pattern'],
  [/\bhour12\b/g, "hour12, which says 24:05 at midnight; hourCycle: 'h23' doesn't"],
  // No selector holds a brace or a question: a short name of the built code may read like one.
  [/['"`][^'"`\n{};?]*\w(:(is|where|has)\([\w.#:[]|:focus-visible|:not\([^()]*,)/g, 'a newer selector'],
  [/[{'"`; ]inset: ?['"`\w]/g, 'inset in a style'],
  [/color-mix\(/g, 'color-mix'],
]
/** The build puts these in older words; what is served as it is has to do without. */
const SYNTAX = [
  [/(\?\?|\|\||&&)=/g, 'an assignment with a condition'],
  [/[\s.]#\w+ ?[=(;]/g, 'a private field'],
]

/** Looked for by name before it is called: `'share' in navigator`, `list.at?.(…)`, `Error.captureStackTrace && …`. */
const isAskedFor = (name, text) =>
  new RegExp(
    `['"\`]${name}['"\`] ?in |\\b${name}( ?\\?\\.| ?&&| ?\\|\\|| ?\\?)|typeof [\\w.]*\\b${name}\\b`,
  ).test(text)

const lineOf = (text, at) => text.slice(0, at).split('\n').length

function faultsInScript(text, isBuilt) {
  const calls = [...text.matchAll(CALL)]
    .map((call) => [call.index, call.slice(1).find(Boolean)])
    .filter(([, name]) => !(isBuilt && WRAPPED.test(name)) && !isAskedFor(name.replace(/.*\./, ''), text))
  const words = [...WORDS, ...(isBuilt ? SYNTAX : [])].flatMap(([word, what]) =>
    [...text.matchAll(word)].map(({ index }) => [index, what]),
  )
  return [...calls, ...words].map(([index, what]) => [lineOf(text, index), what])
}

const newFunctions = []
;(function collect(types) {
  for (const [name, type] of Object.entries(types)) {
    if (name === '__compat') continue
    if (isNewer(type)) newFunctions.push(name)
    collect(type)
  }
})(css.types)

/** What a declaration says that the oldest browsers don't know. */
function newIn({ prop, value }) {
  if (prop.startsWith('-') || HARMLESS.test(prop)) return []
  const property = css.properties[prop]
  if (!property || !isKnown(property)) return [prop]
  const words = value.match(/(?<![\w-])[a-z][a-z-]+/g) ?? []
  return [
    ...words.filter(
      (word) => isNewer(property[word]) || (newFunctions.includes(word) && value.includes(`${word}(`)),
    ),
    ...(value.match(/(?<=\d)([dsl]v[hwib]|cq(w|h|i|b|min|max)|r?lh)\b/g) ?? []),
  ]
}

function newInSelector(selector) {
  const names = [...selector.matchAll(/::?([a-z][a-z-]+)/g)].map(([, name]) => name)
  const isOwn = (name) => /^(deep|slotted|global)$/.test(name)
  return [
    ...names.filter((name) => !isOwn(name) && !(css.selectors[name] && isKnown(css.selectors[name]))),
    ...(/:not\([^()]*(\([^()]*\))?[^()]*,/.test(selector) ? [':not() with a list'] : []),
  ]
}

/** A browser leaves out what it doesn't know: alone, that harms nothing. */
const isAlone = ({ selectors }) => selectors.every((selector) => /:(focus-visible|autofill)/.test(selector))
const isOptional = (node) =>
  /^(supports|container)$/.test(node.name) || (node.parent && isOptional(node.parent))

function faultsInStyle(text, isBuilt) {
  const { root } = postcss(isBuilt ? [] : [stylesForOlderPhones]).process(text, { from: undefined })
  const faults = []
  root.walk((node) => {
    if (isOptional(node)) return
    const say = (names) => names.forEach((name) => faults.push([node.source.start.line, name]))
    if (node.type === 'decl') {
      const former = node.parent.nodes.slice(0, node.parent.index(node))
      const isOlder = (other) => other.prop?.replace(/^-webkit-/, '') === node.prop && !newIn(other).length
      if (!former.some(isOlder)) say(newIn(node))
    }
    if (node.type === 'rule' && !isAlone(node)) say(newInSelector(node.selector))
    if (node.type === 'atrule' && (/[<>]/.test(node.params) || isNewer(css['at-rules'][node.name])))
      say([`@${node.name} ${node.params}`])
  })
  return faults
}

/** The styles and the script of a file, each with the other blanked out: lines keep their numbers. */
function partsOf(path, text) {
  if (path.endsWith('.css')) return [[faultsInStyle, text]]
  if (/\.[jt]s$/.test(path)) return [[faultsInScript, text]]
  const blank = (part) => part.replace(/[^\n]/g, ' ')
  const STYLE = /(<style[^>]*>)([\s\S]*?)(<\/style>)/g
  const styles = [...text.matchAll(STYLE)].map(({ index, 1: tag, 2: style }) => [
    faultsInStyle,
    blank(text.slice(0, index + tag.length)) + style,
  ])
  return [...styles, [faultsInScript, text.replace(STYLE, blank)]]
}

const root = new URL('../', import.meta.url)
function filesIn(place) {
  const path = fileURLToPath(new URL(place, root))
  if (!existsSync(path)) return []
  if (!statSync(path).isDirectory()) return [place]
  return readdirSync(path, { recursive: true }).map((name) => `${place}/${name}`)
}

const places = process.argv.length > 2 ? process.argv.slice(2) : ['src', 'public', 'index.html']
const found = places
  .flatMap(filesIn)
  .filter((path) => /\.(vue|[jt]s|css|html)$/.test(path) && !/\.(spec|d)\.ts$/.test(path))
  .flatMap((path) =>
    partsOf(path, readFileSync(new URL(path, root), 'utf8')).flatMap(([faultsIn, part]) =>
      faultsIn(part, !path.startsWith('src/')).map(([line, what]) => `${path}:${line}  ${what}`),
    ),
  )
if (found.length) {
  console.error(
    `Not known to Chromium ${OLDEST_BROWSERS.chrome} or iOS ${OLDEST_BROWSERS.ios}:\n${[...new Set(found)].join('\n')}`,
  )
  process.exit(1)
}
