/**
 * One page of a PDF file, as a picture. Text and lines need few colours: with sixteen of them, a page takes a
 * quarter of a photo's size, and its letters stay sharp. Old browsers can't compress such a page, so they use
 * a photo.
 */
export interface PaintedPage {
  width: number
  height: number
  bytes: Uint8Array<ArrayBuffer>
  isPhoto: boolean
}

type Colour = readonly [red: number, green: number, blue: number]
const colour = (hex: string): Colour =>
  [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16)) as unknown as Colour

/** The shades between a text's colour and the white paper. */
const shades = (text: Colour, steps: number): Colour[] =>
  Array.from({ length: steps }, (_, step) => {
    const share = step / steps
    return text.map((value) => Math.round(value + (255 - value) * share)) as unknown as Colour
  })

const MOST_COLOURS = 16

/** A table of the nearest colour of a palette, by the upper five bits of red, green and blue. */
function nearestIn(palette: Colour[]): Uint8Array {
  const table = new Uint8Array(1 << 15)
  for (let key = 0; key < table.length; key++) {
    const wanted = [key >> 10, (key >> 5) & 31, key & 31].map((part) => (part << 3) | (part >> 2))
    let least = Number.POSITIVE_INFINITY
    palette.forEach((each, place) => {
      const distance = each.reduce((sum, part, at) => sum + (part - wanted[at]!) ** 2, 0)
      if (distance < least) [least, table[key]] = [distance, place]
    })
  }
  return table
}

/** The palette colour of each pixel, with two pixels in a byte. */
function packed({ data, width, height }: ImageData, nearest: Uint8Array) {
  const pixels = new Uint32Array(data.buffer)
  const line = Math.ceil(width / 2)
  const bytes = new Uint8Array(line * height)
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      const pixel = pixels[y * width + x]!
      const key = ((pixel & 0xf8) << 7) | ((pixel >> 6) & 0x3e0) | ((pixel >> 19) & 31)
      bytes[y * line + (x >> 1)]! |= nearest[key]! << (x & 1 ? 0 : 4)
    }
  return bytes
}

const bytesOf = async (content: Blob | Response) => new Uint8Array(await content.arrayBuffer())

const photoOf = (canvas: HTMLCanvasElement) =>
  new Promise<Blob>((resolve, reject) =>
    canvas.toBlob((image) => (image ? resolve(image) : reject(new Error('生成PDF失败'))), 'image/jpeg', 0.7),
  )

/**
 * The colours of areas and of texts. Each text colour has several shades (`steps`), for the soft edges of
 * letters.
 */
interface Colours {
  bands: readonly string[]
  texts: readonly string[]
  steps: number
}

/**
 * Makes a PDF file of pages that are painted on a canvas: `add` copies the painted page, and `file` returns
 * the PDF for a paper size in points. Without a list of colours, each page is a photo.
 */
export function pdfPages({ bands, texts, steps }: Colours = { bands: [], texts: [], steps: 0 }) {
  const palette = [...bands.map(colour), ...texts.flatMap((text) => shades(colour(text), steps))]
  if (palette.length > MOST_COLOURS) throw new Error('too many colours for a page')
  let nearest: Uint8Array | undefined
  const pages: PaintedPage[] = []

  async function add(canvas: HTMLCanvasElement, context: CanvasRenderingContext2D) {
    const { width, height } = canvas
    if (!palette.length || !('CompressionStream' in window)) {
      pages.push({ width, height, bytes: await bytesOf(await photoOf(canvas)), isPhoto: true })
      return
    }
    nearest ??= nearestIn(palette)
    const packer = new CompressionStream('deflate')
    const writer = packer.writable.getWriter()
    void writer.write(packed(context.getImageData(0, 0, width, height), nearest)).then(() => writer.close())
    pages.push({ width, height, bytes: await bytesOf(new Response(packer.readable)), isPhoto: false })
  }

  const hex = palette.flat().map((part) => part.toString(16).padStart(2, '0'))
  const coloursOf = ({ isPhoto }: PaintedPage) =>
    isPhoto
      ? '/ColorSpace /DeviceRGB /BitsPerComponent 8 /Filter /DCTDecode'
      : `/ColorSpace [/Indexed /DeviceRGB ${palette.length - 1} <${hex.join('')}>] /BitsPerComponent 4 /Filter /FlateDecode`

  /** Each page consists of three objects: the page itself, its drawing commands, and its picture. */
  function file(paper: { width: number; height: number }): Blob {
    const parts: (string | Uint8Array<ArrayBuffer>)[] = []
    const starts: number[] = []
    let length = 0
    const write = (part: string | Uint8Array<ArrayBuffer>) => {
      parts.push(part)
      length += part.length
    }
    const object = (content: string, stream?: string | Uint8Array<ArrayBuffer>) => {
      starts.push(length)
      write(`${starts.length} 0 obj\n`)
      if (stream === undefined) write(`<<${content}>>`)
      else {
        write(`<<${content} /Length ${stream.length}>>\nstream\n`)
        write(stream)
        write('\nendstream')
      }
      write('\nendobj\n')
    }
    const { width, height } = paper
    write('%PDF-1.4\n')
    object('/Type /Catalog /Pages 2 0 R')
    const kids = pages.map((_, place) => `${3 + place * 3} 0 R`).join(' ')
    object(`/Type /Pages /Kids [${kids}] /Count ${pages.length}`)
    for (const page of pages) {
      const own = starts.length + 1
      const box = `/MediaBox [0 0 ${width} ${height}]`
      object(
        `/Type /Page /Parent 2 0 R ${box} /Contents ${own + 1} 0 R /Resources <</XObject <</P ${own + 2} 0 R>>>>`,
      )
      object('', `q ${width} 0 0 ${height} 0 0 cm /P Do Q`)
      object(
        `/Type /XObject /Subtype /Image /Width ${page.width} /Height ${page.height} ${coloursOf(page)}`,
        page.bytes,
      )
    }
    const table = length
    write(`xref\n0 ${starts.length + 1}\n0000000000 65535 f \n`)
    for (const start of starts) write(`${String(start).padStart(10, '0')} 00000 n \n`)
    write(`trailer\n<</Size ${starts.length + 1} /Root 1 0 R>>\nstartxref\n${table}\n%%EOF\n`)
    return new Blob(parts, { type: 'application/pdf' })
  }
  return { add, file }
}
