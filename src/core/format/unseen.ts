/**
 * Invisible characters, except for tabs and line breaks. Text copied from other programs may contain them,
 * and they can't be drawn in pictures or PDFs.
 */
const INVISIBLE = /(?![\t\n])[\p{Cc}\p{Cs}\uFFFE\uFFFF]/gu

/** Removes invisible characters from a text. */
export const removeInvisible = (text: string) => text.replace(INVISIBLE, '')
