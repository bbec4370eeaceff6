/*
 * Sets custom properties on the root element and checks the colours derived from them, from single
 * references up to chart defaults and the contrast of the real style sheet. The last test covers
 * share links, which depend on the mutable `build.publicOrigin`.
 */
import { readFileSync } from 'node:fs'
import { afterEach, expect, it } from 'vitest'
import { build } from './build'
import { applyChartDefaults, getThemeColors, gridLineColor, resolveCssColor, withAlpha } from './colors'
import { buildShareLink, resolvePublicOrigin } from './publicOrigin'

const { style } = document.documentElement
// Both are shared by the tests: a property or origin left behind would change later results.
afterEach(() => {
  style.cssText = ''
  build.publicOrigin = ''
})

it.each([
  ['#abc', 'rgba(170, 187, 204, 0.5)'],
  ['#0052D9', 'rgba(0, 82, 217, 0.5)'],
  ['rgb(1 2 3 / 40%)', 'rgba(1, 2, 3, 0.5)'],
  [' hsl(0 0% 0%) ', 'hsl(0 0% 0%)'],
])('makes %s half transparent', (color, expected) => expect(withAlpha(color, 0.5)).toBe(expected))

it('resolves references to colours, then the fallback', () => {
  style.setProperty('--accent', 'var(--blue)')
  style.setProperty('--blue', '#00f')
  // Takes two lookups: "--accent" yields "var(--blue)", which in turn yields "#00f".
  expect(resolveCssColor('var(--accent)', 'red')).toBe('#00f')
  expect(resolveCssColor('var(--none, #0f0)', 'red')).toBe('#0f0')
  expect(resolveCssColor('var(--none)', 'red')).toBe('red')
  expect(resolveCssColor(undefined, 'red')).toBe('red')
})

it('draws charts in the page’s colours, or in the default ones', () => {
  style.setProperty('--text-secondary', '#b4c0d2')
  style.setProperty('--border', '#abc')
  const { textSecondary, gold } = getThemeColors()
  // No "--gold" is set, so its default is used. "#abc" doubles to aa, bb, cc, that is 170, 187,
  // 204.
  expect([textSecondary, gold, gridLineColor()]).toEqual(['#b4c0d2', '#d4a853', 'rgba(170, 187, 204, 0.6)'])
  const library = { defaults: { color: '', borderColor: '', font: {} } }
  applyChartDefaults(library)
  expect(library.defaults).toMatchObject({ color: '#b4c0d2', borderColor: '#abc' })
})

/** The contrast ratio of two colours. Text needs at least 4.5. */
function contrast(one: string, other: string) {
  // Relative luminance plus 0.05, so that the ratio is a plain quotient: white with 1.05 against
  // black with 0.05 gives 21.
  const light = (color: string) => {
    const [red = 0, green = 0, blue = 0] = color.match(/[\da-f]{2}/gi)!.map((pair) => {
      const part = parseInt(pair, 16) / 255
      return part <= 0.03928 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4
    })
    return 0.2126 * red + 0.7152 * green + 0.0722 * blue + 0.05
  }
  const [a, b] = [light(one), light(other)]
  return Math.max(a, b) / Math.min(a, b)
}

it.each(['', 'dark-mode'])('gives every chart colour enough contrast on a card: %s', (form) => {
  const sheet = document.createElement('style')
  sheet.textContent = readFileSync('src/ui/look/tokens.css', 'utf8')
  // Colours are read from computed styles, so the sheet must be attached to the document.
  document.head.append(sheet)
  document.documentElement.className = form
  const card = resolveCssColor('var(--card)', '')
  const { white, purple, orange, red, green, blue } = getThemeColors()
  // Removed before the expectations, so that a failing one leaves no styles for later tests.
  sheet.remove()
  document.documentElement.className = ''
  expect(white).toBe(card)
  for (const color of [purple, orange, red, green, blue]) expect(contrast(color, card)).toBeGreaterThan(4.5)
})

it('builds invitation links with the published address', () => {
  const origin = window.location.origin
  expect(resolvePublicOrigin('no address')).toBe(origin === 'null' ? '' : origin)
  expect(buildShareLink(' ab c ', 'https://kelvra.example/home')).toBe(
    'https://kelvra.example/share?ref=ab%20c',
  )
  // The build's origin takes precedence over the argument and loses its path; an empty code adds
  // no `ref`.
  build.publicOrigin = 'https://www.kelvra.example/app/'
  expect(buildShareLink('', 'https://kelvra.example')).toBe('https://www.kelvra.example/share')
})
