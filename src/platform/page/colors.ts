/** Turns the style sheet's colour names into the plain colours that charts and drawings need. */

const rootStyle = (name: string) =>
  typeof document === 'undefined'
    ? ''
    : getComputedStyle(document.documentElement).getPropertyValue(name).trim()

const REFERENCE = /^var\(\s*(--[\w-]+)\s*(?:,(.*))?\)$/s

/**
 * Resolves a `var(--name)` reference to a plain colour, through at most five further references. Returns
 * other text unchanged, and `fallback` if there is no value.
 */
export function resolveCssColor(value: unknown, fallback: string, depth = 0): string {
  if (typeof value !== 'string') return fallback
  const text = value.trim()
  const [, name, inline = ''] = REFERENCE.exec(text) ?? []
  if (!name) return text || fallback
  if (depth >= 5) return text
  return resolveCssColor(rootStyle(name) || inline.trim() || fallback, fallback, depth + 1)
}

/** Returns a hex or rgb colour with this opacity. Other formats stay unchanged. */
export function withAlpha(color: string, alpha: number): string {
  const text = color.trim()
  const hex = /^#([\da-f]{3}|[\da-f]{6})$/i.exec(text)?.[1]
  const parts = hex
    ? (hex.length === 3 ? [...hex].map((digit) => digit + digit) : hex.match(/../g)!).map((pair) =>
        parseInt(pair, 16),
      )
    : text.startsWith('rgb') && text.match(/[\d.]+/g)?.slice(0, 3)
  return parts && parts.length === 3 ? `rgba(${parts.join(', ')}, ${alpha})` : text
}

const THEME_COLORS = {
  primary: '#0052D9',
  success: '#2BA471',
  danger: '#D54941',
  warning: '#E37318',
  purple: '#8b5cf6',
  white: '#ffffff',
  text: '#1a1a1a',
  textSecondary: '#475569',
  textTertiary: '#94a3b8',
  border: '#e2e8f0',
  orange: '#E37318',
  red: '#D54941',
  green: '#2BA471',
  blue: '#0052D9',
  gold: '#d4a853',
}

type ThemeColor = keyof typeof THEME_COLORS

/** The style sheet's value of a colour. "textSecondary" is called "--text-secondary" there. */
function themeColor(name: ThemeColor): string {
  const variable = name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)
  return resolveCssColor(`var(--${variable})`, THEME_COLORS[name])
}

/** The style sheet's current colours by name, as plain colours. */
export const getThemeColors = () =>
  Object.fromEntries(
    (Object.keys(THEME_COLORS) as ThemeColor[]).map((name) => [name, themeColor(name)]),
  ) as Record<ThemeColor, string>

export const gridLineColor = (alpha = 0.6) => withAlpha(themeColor('border'), alpha)

interface ChartLibrary {
  defaults: { color: unknown; borderColor: unknown; font: { family?: string } }
}

/** Sets the default colours and font of the chart library, if it is given, to those of the page. */
export function applyChartDefaults(library?: ChartLibrary) {
  if (!library) return
  library.defaults.color = themeColor('textSecondary')
  library.defaults.borderColor = themeColor('border')
  library.defaults.font.family = getComputedStyle(document.body).fontFamily || 'inherit'
}
