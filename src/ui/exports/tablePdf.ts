import { saveBlobFile } from '@/platform/device/files'
import { pdfPages } from './pdfPages'

export interface TablePdfSpec {
  title?: string
  /** Grey lines under the title. */
  meta?: readonly string[]
  /** The first row is the header. */
  table: readonly (readonly unknown[])[]
  /** Columns whose numbers are written with grouped digits. */
  numericCols?: readonly number[]
  /** Number of decimals of such columns, by their index; by default up to two. */
  decimals?: Readonly<Record<number, number>>
  /** The row in bold; the header is row 0. */
  totalRowIndex?: number
  filename?: string
}

/** The size of an A4 page in points. */
const PAGE = { width: 595.28, height: 841.89, margin: 40 }
const RIGHT = PAGE.width - PAGE.margin
/** Pixels for each point, so that print is sharp. */
const SCALE = 2
const HEADER_HEIGHT = 28
const ROW_HEIGHT = 22
const FONT = "'PingFang SC', 'Microsoft YaHei', 'Helvetica Neue', Arial, sans-serif"

/** Paper is white in dark mode too. */
const COLORS = {
  paper: '#FFFFFF',
  text: '#1a1a1a',
  faint: '#5d6b80',
  header: '#EDF4FF',
  headerText: '#003CB3',
  zebra: '#F7F9FC',
  rule: '#E2E8F0',
}

/** Number of shades of each text colour, for the soft edges of letters. */
const SHADES = 4

interface TextStyle {
  size?: number
  color?: string
  bold?: boolean
  align?: CanvasTextAlign
  maxWidth?: number
}

function drawPdfText(
  context: CanvasRenderingContext2D,
  value: unknown,
  x: number,
  y: number,
  { size = 12, color = COLORS.text, bold = false, align = 'left', maxWidth }: TextStyle = {},
) {
  context.fillStyle = color
  context.font = `${bold ? '600 ' : ''}${size}px ${FONT}`
  context.textAlign = align
  context.textBaseline = 'middle'
  const text = String(value ?? '')
  context.fillText(maxWidth == null ? text : shorten(context, text, maxWidth), x, y)
}

function shorten(context: CanvasRenderingContext2D, text: string, width: number): string {
  const tooWide = (shown: string) => context.measureText(shown).width > width
  if (!tooWide(text)) return text
  // No letter is narrower than a point, so further ones can't fit.
  const letters = [...text].slice(0, Math.max(1, width))
  while (letters.length > 1 && tooWide(`${letters.join('')}…`)) letters.pop()
  return `${letters.join('')}…`
}

interface RowStyle {
  /** The text size, below 1 if the table is too wide for the page. */
  zoom?: number
  header?: boolean
  bold?: boolean
  zebra?: boolean
}

interface Column {
  left: number
  width: number
  /** The format of its figures; undefined for other numbers, such as those of orders. */
  figures?: Intl.NumberFormat
}

const cellText = (cell: unknown, figures?: Intl.NumberFormat) =>
  typeof cell === 'number' && figures ? figures.format(cell) : String(cell ?? '')

/** Space next to the text of a cell. */
const PADDING = 13
const NARROWEST = 36
const WIDEST = 160
/** Smaller text would be illegible on paper. */
const SMALLEST_ZOOM = 0.6
/** Number of rows that are measured to set the column widths. */
const MEASURED_ROWS = 300

/**
 * Divides the page's width among the columns by their content. If there is too much of it, the text becomes
 * smaller.
 */
function layOut(context: CanvasRenderingContext2D, { table, numericCols = [], decimals = {} }: TablePdfSpec) {
  const [header = [], ...rows] = table.slice(0, MEASURED_ROWS)
  const figures = header.map((_, place) => {
    if (!numericCols.includes(place)) return undefined
    const decimalCount = decimals[place]
    return new Intl.NumberFormat('zh-CN', {
      minimumFractionDigits: decimalCount ?? 0,
      maximumFractionDigits: decimalCount ?? 2,
    })
  })
  function widths(font: string, row: readonly unknown[]) {
    context.font = `${font} ${FONT}`
    return header.map((_, column) => {
      // Longer texts are cut off anyway.
      const text = cellText(row[column], figures[column]).slice(0, WIDEST)
      return context.measureText(text).width
    })
  }
  const measured = [widths('600 12px', header), ...rows.map((row) => widths('11px', row))]
  const wanted = header.map((_, column) => {
    const widest = Math.max(...measured.map((row) => row[column]!))
    return Math.min(WIDEST, Math.max(NARROWEST, widest + PADDING))
  })
  const share = (RIGHT - PAGE.margin) / wanted.reduce((sum, width) => sum + width, 0)
  let left = PAGE.margin
  const columns = wanted.map((width, place): Column => {
    const column = { left, width: width * share, figures: figures[place] }
    left += column.width
    return column
  })
  return { columns, zoom: Math.max(SMALLEST_ZOOM, Math.min(1, share)) }
}

