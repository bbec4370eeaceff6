/*
 * Reduces a page's screenshot to a PNG of at most 64 colours. The page decodes the picture into
 * pixels; Node then picks the palette, replaces pixels by palette places and joins the chunks
 * built by `part`.
 */
import { crc32, deflateSync } from 'node:zlib'
import type { Page } from 'playwright-core'

/** A screenshot as a PNG with a palette: a third of the size, for slow connections. */
export async function smallPicture(page: Page): Promise<Buffer> {
  const picture = (await page.screenshot()).toString('base64')
  const { width, height, pixels } = await page.evaluate(async (picture) => {
    const image = new Image()
    image.src = `data:image/png;base64,${picture}`
    await image.decode()
    const { width, height } = image
    const canvas = Object.assign(document.createElement('canvas'), { width, height })
    const brush = canvas.getContext('2d')!
    brush.drawImage(image, 0, 0)
    return {
      width,
      height,
      pixels: [...new Uint32Array(brush.getImageData(0, 0, width, height).data.buffer)],
    }
  }, picture)

  const counts = new Map<number, number>()
  for (const pixel of pixels) counts.set(pixel, (counts.get(pixel) ?? 0) + 1)
  const palette = [...counts]
    .sort(([, one], [, other]) => other - one)
    .slice(0, 64)
    .map(([pixel]) => rgb(pixel))
  // The nearest colour is sought once per distinct colour, not per pixel.
  const places = new Map([...counts.keys()].map((pixel) => [pixel, nearest(rgb(pixel), palette)]))

  const lines = Buffer.alloc((width + 1) * height)
  // A row starts with a filter byte, left at 0 for unfiltered. With a width of 3, pixel 4 goes to
  // 4 + 1 + 1 = 6, the second pixel of the second row.
  pixels.forEach((pixel, at) => (lines[at + Math.floor(at / width) + 1] = places.get(pixel)!))
  const header = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, 8, 3, 0, 0, 0])
  header.writeUInt32BE(width, 0)
  header.writeUInt32BE(height, 4)
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    part('IHDR', header),
    part('PLTE', Buffer.from(palette.flat())),
    part('IDAT', deflateSync(lines, { level: 9 })),
    part('IEND', Buffer.alloc(0)),
  ])
}

/**
 * Red is in the lowest byte, and alpha is dropped: 0xff3366cc gives [204, 102, 51].
 */
const rgb = (pixel: number) => [pixel & 255, (pixel >> 8) & 255, (pixel >> 16) & 255]

/**
 * On a tie, the more frequent colour wins, as it comes first.
 */
function nearest(colour: number[], palette: number[][]) {
  const distances = palette.map((other) =>
    other.reduce((sum, part, at) => sum + (part - colour[at]!) ** 2, 0),
  )
  return distances.indexOf(Math.min(...distances))
}

/**
 * The length counts the data alone; the checksum covers the name too.
 */
function part(name: string, data: Buffer) {
  const content = Buffer.concat([Buffer.from(name), data])
  const [length, check] = [Buffer.alloc(4), Buffer.alloc(4)]
  length.writeUInt32BE(data.length)
  check.writeUInt32BE(crc32(content))
  return Buffer.concat([length, content, check])
}
