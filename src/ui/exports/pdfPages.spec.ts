import { inflateSync } from 'node:zlib'
import { expect, it } from 'vitest'
import { pdfPages } from './pdfPages'

/** A canvas with two pixels in each line, each as [red, green, blue]. */
function painted(...lines: number[][][]) {
  const data = new Uint8ClampedArray(lines.flat().flatMap((pixel) => [...pixel, 255]))
  const size = { width: 2, height: lines.length }
  return [size, { getImageData: () => ({ ...size, data }) }] as never as Parameters<
    ReturnType<typeof pdfPages>['add']
  >
}

it('contains each page with its own picture, in the nearest colours of the palette', async () => {
  const [white, nearlyWhite, black] = [
    [255, 255, 255],
    [250, 252, 254],
    [20, 20, 20],
  ]
  const pdf = pdfPages({ bands: ['#FFFFFF', '#EDF4FF'], texts: ['#101010'], steps: 4 })
  await pdf.add(...painted([white!, black!], [nearlyWhite!, white!]))
  await pdf.add(...painted([black!, black!]))
  const file = Buffer.from(await pdf.file({ width: 595, height: 842 }).arrayBuffer())
  const text = file.toString('latin1')
  expect(text.match(/\/Type \/Page /g)).toHaveLength(2)

  // Every object is at the position that the table at the end gives.
  const [, table = ''] = /xref\n0 \d+\n([^]+)trailer/.exec(text)!
  const starts = table.match(/\d{10} 00000 n/g)!.map((line) => Number.parseInt(line, 10))
  starts.forEach((start, place) => expect(text.slice(start)).toMatch(new RegExp(`^${place + 1} 0 obj\n`)))
  expect(text.slice(Number(/startxref\n(\d+)/.exec(text)![1]))).toMatch(/^xref/)

  const pictures = [...text.matchAll(/FlateDecode \/Length (\d+)>>\nstream\n/g)].map((found) => {
    const from = found.index + found[0].length
    return [...inflateSync(file.subarray(from, from + Number(found[1])))]
  })
  // Two pixels in a byte: 0 is the paper, 2 the text.
  expect(pictures).toEqual([[0x02, 0x00], [0x22]])
})
