/** Labels by a shift's code or name. */
export const SHIFT_LABELS: Readonly<Record<string, string>> = Object.freeze({
  day: '白班',
  night: '夜班',
  overtime_shift: '加班',
  overtime: '加班',
  白班: '白班',
  夜班: '夜班',
  加班: '加班',
  中班: '中班',
})

/** Emojis by a shift's label, not its code. */
export const SHIFT_EMOJIS: Readonly<Record<string, string>> = Object.freeze({
  白班: '☀️',
  夜班: '🌙',
  加班: '🔥',
  中班: '🌇',
})

const lookUp = (table: Readonly<Record<string, string>>, key: string) =>
  Object.hasOwn(table, key) ? table[key]! : ''

/**
 * The label for a shift's code or name; empty without a value. Other Chinese names are returned unchanged,
 * any other text becomes 班次.
 */
export function shiftLabel(value: unknown): string {
  if (value == null || value === '') return ''
  const text = String(value).trim()
  return lookUp(SHIFT_LABELS, text) || (/[\u4e00-\u9fff]/.test(text) ? text : '班次')
}

/** The emoji for a shift; empty if it has none. */
export const shiftEmoji = (value: unknown) => lookUp(SHIFT_EMOJIS, shiftLabel(value))
