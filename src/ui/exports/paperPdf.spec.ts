import { expect, it } from 'vitest'
import { pagesOf } from './paperPdf'

const rows = (count: number, height: number) =>
  Array.from({ length: count }, (_, row) => ({ top: row * height, bottom: (row + 1) * height }))

it.each([
  ['everything on one page', rows(3, 30), 90, [[0, 90]]],
  ['no row cut by the end of a page', rows(5, 30), 150, [[0, 90], [90, 150]]], // prettier-ignore
  ['a label with its lines whole', [{ top: 80, bottom: 120 }, ...rows(13, 10)], 130, [[0, 80], [80, 130]]], // prettier-ignore
  ['what is taller than a page cut where it has to be', [{ top: 0, bottom: 250 }], 250, [[0, 100], [100, 200], [200, 250]]], // prettier-ignore
])('paper has %s', (_, whole, height, pages) => {
  expect(pagesOf(whole, height, 100).map(({ top, bottom }) => [top, bottom])).toEqual(pages)
})