function drawPdfRow(
  context: CanvasRenderingContext2D,
  cells: readonly unknown[],
  centre: number,
  columns: Column[],
  { header = false, bold = false, zebra = false, zoom = 1 }: RowStyle = {},
) {
  const band = (color: string, top: number, height: number) => {
    context.fillStyle = color
    context.fillRect(PAGE.margin, top, RIGHT - PAGE.margin, height)
  }
  const height = header ? HEADER_HEIGHT : ROW_HEIGHT
  if (header || zebra) band(header ? COLORS.header : COLORS.zebra, centre - height / 2, height)
  band(COLORS.rule, centre + height / 2 - 0.5, 0.5)

  const style: TextStyle = header
    ? { size: 12 * zoom, bold: true, color: COLORS.headerText }
    : { size: 11 * zoom, bold, color: COLORS.text }
  const inset = 8 * zoom
  cells.slice(0, columns.length).forEach((cell, place) => {
    const { left, width, figures } = columns[place]!
    // The header of a column of figures is aligned with them.
    const isRight = typeof cell === 'number' || (header && figures)
    drawPdfText(context, cellText(cell, figures), isRight ? left + width - inset : left + inset, centre, {
      ...style,
      align: isRight ? 'right' : 'left',
      maxWidth: width - 12 * zoom,
    })
  })
}

/**
 * Saves a table as a PDF file with A4 pages, even if it has only a header. Returns false if the user
 * cancelled. Each page is a picture, so Chinese text looks the same on every device without a font in the
 * file.
 */
export async function exportTablePdf(spec: TablePdfSpec): Promise<boolean> {
  const { title, meta = [], table, totalRowIndex = -1, filename = '报表.pdf' } = spec
  const [header, ...rows] = table
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(PAGE.width * SCALE)
  canvas.height = Math.round(PAGE.height * SCALE)
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!header || !context) return false
  context.scale(SCALE, SCALE)

  const { paper, header: band, zebra, rule, text, faint, headerText } = COLORS
  const pdf = pdfPages({ bands: [paper, band, zebra, rule], texts: [text, faint, headerText], steps: SHADES })
  const { columns, zoom } = layOut(context, spec)

  let page = 0
  /** Starts a page, and returns the vertical centre of its first row. */
  const beginPage = () => {
    page++
    context.fillStyle = COLORS.paper
    context.fillRect(0, 0, PAGE.width, PAGE.height)
    drawPdfText(context, title, PAGE.margin, 40, { size: 18, bold: true })
    meta.forEach((line, index) =>
      drawPdfText(context, line, PAGE.margin, 66 + 16 * index, { size: 11, color: COLORS.faint }),
    )
    const centre = 80 + 16 * meta.length
    drawPdfRow(context, header, centre, columns, { header: true, zoom })
    return centre + 36
  }
  const endPage = async () => {
    const style: TextStyle = { size: 10, color: COLORS.faint, align: 'right' }
    drawPdfText(context, `第 ${page} 页`, RIGHT, PAGE.height - 20, style)
    await pdf.add(canvas, context)
  }

  let centre = beginPage()
  for (const [index, row] of rows.entries()) {
    if (centre + 14 > PAGE.height - PAGE.margin) {
      await endPage()
      centre = beginPage()
    }
    const isTotal = index + 1 === totalRowIndex
    const style = { bold: isTotal, zebra: !isTotal && index % 2 === 1, zoom }
    drawPdfRow(context, row, centre, columns, style)
    centre += ROW_HEIGHT
  }
  await endPage()
  return saveBlobFile(pdf.file(PAGE), filename)
}
