/**
 * Control characters, except for tabs and line breaks, and invalid ones. Text copied from other programs may
 * contain them.
 */
const INVISIBLE = /(?![\t\n])[\p{Cc}\p{Cs}\uFFFE\uFFFF]/gu

/** Removes control characters, which can make XML invalid. Tabs and line breaks stay. */
export const removeControlCharacters = (text: string) => text.replace(INVISIBLE, '')
