/*
 * Shows short messages in one element that is made at the first call and reused, with one timer
 * that takes it off the page.
 */
import './toast.css'

type Kind = 'info' | 'success' | 'fail'

const SHOWN_MS = { info: 2200, success: 1800, fail: 3000 }
let element: HTMLElement | undefined
let timer: ReturnType<typeof setTimeout> | undefined

/** One short text above everything; a newer one takes its place. */
function show(kind: Kind, text: string) {
  if (!text) return
  element ??= document.createElement('div')
  element.className = `toast toast-${kind}`
  element.setAttribute('role', kind === 'fail' ? 'alert' : 'status')
  element.textContent = text
  document.body.append(element)
  // Otherwise the timer of an earlier message would remove this one: a failure shown 1000 ms after
  // a success would vanish after 800 ms instead of 3000.
  clearTimeout(timer)
  timer = setTimeout(() => element?.remove(), SHOWN_MS[kind])
}

export const toast = {
  info: (text: string) => show('info', text),
  success: (text: string) => show('success', text),
  fail: (text: string) => show('fail', text),
}
