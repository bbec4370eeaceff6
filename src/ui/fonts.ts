import '@fontsource/manrope/latin-500.css'
import '@fontsource/manrope/latin-700.css'
