import { removeControlCharacters } from '@/core/format/unseen'
import { saveBlobFile } from '@/platform/device/files'
import { pdfPages } from './pdfPages'

/** The size of an A4 page in CSS pixels. */
const PAGE = { width: 794, height: 1123, margin: 38 }
const ROOM = { width: PAGE.width - 2 * PAGE.margin, height: PAGE.height - 2 * PAGE.margin }
/** The same size in points, the unit of PDF files. */
const A4 = { width: 595.28, height: 841.89 }
/** Image pixels for each CSS pixel, so that print is sharp and codes can be scanned. */
const SCALE = 2

/** Elements that the end of a page must not cut. */
const WHOLE = 'tr, figure, h1, p, small, svg, img'

/**
 * Splits the printed content into pages, without cutting a line, a row or a label. Returns the top and bottom
 * of each page.
 */
export function pagesOf(
  uncutElements: { top: number; bottom: number }[],
  height: number,
  pageHeight = ROOM.height,
) {
  const pages: { top: number; bottom: number }[] = []
  for (let top = 0; top < height;) {
    let bottom = Math.min(top + pageHeight, height)
    for (
      let cut;
      (cut = uncutElements.find((each) => each.top < bottom && each.bottom > bottom && each.top > top));
    )
      bottom = cut.top
    pages.push({ top, bottom })
    top = bottom
  }
  return pages
}

/**
 * The style rules that apply to the printed content, because an SVG image has no access to those of the page.
 */
function stylesOf(paper: HTMLElement): string {
  const isUsed = (rule: CSSRule) => {
    if (!(rule instanceof CSSStyleRule)) return !(rule instanceof CSSFontFaceRule)
    const { selectorText: selector } = rule
    return selector.includes(':root') || paper.matches(selector) || paper.querySelector(selector) !== null
  }
  return [...document.styleSheets]
    .flatMap((sheet) => [...sheet.cssRules])
    .filter(isUsed)
    .map(({ cssText }) => cssText)
    .join('\n')
}

async function drawPage(
  paper: HTMLElement,
  styles: string,
  { top, bottom }: { top: number; bottom: number },
) {
  const copy = paper.cloneNode(true) as HTMLElement
  const style = document.createElement('style')
  style.textContent = styles
  copy.prepend(style)
  Object.assign(copy.style, { position: 'static', marginTop: `-${top}px` })
  const { width } = ROOM
  const content = removeControlCharacters(new XMLSerializer().serializeToString(copy))
  const address = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${bottom - top}">
      <foreignObject width="100%" height="100%">${content}</foreignObject></svg>`,
  )}`
  const picture = new Image()
  picture.src = address
  await picture.decode()

  const canvas = document.createElement('canvas')
  canvas.width = PAGE.width * SCALE
  canvas.height = PAGE.height * SCALE
  const context = canvas.getContext('2d')
  if (!context) throw new Error('生成PDF失败')
  context.scale(SCALE, SCALE)
  context.fillStyle = '#fff'
  context.fillRect(0, 0, PAGE.width, PAGE.height)
  context.drawImage(picture, PAGE.margin, PAGE.margin, width, bottom - top)
  return [canvas, context] as const
}

/** Saves printed content as a PDF, for devices that can't print. Returns false if the user cancelled. */
export async function savePaperPdf(paper: HTMLElement, fileName: string): Promise<boolean> {
  const { fontFamily, lineHeight } = getComputedStyle(document.body)
  const shown = { display: 'block', position: 'fixed', left: '200vw', top: '0', width: `${ROOM.width}px` }
  Object.assign(paper.style, shown, { fontFamily, lineHeight, fontSize: '14px' })
  try {
    const origin = paper.getBoundingClientRect().top
    const uncutElements = [...paper.querySelectorAll(WHOLE)].map((each) => {
      const { top, bottom } = each.getBoundingClientRect()
      return { top: top - origin, bottom: bottom - origin }
    })
    const styles = stylesOf(paper)
    const pdf = pdfPages()
    for (const page of pagesOf(uncutElements, paper.scrollHeight))
      await pdf.add(...(await drawPage(paper, styles, page)))
    return await saveBlobFile(pdf.file(A4), fileName)
  } finally {
    paper.removeAttribute('style')
  }
}
