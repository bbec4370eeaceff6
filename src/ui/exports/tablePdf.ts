import { saveBlobFile } from '@/platform/device/files'

export interface TablePdfSpec {
  title?: string
  /** Grey lines under the title. */
  meta?: readonly string[]
  /** The first row is the header. */
  table: readonly (readonly unknown[])[]
  /** Columns whose numbers are written with grouped digits. */
  numericCols?: readonly number[]
  /** The row in bold; the header is row 0. */
  totalRowIndex?: number
  filename?: string
}

/** A4 in points. */
const PAGE = { width: 595.28, height: 841.89, margin: 40 }
const RIGHT = PAGE.width - PAGE.margin
/** Pixels a point, so that print is sharp. */
const SCALE = 2
const HEADER_HEIGHT = 28
const ROW_HEIGHT = 22
const FONT = "'PingFang SC', 'Microsoft YaHei', 'Helvetica Neue', Arial, sans-serif"

/** Paper is white, also when the page on screen is dark. */
const COLORS = {
  paper: '#FFFFFF',
  text: '#1a1a1a',
  faint: '#5d6b80',
  header: '#EDF4FF',
  headerText: '#003CB3',
  zebra: '#F7F9FC',
  rule: '#E2E8F0',
}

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
  // No letter is narrower than a point: what lies behind needn't be measured.
  const letters = [...text].slice(0, Math.max(1, width))
  while (letters.length > 1 && tooWide(`${letters.join('')}…`)) letters.pop()
  return `${letters.join('')}…`
}

interface RowStyle {
  header?: boolean
  bold?: boolean
  zebra?: boolean
}

function drawPdfRow(
  context: CanvasRenderingContext2D,
  cells: readonly unknown[],
  centre: number,
  { columns, numericCols = [] }: { columns: number; numericCols?: readonly number[] },
  { header = false, bold = false, zebra = false }: RowStyle = {},
) {
  const band = (color: string, top: number, height: number) => {
    context.fillStyle = color
    context.fillRect(PAGE.margin, top, RIGHT - PAGE.margin, height)
  }
  const height = header ? HEADER_HEIGHT : ROW_HEIGHT
  if (header || zebra) band(header ? COLORS.header : COLORS.zebra, centre - height / 2, height)
  band(COLORS.rule, centre + height / 2 - 0.5, 0.5)

  const width = (RIGHT - PAGE.margin) / columns
  const style: TextStyle = header
    ? { size: 12, bold: true, color: COLORS.headerText }
    : { size: 11, bold, color: COLORS.text }
  cells.slice(0, columns).forEach((cell, column) => {
    const left = PAGE.margin + column * width
    const isNumber = typeof cell === 'number'
    const text =
      isNumber && numericCols.includes(column)
        ? cell.toLocaleString('zh-CN', { maximumFractionDigits: 2 })
        : cell
    drawPdfText(context, text, isNumber ? left + width - 8 : left + 8, centre, {
      ...style,
      align: isNumber ? 'right' : 'left',
      maxWidth: width - 12,
    })
  })
}

const jpegOf = (canvas: HTMLCanvasElement) =>
  new Promise<Uint8Array>((resolve, reject) =>
    canvas.toBlob(
      (image) =>
        image
          ? image.arrayBuffer().then((bytes) => resolve(new Uint8Array(bytes)), reject)
          : reject(new Error('生成PDF失败')),
      'image/jpeg',
      0.92,
    ),
  )

/**
 * Saves a table as A4 pages; false when there was nothing to save or the person cancelled. Each page is a picture, so
 * Chinese text reads the same on every device without a font in the file.
 */
export async function exportTablePdf({
  title,
  meta = [],
  table,
  numericCols,
  totalRowIndex = -1,
  filename = '报表.pdf',
}: TablePdfSpec): Promise<boolean> {
  const [header, ...rows] = table
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(PAGE.width * SCALE)
  canvas.height = Math.round(PAGE.height * SCALE)
  const context = canvas.getContext('2d')
  if (!header || !context) return false
  context.scale(SCALE, SCALE)

  const { jsPDF } = await import('jspdf')
  const pdf = new jsPDF({ unit: 'pt', format: 'a4' })
  const columns = { columns: header.length, numericCols }

  let page = 0
  /** Begins a page and tells where the centre of its first row is. */
  const beginPage = () => {
    page++
    context.fillStyle = COLORS.paper
    context.fillRect(0, 0, PAGE.width, PAGE.height)
    drawPdfText(context, title, PAGE.margin, 40, { size: 18, bold: true })
    meta.forEach((line, index) =>
      drawPdfText(context, line, PAGE.margin, 66 + 16 * index, { size: 11, color: COLORS.faint }),
    )
    const centre = 80 + 16 * meta.length
    drawPdfRow(context, header, centre, columns, { header: true })
    return centre + 36
  }
  const endPage = async () => {
    const style: TextStyle = { size: 10, color: COLORS.faint, align: 'right' }
    drawPdfText(context, `第 ${page} 页`, RIGHT, PAGE.height - 20, style)
    if (page > 1) pdf.addPage()
    pdf.addImage(await jpegOf(canvas), 'JPEG', 0, 0, PAGE.width, PAGE.height)
  }

  let centre = beginPage()
  for (const [index, row] of rows.entries()) {
    if (centre + 14 > PAGE.height - PAGE.margin) {
      await endPage()
      centre = beginPage()
    }
    const isTotal = index + 1 === totalRowIndex
    const style = { bold: isTotal, zebra: !isTotal && index % 2 === 1 }
    drawPdfRow(context, row, centre, columns, style)
    centre += ROW_HEIGHT
  }
  await endPage()
  return saveBlobFile(pdf.output('blob'), filename)
}
