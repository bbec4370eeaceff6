// Finds functions and styles that the oldest supported browsers (oldestBrowsers.mjs) don't know.
//   node scripts/known.mjs        checks the sources, which the build transpiles, and files served unchanged
//   node scripts/known.mjs dist   checks the build with its libraries
// Newer ones may be used after a check, inside `@supports`, or after an older value of the same style.
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { createRequire } from 'node:module'
import { fileURLToPath } from 'node:url'
import postcss from 'postcss'
import { stylesForOlderPhones } from './olderPhones.mjs'
import { OLDEST_BROWSERS } from './oldestBrowsers.mjs'

const { api, css, javascript } = createRequire(import.meta.url)('@mdn/browser-compat-data')

/** Styles that browsers may ignore without harm. */
const HARMLESS =
  /^(accent-color|appearance|color-scheme|contain-intrinsic-size|container-type|content-visibility|cursor|line-break|outline|overscroll-behavior.*|overflow-wrap|resize|scroll-margin.*|scrollbar-.*|text-underline-offset|text-wrap|user-select)$/
/** Functions that `index.html` adds. */
const POLYFILLED = /^(at|hasOwn|replaceAll)$/
/** Names that functions outside the browser's own classes often have too. */
const AMBIGUOUS = /^(dispose|resize|restore)$/
/** Functions in libraries that are never called here, or that the libraries define themselves. */
const LIBRARY_FUNCTIONS = /^(toReversed|toSorted|toSpliced|[gs]etBig(Int|Uint)64|toHex)$/
/** Objects whose functions are called with the object's name, such as `Object.groupBy`. */
const NAMESPACES = /^(Array|Atomics|Intl|Iterator|JSON|Map|Math|Object|Promise|Reflect)$/
/**
 * Browser classes whose methods are called without a check. Other classes are new as a whole and are found by
 * their own names.
 */
const BROWSER_CLASSES =
  /^(AbortSignal|Blob|Crypto|CSSStyleSheet|Document|DOMTokenList|Element|Event|File|FormData|Headers|History|HTML(Dialog|Form|Input|Select)?Element|Node|Range|ReadableStream|Request|Response|Selection|Storage|URL|URLSearchParams|Window)$/

const isIn = (support, version) =>
  [support ?? []]
    .flat()
    .some(
      ({ flags, version_added: since, version_removed: removed }) =>
        !flags && !removed && parseFloat(String(since).replace('≤', '')) <= version,
    )
const isKnown = ({ __compat: { support } }) =>
  isIn(support.chrome, OLDEST_BROWSERS.chrome) && isIn(support.safari_ios, OLDEST_BROWSERS.ios)
const isNewer = (feature) => Boolean(feature?.__compat) && !isKnown(feature)

/**
 * Returns functions that old browsers lack: static ones (`Object.groupBy`), and methods (`toSorted`) unless
 * an older method has the same name.
 */
function newCalls(owners) {
  const isNew = new Map()
  const staticFunctions = []
  for (const [owner, members] of owners)
    for (const [key, member] of Object.entries(members)) {
      const name = key.replace(/_static$/, '')
      if (!member.__compat || !/^[a-z]\w+$/i.test(name) || name === owner) continue
      const isMethod =
        key === name && (!NAMESPACES.test(owner) || name in (globalThis[owner]?.prototype ?? {}))
      if (isMethod) isNew.set(name, isNew.get(name) !== false && !isKnown(member))
      else if (!isKnown(member) && !POLYFILLED.test(name)) staticFunctions.push(`${owner}.${name}`)
    }
  const methods = [...isNew.keys()].filter((name) => isNew.get(name))
  return {
    staticFunctions,
    methods: methods.filter((name) => !POLYFILLED.test(name) && !AMBIGUOUS.test(name)),
  }
}

