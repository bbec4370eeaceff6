import { sessionStore } from '@/platform/device/storage'
import './toast.css'

type Kind = 'info' | 'success' | 'fail' | 'loading'

const SHOWN_MS: Partial<Record<Kind, number>> = { info: 2200, success: 1800, fail: 3000 }
/** Nobody reads faster. */
const MS_A_LETTER = 140
let element: HTMLElement | undefined
let timer: ReturnType<typeof setTimeout> | undefined
let last: { kind: Kind; text: string; since: number } | undefined
let parting: typeof last

/** One short text above everything; a newer one takes its place. */
function show(kind: Kind, text: string, ms?: number) {
  if (!text) return
  last = { kind, text, since: Date.now() }
  element ??= document.createElement('div')
  element.className = `toast toast-${kind}`
  // Whatever else comes into the page together with its text is not read out.
  element.setAttribute('role', 'alert')
  element.textContent = text
  document.body.append(element)
  clearTimeout(timer)
  const shown = SHOWN_MS[kind]
  const needed = ms ?? Math.max(shown ?? 0, text.length * MS_A_LETTER)
  if (shown) timer = setTimeout(() => element?.remove(), needed)
}

export const toast = {
  /** A list that stands on the page as well needs no time to be read through: `ms` says how long it stays. */
  info: (text: string, ms?: number) => show('info', text, ms),
  success: (text: string) => show('success', text),
  fail: (text: string) => show('fail', text),
  /** Why the application leads to another page: it is said there, whatever else has failed here by then. */
  parting(text: string) {
    show('fail', text)
    parting = last
  },
  /** Stays until the next text, `clear`, or the end that it answers. */
  loading(text: string) {
    show('loading', text)
    const mine = last
    return () => {
      if (last === mine) element?.remove()
    }
  },
  clear: () => element?.remove(),
}

// A text that a page load cuts short goes on over the next page: often it says why there is another page now.
const CUT_SHORT = 'toast_cut_short'
/** On a weak signal the next page takes its time. */
const NEXT_PAGE_MS = 30_000
/** What has stood for so long was seen: said again, an entry would seem booked once more. */
const SEEN_MS = 1000

interface CutShort {
  kind: Kind
  text: string
  at: number
  /** For how long it has stood, on all pages together. */
  stood: number
}
const cutShort = sessionStore.getJson<CutShort>(CUT_SHORT)
sessionStore.remove(CUT_SHORT)
if (cutShort && Date.now() - cutShort.at < NEXT_PAGE_MS) {
  show(cutShort.kind, cutShort.text)
  last!.since -= cutShort.stood
}

window.addEventListener('pagehide', () => {
  const said = parting ?? (element?.isConnected && last?.kind !== 'loading' && last)
  if (!said) return
  const { kind, text, since } = said
  const [at, stood] = [Date.now(), parting ? 0 : Date.now() - since]
  if (stood < SEEN_MS) sessionStore.setJson(CUT_SHORT, { kind, text, at, stood })
})
