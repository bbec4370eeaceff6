/** Replaces full-width digits, points and commas, which Chinese keyboards may produce. */
const toHalfWidth = (text: string) =>
  text.replace(/[０-９．，]/g, (wide) => String.fromCharCode(wide.charCodeAt(0) - 0xfee0))

/** Removes the commas from a number with grouped thousands, such as "1,000". */
const ungrouped = (text: string) =>
  /^\d{1,3}(,\d{3})+(\.\d+)?$/.test(text) ? text.replaceAll(',', '') : text

/** The typed number in ordinary, half-width digits, without spaces around it and grouping commas. */
export const plainNumber = (text: string) => ungrouped(toHalfWidth(text.trim()))

/**
 * Parses a typed number. Returns undefined for a negative number and anything ambiguous, such as "1." or
 * "1e3".
 */
export function readDecimal(text: string): number | undefined {
  const typed = plainNumber(text)
  return /^\d*\.?\d+$/.test(typed) ? Number(typed) : undefined
}

/** The number in an optional field: 0 if it is empty, NaN if it holds no number. */
export const readTyped = (text: string) => (text.trim() ? (readDecimal(text) ?? Number.NaN) : 0)

/** Whether a typed text is empty or a percentage from 0 to 100. */
export const isPercent = (text: string) => readTyped(text) >= 0 && readTyped(text) <= 100

/** A typed number without its decimals; 0 if it isn't a number. */
export const readWhole = (text: string) => Math.trunc(readDecimal(text) ?? 0)

/**
 * Rounds to whole fen without binary rounding errors: `wholeFen(1.005 * 100)` is 101, not 100. Forms
 * and the service both round with this function.
 */
export const wholeFen = (fen: number) => Math.round(Number(fen.toPrecision(13)))

/** Typed yuan in whole fen; undefined unless above 0. */
export function readFen(text: string): number | undefined {
  const fen = wholeFen((readDecimal(text) ?? 0) * 100)
  return fen > 0 && Number.isSafeInteger(fen) ? fen : undefined
}

/**
 * Yuan in whole fen, but only from an exact text: "50", "50.5", "0.05" or "1,000". Undefined for others,
 * such as "050", ".5" or text with spaces.
 */
export function exactFen(text: string): number | undefined {
  const [, yuan, part = ''] = /^(0|[1-9]\d{0,8})(?:\.(\d{1,2}))?$/.exec(ungrouped(text)) ?? []
  return yuan === undefined ? undefined : Number(yuan) * 100 + Number(part.padEnd(2, '0'))
}