const { Intl, ...builtins } = javascript.builtins
const all = Object.entries({ ...api, ...Intl, ...builtins }).filter(([name]) => /^[A-Z]/.test(name))
const isOfLanguage = (name) => name in builtins || name in Intl
const { staticFunctions, methods } = newCalls(
  all.filter(([name, kind]) => !isNewer(kind) && (isOfLanguage(name) || BROWSER_CLASSES.test(name))),
)
const newClasses = all.filter(([, kind]) => isNewer(kind)).map(([name]) => name)
const oneOf = (names) => `(${names.join('|')})`
const CALL = new RegExp(
  `\\b${oneOf(staticFunctions)}\\(|\\.${oneOf(methods)}\\(|\\bnew (?:Intl\\.)?${oneOf(newClasses)}\\(|\\b(structuredClone)\\(`,
  'g',
)
const WORDS = [
  [/\(\?<[=!]/g, 'a look behind in a pattern'],
  [/\bhour12\b/g, "hour12, which says 24:05 at midnight; hourCycle: 'h23' doesn't"],
  [/\b(date|time)Style\b/g, 'dateStyle or timeStyle, which iOS before 14.5 ignores'],
  // Excludes braces and question marks, which selectors don't contain, because built code may look similar.
  [/['"`][^'"`\n{};?]*\w(:(is|where|has)\([\w.#:[]|:focus-visible|:not\([^()]*,)/g, 'a newer selector'],
  [/[{'"`; ]inset: ?['"`\w]/g, 'inset in a style'],
  [/color-mix\(/g, 'color-mix'],
]
/** Syntax that the build replaces in src. Files that are served unchanged must not use it. */
const SYNTAX = [
  [/(\?\?|\|\||&&)=/g, 'an assignment with a condition'],
  [/[\s.]#\w+ ?[=(;]/g, 'a private field'],
]

/**
 * Whether the code checks for a function before calling it: `'share' in navigator`, `list.at?.(…)`,
 * `Error.captureStackTrace && …`.
 */
const isCheckedFirst = (name, text) =>
  new RegExp(
    `['"\`]${name}['"\`] ?in |\\b${name}( ?\\?\\.| ?&&| ?\\|\\|| ?\\?)|typeof [\\w.]*\\b${name}\\b`,
  ).test(text)

const lineOf = (text, at) => text.slice(0, at).split('\n').length

function faultsInScript(text, isBuilt) {
  const calls = [...text.matchAll(CALL)]
    .map((call) => [call.index, call.slice(1).find(Boolean)])
    .filter(
      ([, name]) =>
        !(isBuilt && LIBRARY_FUNCTIONS.test(name)) && !isCheckedFirst(name.replace(/.*\./, ''), text),
    )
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

/** Returns the parts of a declaration that the oldest browsers don't know. */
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

/**
 * Whether a rule only has selectors that browsers may ignore. They skip the whole rule, which must contain no
 * others.
 */
const isIgnorable = ({ selectors }) =>
  selectors.every((selector) => /:(focus-visible|autofill)/.test(selector))
const isOptional = (node) =>
  /^(supports|container)$/.test(node.name) || (node.parent && isOptional(node.parent))

function faultsInStyle(text, isBuilt) {
  const { root } = postcss(isBuilt ? [] : [stylesForOlderPhones]).process(text, { from: undefined })
  const faults = []
  root.walk((node) => {
    if (isOptional(node)) return
    const addFaults = (names) => names.forEach((name) => faults.push([node.source.start.line, name]))
    if (node.type === 'decl') {
      const former = node.parent.nodes.slice(0, node.parent.index(node))
      const isOlder = (other) => other.prop?.replace(/^-webkit-/, '') === node.prop && !newIn(other).length
      if (!former.some(isOlder)) addFaults(newIn(node))
    }
    if (node.type === 'rule' && !isIgnorable(node)) addFaults(newInSelector(node.selector))
    if (node.type === 'atrule' && (/[<>]/.test(node.params) || isNewer(css['at-rules'][node.name])))
      addFaults([`@${node.name} ${node.params}`])
  })
  return faults
}

/**
 * Returns the styles and the script of a file, each with the function that checks it. The rest of the file is
 * blanked out in them, so that line numbers stay the same.
 */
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
