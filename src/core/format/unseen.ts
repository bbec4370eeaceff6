/**
 * Signs that nobody sees, but for tabs and line ends: a text program leaves them in what is copied from it, and neither a
 * picture nor a PDF can be made of them.
 */
const UNSEEN = /(?![\t\n])[\p{Cc}\p{Cs}\uFFFE\uFFFF]/gu

export const withoutUnseen = (text: string) => text.replace(UNSEEN, '')
