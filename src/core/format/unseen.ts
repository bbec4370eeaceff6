/**
 * Control characters, except for tabs and line breaks, and invalid ones. Text copied from other programs may
 * contain them.
 */
const INVISIBLE = /(?![\t\n])[\p{Cc}\p{Cs}\uFFFE\uFFFF]/gu

/** Removes control characters, which can't be drawn in pictures and PDFs. Keeps tabs and line breaks. */
export const removeControlCharacters = (text: string) => text.replace(INVISIBLE, '')
