/** A Chinese keyboard may write its digits, and the point between them, as wide as its other signs. */
const narrow = (text: string) =>
  text.replace(/[０-９．]/g, (wide) => String.fromCharCode(wide.charCodeAt(0) - 0xfee0))

/** A number typed by hand. Whatever isn't plainly one is undefined: "1." may be half a number, "1e3" a slip. */
export function readDecimal(text: string): number | undefined {
  const typed = narrow(text.trim())
  return /^\d*\.?\d+$/.test(typed) ? Number(typed) : undefined
}

/** Whole days or pieces; a fraction is left off. */
export const readWhole = (text: string) => Math.trunc(readDecimal(text) ?? 0)

/** Typed yuan in whole fen, above 0. */
export function readFen(text: string): number | undefined {
  const fen = Math.round((readDecimal(text) ?? 0) * 100)
  return fen > 0 && Number.isSafeInteger(fen) ? fen : undefined
}
