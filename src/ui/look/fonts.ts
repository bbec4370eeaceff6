import medium from '@fontsource/manrope/files/manrope-latin-500-normal.woff2'
import bold from '@fontsource/manrope/files/manrope-latin-700-normal.woff2'

/** The figures' own face may come after the figures; a signal too weak for it changes nothing else. */
export function addFigureFonts() {
  for (const [weight, file] of Object.entries({ 500: medium, 700: bold }))
    document.fonts.add(new FontFace('Manrope', `url(${file})`, { weight, display: 'swap' }))
}
