// The service worker: caches responses and returns them when the network fails.
// Served unchanged from the web root. A new CACHE_VERSION deletes all caches of the former one.
const CACHE_VERSION = 'tlx-v2'
const STATIC_CACHE = `tlx-static-${CACHE_VERSION}`
const HTML_CACHE = `tlx-html-${CACHE_VERSION}`
const API_CACHE = `tlx-api-${CACHE_VERSION}`
const VIDEO_CACHE = 'tlx-videos'

const STATIC_FILE = /\.(m?js|css|png|jpe?g|gif|svg|webp|ico|woff2?|ttf|eot|json|map)$/i
/** Downloads: long responses that aren't cached, and that a time limit would only break. */
const DOWNLOAD = /\.\w+$|(export|download|pdf)[^/]*$|\/template\/[^/]+$/i
/** Static pages. Every other page address returns index.html. */
const DOCUMENT = /\.\w+$|^\/(manual|maintenance)(\/|$)/

self.addEventListener('install', () => self.skipWaiting())

self.addEventListener('activate', (event) => {
  event.waitUntil(deleteFormerCaches().then(() => self.clients.claim()))
})

self.addEventListener('fetch', (event) => {
  const answer = responseTo(event)
  if (answer) event.respondWith(answer)
})

/**
 * Caches the files that a page loaded before this worker controlled it, because the next start may be
 * offline.
 */
self.addEventListener('message', (event) => {
  const isFile = (address) => STATIC_FILE.test(new URL(address).pathname)
  const asked = (address) => ({
    request: new Request(address),
    waitUntil: (work) => event.waitUntil(work),
  })
  event.waitUntil(
    Promise.all([
      hostPage(asked(new URL('/', self.location.href).href)),
      ...event.data.loaded.filter(isFile).map((address) => cacheFirst(asked(address), STATIC_CACHE)),
    ]),
  )
})

async function deleteFormerCaches() {
  const former = (await caches.keys()).filter(
    (name) => name.startsWith('tlx-') && !name.endsWith(CACHE_VERSION),
  )
  await Promise.all(former.map((name) => caches.delete(name)))
}

/** Returns the response to a request, or undefined to leave it to the browser. */
function responseTo(event) {
  const { request } = event
  const { protocol, pathname } = new URL(request.url)
  if (!/^https?:$/.test(protocol)) return undefined
  const ofService = pathname.startsWith('/api/')
  if (request.method !== 'GET') {
    if (ofService && !pathname.startsWith('/api/logs/')) event.waitUntil(noteWrite())
    return undefined
  }

  const isPage = request.mode === 'navigate'
  const signedIn = request.headers.has('Authorization')
  // Redirects for sign-in must reach the service, and a health check from the cache would be useless.
  if (ofService && (isPage || pathname === '/api/health')) return undefined

  const ofOneUser = ofService && signedIn
  if (!ofOneUser && STATIC_FILE.test(pathname)) return cacheFirst(event, STATIC_CACHE)
  if (!ofOneUser && (pathname.startsWith('/videos/') || /\.mp4$/i.test(pathname)))
    return cacheFirst(event, VIDEO_CACHE)
  if (ofService) return DOWNLOAD.test(pathname) ? undefined : serviceResponse(event)
  if (!isPage) return networkFirst(event, { cache: STATIC_CACHE, timeout: 5000, judge: judgeFile })
  return DOCUMENT.test(pathname)
    ? networkFirst(event, { cache: HTML_CACHE, timeout: 5000, judge: judgePage('pages.css'), key: pathname })
    : hostPage(event)
}

/** Returns index.html. One cached copy serves all screens. */
const hostPage = (event) =>
  networkFirst(event, { cache: HTML_CACHE, timeout: 5000, judge: judgePage('id="app"'), key: '/' })

/**
 * Returns a response of the service. They are cached by session, so that the next user of the phone doesn't
 * see them.
 */
async function serviceResponse(event) {
  const { url, headers } = event.request
  const session = headers.get('Authorization')
  const key = session && `${url}${url.includes('?') ? '&' : '?'}tlx-session=${await digestOf(session)}`
  return (
    (await takeLateResponse(key)) ??
    networkFirst(event, { cache: API_CACHE, judge: judgeServiceResponse, key })
  )
}

async function digestOf(text) {
  const bytes = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text))
  return Array.from(new Uint8Array(bytes), (byte) => byte.toString(16).padStart(2, '0')).join('')
}

// ---- Cached responses from before the last write: users who miss a new entry would enter it again.

/**
 * Time of this device's last write. It is also stored in the cache, because a browser stops idle workers,
 * which then lose their memory.
 */
let lastWrite
const LAST_WRITE = '/tlx-last-write'

let latest = 0
/** The current time, but never the same value twice, so that the order of events is known. */
const moment = () => (latest = Math.max(latest + 1, Date.now()))

function noteWrite() {
  lastWrite = moment()
  lateResponses.clear()
  return keep(openCache(API_CACHE), LAST_WRITE, new Response(String(lastWrite)))
}
async function lacksLastWrite(askedAt) {
  if (lastWrite === undefined) {
    const kept = await (await find(openCache(API_CACHE), LAST_WRITE))?.text()
    lastWrite = lastWrite ?? (Number(kept) || 0)
  }
  return askedAt <= lastWrite
}

// ---- Responses that arrive after the page was given a cached one.

const lateResponses = new Map()
const LATE_RESPONSE_MS = 20_000

