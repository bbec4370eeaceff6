import medium from '@fontsource/manrope/files/manrope-latin-500-normal.woff2'
import bold from '@fontsource/manrope/files/manrope-latin-700-normal.woff2'

/** Loads the font for figures. Until then, or if that fails, another font is used. */
export function addFigureFonts() {
  for (const [weight, file] of Object.entries({ 500: medium, 700: bold }))
    document.fonts.add(new FontFace('Manrope', `url(${file})`, { weight, display: 'swap' }))
}
