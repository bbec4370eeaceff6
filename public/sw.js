// The page-cache worker: keeps copies of what was fetched and answers from them when the network fails.
// Served as it is, at the web root; a new CACHE_VERSION empties all caches of the former one.
const CACHE_VERSION = 'tlx-v2'
const STATIC_CACHE = `tlx-static-${CACHE_VERSION}`
const HTML_CACHE = `tlx-html-${CACHE_VERSION}`
const API_CACHE = `tlx-api-${CACHE_VERSION}`
const VIDEO_CACHE = 'tlx-videos'

const STATIC_FILE = /\.(m?js|css|png|jpe?g|gif|svg|webp|ico|woff2?|ttf|eot|json|map)$/i
/** Long answers that nobody reads twice; a time limit would only break them. */
const DOWNLOAD = /\.\w+$|(export|download|pdf)[^/]*$|\/template\/[^/]+$/i
/** Documents beside the application. Every other page address answers with the one host page. */
const DOCUMENT = /\.\w+$|^\/(manual|maintenance)(\/|$)/

self.addEventListener('install', () => self.skipWaiting())

self.addEventListener('activate', (event) => {
  event.waitUntil(deleteFormerCaches().then(() => self.clients.claim()))
})

self.addEventListener('fetch', (event) => {
  const answer = answerFor(event)
  if (answer) event.respondWith(answer)
})

/** A page that was there before this worker tells what it has loaded: the next start may be without a connection. */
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

/** The answer to a request, or nothing when it is the network's alone. */
function answerFor(event) {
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
  // A sign-in round trip must reach the service, and a health check that a copy answers is worth nothing.
  if (ofService && (isPage || pathname === '/api/health')) return undefined

  const ofOneUser = ofService && signedIn
  if (!ofOneUser && STATIC_FILE.test(pathname)) return cacheFirst(event, STATIC_CACHE)
  if (!ofOneUser && (pathname.startsWith('/videos/') || /\.mp4$/i.test(pathname)))
    return cacheFirst(event, VIDEO_CACHE)
  if (ofService) return DOWNLOAD.test(pathname) ? undefined : serviceAnswer(event)
  if (!isPage) return networkFirst(event, { cache: STATIC_CACHE, timeout: 5000, judge: judgeFile })
  return DOCUMENT.test(pathname)
    ? networkFirst(event, { cache: HTML_CACHE, timeout: 5000, judge: judgePage('pages.css'), key: pathname })
    : hostPage(event)
}

/** One copy of it serves every screen, also those reached without loading a page. */
const hostPage = (event) =>
  networkFirst(event, { cache: HTML_CACHE, timeout: 5000, judge: judgePage('id="app"'), key: '/' })

/** Copies belong to the session that fetched them: the next user of the phone must not see them. */
async function serviceAnswer(event) {
  const { url, headers } = event.request
  const session = headers.get('Authorization')
  const key = session && `${url}${url.includes('?') ? '&' : '?'}tlx-session=${await digestOf(session)}`
  return (await takeLate(key)) ?? networkFirst(event, { cache: API_CACHE, judge: judgeServiceAnswer, key })
}

async function digestOf(text) {
  const bytes = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text))
  return Array.from(new Uint8Array(bytes), (byte) => byte.toString(16).padStart(2, '0')).join('')
}

// ---- what copies lack: whoever misses an entry that was just booked makes it again

/**
 * When this device last wrote something, as stored beside the copies: a browser stops an idle worker, which then
 * remembers nothing.
 */
let lastWrite
const LAST_WRITE = '/tlx-last-write'

let latest = 0
/** Now, but never the same twice: what came first is known. */
const moment = () => (latest = Math.max(latest + 1, Date.now()))

function noteWrite() {
  lastWrite = moment()
  late.clear()
  return keep(openCache(API_CACHE), LAST_WRITE, new Response(String(lastWrite)))
}
async function isOvertaken(askedAt) {
  if (lastWrite === undefined) {
    const kept = await (await find(openCache(API_CACHE), LAST_WRITE))?.text()
    lastWrite = lastWrite ?? (Number(kept) || 0)
  }
  return askedAt <= lastWrite
}

// ---- answers that came after the page had to take a copy

const late = new Map()
const LATE_LIFE = 20_000

