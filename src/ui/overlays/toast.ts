import { sessionStore } from '@/platform/device/storage'
import './toast.css'

type Kind = 'info' | 'success' | 'fail' | 'loading'

const SHOWN_MS: Partial<Record<Kind, number>> = { info: 2200, success: 1800, fail: 3000 }
/** Reading time for one character. */
const MS_PER_CHARACTER = 140
let element: HTMLElement | undefined
let timer: ReturnType<typeof setTimeout> | undefined
let last: { kind: Kind; text: string; since: number } | undefined
let parting: typeof last

function show(kind: Kind, text: string, ms?: number) {
  if (!text) return
  last = { kind, text, since: Date.now() }
  element ??= document.createElement('div')
  element.className = `toast toast-${kind}`
  // Only an alert is read out when it is added to the page together with its text.
  element.setAttribute('role', 'alert')
  element.textContent = text
  document.body.append(element)
  clearTimeout(timer)
  const shown = SHOWN_MS[kind]
  const needed = ms ?? Math.max(shown ?? 0, text.length * MS_PER_CHARACTER)
  if (shown) timer = setTimeout(() => element?.remove(), needed)
}

/** Shows one short text above everything else. A newer text replaces it. */
export const toast = {
  /** `ms` sets how long it stays, for texts that are also shown on the page. */
  info: (text: string, ms?: number) => show('info', text, ms),
  success: (text: string) => show('success', text),
  fail: (text: string) => show('fail', text),
  /**
   * Explains why the application is about to load another page. The next page shows it again, even if another
   * text has replaced it here.
   */
  parting(text: string) {
    show('fail', text)
    parting = last
  },
  /** Stays until the next text, `clear`, or a call of the returned function. */
  loading(text: string) {
    show('loading', text)
    const message = last
    return () => {
      if (last === message) element?.remove()
    }
  },
  clear: () => element?.remove(),
}

// A text that is interrupted by a page load is shown again on the next page, because it often explains why
// that page was opened.
const CUT_SHORT = 'toast_cut_short'
/** Time limit for loading the next page, long enough for a weak signal. */
const NEXT_PAGE_MS = 30_000
/** A text that was visible this long isn't repeated: a second "saved" would look like a second entry. */
const SEEN_MS = 1000

interface CutShort {
  kind: Kind
  text: string
  at: number
  /** How long it was visible, on all pages together. */
  stood: number
}
const cutShort = sessionStore.getJson<CutShort>(CUT_SHORT)
sessionStore.remove(CUT_SHORT)
if (cutShort && Date.now() - cutShort.at < NEXT_PAGE_MS) {
  show(cutShort.kind, cutShort.text)
  last!.since -= cutShort.stood
}

window.addEventListener('pagehide', () => {
  const interrupted = parting ?? (element?.isConnected && last?.kind !== 'loading' && last)
  if (!interrupted) return
  const { kind, text, since } = interrupted
  const [at, stood] = [Date.now(), parting ? 0 : Date.now() - since]
  if (stood < SEEN_MS) sessionStore.setJson(CUT_SHORT, { kind, text, at, stood })
})