/** Keeps a late response for a moment and notifies the page, which then repeats its request. */
async function keepLateResponse(event, key, answer, askedAt) {
  // A response requested before the last write lacks that entry, so the page must load it again.
  if (!(await lacksLastWrite(askedAt)))
    lateResponses.set(key, { answer, until: Date.now() + LATE_RESPONSE_MS })
  const page = await self.clients.get(event.clientId)
  page?.postMessage('late-answer')
}
function takeLateResponse(key) {
  const { answer, until } = lateResponses.get(key) ?? {}
  lateResponses.delete(key)
  return until > Date.now() ? answer : undefined
}

// ---- Checks of responses: a Wi-Fi portal or a proxy may return its own page for any address.

/**
 * Returns "keep" for a response to be cached, "pass" for one that is only passed on, and "doubt" if a cached
 * one is better.
 */
const judgePage = (mark) => async (answer) => {
  if (!isUsable(answer)) return 'doubt'
  return answer.status === 200 && (await answer.clone().text()).includes(mark) ? 'keep' : 'pass'
}

async function judgeFile(answer) {
  if (!isUsable(answer)) return 'doubt'
  return answer.status === 200 && !isHtml(answer) ? 'keep' : 'pass'
}

/** By the same rule as the client (`isFromService` and `isBusyStatus` in src/core/http). */
async function judgeServiceResponse(answer) {
  const envelope = await answer
    .clone()
    .json()
    .catch(() => null)
  const { code, success } = Object(envelope)
  const isFromService =
    envelope !== null && typeof envelope === 'object' && (!answer.ok || code != null || success === false)
  const status = (answer.ok && Number(code)) || answer.status
  // While the service is down or busy, a cached response is better than its error.
  const isBusy = [408, 425, 429].includes(status) || (status >= 500 && status < 600)
  if (!isFromService || isBusy) return 'doubt'
  return answer.status === 200 && [0, 200].includes(code) ? 'keep' : 'pass'
}

/** Redirects and responses of other sites have status 0: they can't be checked, only passed on. */
const isUsable = (answer) => answer.ok || answer.status === 0
const isHtml = (answer) => Boolean(answer.headers.get('Content-Type')?.includes('html'))

// ---- Cache and network.

/**
 * Cached files are updated one at a time, so that they don't delay the page's own requests on a weak
 * connection.
 */
let fileUpdates = Promise.resolve()

async function cacheFirst(event, cache) {
  const store = openCache(cache)
  const askNetwork = async () => {
    const answer = await fetch(event.request)
    // Many servers return index.html for files of a former release. It must not replace the cached file.
    if (answer.status === 200 && !isHtml(answer)) event.waitUntil(keep(store, event.request, answer.clone()))
    return answer
  }
  const copy = await find(store, event.request)
  if (!copy) return askNetwork().catch(() => offline('离线状态，资源不可用'))
  fileUpdates = fileUpdates.then(askNetwork).catch(() => undefined)
  event.waitUntil(fileUpdates)
  return copy
}

/**
 * Returns the network's response, or the cached one after a time limit. Without a cached one, it waits for
 * the network.
 */
async function networkFirst(event, { cache, timeout, judge, key = event.request }) {
  // Opened first: signing out deletes the cache, so that a response that arrives later isn't kept.
  const store = openCache(cache)
  const askedAt = moment()
  const asked = fetch(event.request)
  const judged = asked.then(async (answer) => {
    const own = answer.clone()
    const worth = await judge(own)
    if (worth === 'keep' && key) event.waitUntil(keep(store, key, withHeaders(own, { [ASKED_AT]: askedAt })))
    return { answer, isGood: worth !== 'doubt' }
  })
  const outcome = judged.catch(() => ({}))
  event.waitUntil(outcome)

  const copy = await find(store, key)
  // Without a cached response, the network's is passed on as it arrives, so that the page sees the progress.
  if (!copy) return asked.catch(() => offline('离线状态，请连接网络后重试'))
  const copiedAt = timeOf(copy)
  const lacksEntries = cache === API_CACHE && (await lacksLastWrite(copiedAt))
  // The page itself gives up after ten seconds.
  const timeLimit = timeout ?? (lacksEntries ? 8000 : 3000)
  const inTime = await Promise.race([outcome, after(timeLimit)])
  if (inTime?.isGood) return inTime.answer
  if (cache === API_CACHE && !inTime)
    event.waitUntil(
      outcome.then(({ answer, isGood }) => isGood && keepLateResponse(event, key, answer, askedAt)),
    )
  return withHeaders(copy, { [COPY]: copiedAt, ...(lacksEntries && { [LACKS_WRITE]: 1 }) })
}

/**
 * Headers of cached responses. Stored: the time of the request. Added for the page: that the response is a
 * cached one, and that it lacks a later entry.
 */
const [ASKED_AT, COPY, LACKS_WRITE] = ['X-Asked-At', 'X-Kept-Copy', 'X-Kept-Overtaken']

/** The time of a cached response. Those of earlier releases only have the server's date. */
const timeOf = ({ headers }) => Number(headers.get(ASKED_AT)) || Date.parse(headers.get('Date')) || 0

function withHeaders({ body, headers }, more) {
  const marked = new Headers(headers)
  for (const [name, value] of Object.entries(more)) marked.set(name, value)
  return new Response(body, { headers: marked })
}

const after = (time) => new Promise((resolve) => setTimeout(resolve, time))

const openCache = (name) => caches.open(name).catch(() => undefined)

async function find(store, key) {
  if (!key) return undefined
  try {
    return await (await store)?.match(key, { ignoreVary: true })
  } catch {
    return undefined
  }
}

/** Caches a response. A full cache causes no error. */
async function keep(store, key, answer) {
  try {
    await (await store)?.put(key, answer)
  } catch {
    // The next response may fit.
  }
}

const offline = (text) =>
  new Response(text, { status: 503, headers: { 'Content-Type': 'text/plain; charset=utf-8' } })
