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
  if (request.method !== 'GET' || !/^https?:$/.test(protocol)) return undefined

  const isPage = request.mode === 'navigate'
  const ofService = pathname.startsWith('/api/')
  const signedIn = request.headers.has('Authorization')
  // A sign-in round trip must reach the service, and a health check that a copy answers is worth nothing.
  if (ofService && (isPage || pathname === '/api/health')) return undefined

  const ofOneUser = ofService && signedIn
  if (!ofOneUser && STATIC_FILE.test(pathname)) return cacheFirst(event, STATIC_CACHE)
  if (!ofOneUser && (pathname.startsWith('/videos/') || /\.mp4$/i.test(pathname)))
    return cacheFirst(event, VIDEO_CACHE)
  if (ofService) return DOWNLOAD.test(pathname) ? undefined : serviceAnswer(event)
  if (!isPage) return networkFirst(event, { cache: STATIC_CACHE, timeout: 5000 })
  // One copy of the host page serves every screen, also those reached without loading a page.
  return networkFirst(event, {
    cache: HTML_CACHE,
    timeout: 5000,
    key: DOCUMENT.test(pathname) ? pathname : '/',
  })
}

/** Copies belong to the session that fetched them: the next user of the phone must not see them. */
async function serviceAnswer(event) {
  const { url, headers } = event.request
  const session = headers.get('Authorization')
  const key = session && `${url}${url.includes('?') ? '&' : '?'}tlx-session=${await digestOf(session)}`
  return networkFirst(event, { cache: API_CACHE, timeout: 3000, key, everyAnswerCounts: true })
}

async function digestOf(text) {
  const bytes = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text))
  return Array.from(new Uint8Array(bytes), (byte) => byte.toString(16).padStart(2, '0')).join('')
}

/** Copies are renewed one at a time: on a weak signal the wages come through beside them. */
let renewals = Promise.resolve()

async function cacheFirst(event, cache) {
  const askNetwork = async () => {
    const answer = await fetch(event.request)
    // Many hosts answer for a file of a former release with the host page, which would ruin a good copy.
    if (!answer.headers.get('Content-Type')?.includes('html')) keep(event, cache, event.request, answer)
    return answer
  }
  const copy = await find(cache, event.request)
  if (!copy) return askNetwork().catch(() => offline('离线状态，资源不可用'))
  renewals = renewals.then(askNetwork).catch(() => undefined)
  event.waitUntil(renewals)
  return copy
}

async function networkFirst(event, { cache, timeout, everyAnswerCounts, key = event.request }) {
  const answer = await Promise.race([fetch(event.request), after(timeout)]).catch(() => undefined)
  if (isUsable(answer) || (answer && everyAnswerCounts)) {
    keep(event, cache, key, answer)
    return answer
  }
  const copy = await find(cache, key)
  return copy ? markedAsCopy(copy) : (answer ?? offline('离线状态，请连接网络后重试'))
}

/** What was booked since is missing in a copy: the page must not show it as the newest state. */
function markedAsCopy({ body, headers }) {
  const marked = new Headers(headers)
  marked.set('X-Kept-Copy', '1')
  return new Response(body, { headers: marked })
}

const after = (time) => new Promise((resolve) => setTimeout(resolve, time))

/** Redirects and answers of other sites have status 0: they can't be judged, only passed on. */
const isUsable = (answer) => Boolean(answer?.ok || answer?.status === 0)

async function find(cache, key) {
  if (!key) return undefined
  try {
    return await (await caches.open(cache)).match(key, { ignoreVary: true })
  } catch {
    return undefined
  }
}

/** Stores a complete answer beside handing it out; a full store never harms the answer. */
function keep(event, cache, key, answer) {
  if (!key || answer.status !== 200) return
  const copy = answer.clone()
  event.waitUntil(
    caches
      .open(cache)
      .then((store) => store.put(key, copy))
      .catch(() => undefined),
  )
}

const offline = (text) =>
  new Response(text, { status: 503, headers: { 'Content-Type': 'text/plain; charset=utf-8' } })
