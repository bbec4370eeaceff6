/** A number typed by hand. Whatever isn't plainly one is undefined: "1." may be half a number, "1e3" a slip. */
export function readDecimal(text: string): number | undefined {
  const typed = text.trim()
  return /^\d*\.?\d+$/.test(typed) ? Number(typed) : undefined
}

/** Typed yuan in whole fen, above 0. */
export function readFen(text: string): number | undefined {
  const fen = Math.round((readDecimal(text) ?? 0) * 100)
  return fen > 0 && Number.isSafeInteger(fen) ? fen : undefined
}