/** The page is told to ask again, and then gets what has come without another wait. */
async function handLater(event, key, answer, askedAt) {
  // One that was asked for before the last entry would hide it: the page then has to ask anew.
  if (!(await isOvertaken(askedAt))) late.set(key, { answer, until: Date.now() + LATE_LIFE })
  const page = await self.clients.get(event.clientId)
  page?.postMessage('late-answer')
}
function takeLate(key) {
  const { answer, until } = late.get(key) ?? {}
  late.delete(key)
  return until > Date.now() ? answer : undefined
}

// ---- what an answer is worth: a Wi-Fi portal or a proxy may give its own page for any address

/** "keep": to be stored as well. "pass": only for this request. "doubt": no better than a copy. */
const judgePage = (mark) => async (answer) => {
  if (!isUsable(answer)) return 'doubt'
  return answer.status === 200 && (await answer.clone().text()).includes(mark) ? 'keep' : 'pass'
}

async function judgeFile(answer) {
  if (!isUsable(answer)) return 'doubt'
  return answer.status === 200 && !isHtml(answer) ? 'keep' : 'pass'
}

/** By the same rule as the client (`isFromService` and `isBusyStatus` in src/core/http). */
async function judgeServiceAnswer(answer) {
  const envelope = await answer
    .clone()
    .json()
    .catch(() => null)
  const { code, success } = Object(envelope)
  const isFromService =
    envelope !== null && typeof envelope === 'object' && (!answer.ok || code != null || success === false)
  const status = (answer.ok && Number(code)) || answer.status
  // While the service is down or busy, what it said last is worth more than its apology.
  const isBusy = [408, 425, 429].includes(status) || (status >= 500 && status < 600)
  if (!isFromService || isBusy) return 'doubt'
  return answer.status === 200 && [0, 200].includes(code) ? 'keep' : 'pass'
}

/** Redirects and answers of other sites have status 0: they can't be judged, only passed on. */
const isUsable = (answer) => answer.ok || answer.status === 0
const isHtml = (answer) => Boolean(answer.headers.get('Content-Type')?.includes('html'))

// ---- where answers come from

/** Copies are renewed one at a time: on a weak signal the wages come through beside them. */
let renewals = Promise.resolve()

async function cacheFirst(event, cache) {
  const store = openCache(cache)
  const askNetwork = async () => {
    const answer = await fetch(event.request)
    // Many hosts answer for a file of a former release with the host page, which would ruin a good copy.
    if (answer.status === 200 && !isHtml(answer)) event.waitUntil(keep(store, event.request, answer.clone()))
    return answer
  }
  const copy = await find(store, event.request)
  if (!copy) return askNetwork().catch(() => offline('离线状态，资源不可用'))
  renewals = renewals.then(askNetwork).catch(() => undefined)
  event.waitUntil(renewals)
  return copy
}

/** The network's answer, or after some patience the copy. Where there is none, a late answer is better than nothing. */
async function networkFirst(event, { cache, timeout, judge, key = event.request }) {
  // Opened beforehand: signing out deletes the store, and an answer that comes later goes with it.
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
  // Nothing to weigh it against: it is passed on while it comes, so that the page sees the line at work.
  if (!copy) return asked.catch(() => offline('离线状态，请连接网络后重试'))
  const copiedAt = timeOf(copy)
  const lacksEntries = cache === API_CACHE && (await isOvertaken(copiedAt))
  // The page itself gives up after ten seconds.
  const patience = timeout ?? (lacksEntries ? 8000 : 3000)
  const soon = await Promise.race([outcome, after(patience)])
  if (soon?.isGood) return soon.answer
  if (cache === API_CACHE && !soon)
    event.waitUntil(outcome.then(({ answer, isGood }) => isGood && handLater(event, key, answer, askedAt)))
  return withHeaders(copy, { [COPY]: copiedAt, ...(lacksEntries && { [OVERTAKEN]: 1 }) })
}

/** With each copy: when it was asked for. On its way to the page: that it is one, and that it lacks a later entry. */
const [ASKED_AT, COPY, OVERTAKEN] = ['X-Asked-At', 'X-Kept-Copy', 'X-Kept-Overtaken']

/** A copy that an earlier release made has only the host's own time. */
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

/** Stores a complete answer beside handing it out; a full store never harms the answer. */
async function keep(store, key, answer) {
  try {
    await (await store)?.put(key, answer)
  } catch {
    // The next answer tries again.
  }
}

const offline = (text) =>
  new Response(text, { status: 503, headers: { 'Content-Type': 'text/plain; charset=utf-8' } })
