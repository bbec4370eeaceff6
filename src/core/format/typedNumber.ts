/** A Chinese keyboard may write its digits, and the signs between them, as wide as its other signs. */
const narrow = (text: string) =>
  text.replace(/[０-９．，]/g, (wide) => String.fromCharCode(wide.charCodeAt(0) - 0xfee0))

/** "1,000" as it was copied from a table, or as any paper writes it. */
const ungrouped = (text: string) =>
  /^\d{1,3}(,\d{3})+(\.\d+)?$/.test(text) ? text.replaceAll(',', '') : text

/** As digits alone would say it. */
export const plainNumber = (text: string) => ungrouped(narrow(text.trim()))

/** A number typed by hand. Whatever isn't plainly one is undefined: "1." may be half a number, "1e3" a slip. */
export function readDecimal(text: string): number | undefined {
  const typed = plainNumber(text)
  return /^\d*\.?\d+$/.test(typed) ? Number(typed) : undefined
}

/** For a field that may stay empty: 0 for nothing typed, NaN for what is no number. */
export const readTyped = (text: string) => (text.trim() ? (readDecimal(text) ?? Number.NaN) : 0)

/** A share of a whole, typed in per cent. */
export const isPercent = (text: string) => readTyped(text) >= 0 && readTyped(text) <= 100

/** Whole days or pieces; a fraction is left off. */
export const readWhole = (text: string) => Math.trunc(readDecimal(text) ?? 0)

/**
 * Whole fen, free of the noise that binary fractions leave: 1.005 yuan are 101 fen, not 100. What a form estimates and
 * what the service books are rounded by this.
 */
export const wholeFen = (fen: number) => Math.round(Number(fen.toPrecision(13)))

/** Typed yuan in whole fen, above 0. */
export function readFen(text: string): number | undefined {
  const fen = wholeFen((readDecimal(text) ?? 0) * 100)
  return fen > 0 && Number.isSafeInteger(fen) ? fen : undefined
}

/** Yuan in whole fen, only from a text that says them exactly: "50", "50.5" and "0.05", but no " 50", "050" or ".5". */
export function exactFen(text: string): number | undefined {
  const [, yuan, part = ''] = /^(0|[1-9]\d{0,8})(?:\.(\d{1,2}))?$/.exec(ungrouped(text)) ?? []
  return yuan === undefined ? undefined : Number(yuan) * 100 + Number(part.padEnd(2, '0'))
}
