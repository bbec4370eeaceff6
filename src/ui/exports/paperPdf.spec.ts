/*
 * Runs the splitter with pages 100 high and compares the ends of its pages.
 */
import { expect, it } from 'vitest'
import { pagesOf } from './paperPdf'

const rows = (count: number, height: number) =>
  Array.from({ length: count }, (_, row) => ({ top: row * height, bottom: (row + 1) * height }))

// In the third case a page would end at 100, inside the label from 80 to 120, so it ends at 80.
it.each([
  ['everything on one page', rows(3, 30), 90, [[0, 90]]],
  ['page ends between rows', rows(5, 30), 150, [[0, 90], [90, 150]]], // prettier-ignore
  ['page ends between labels of several lines', [{ top: 80, bottom: 120 }, ...rows(13, 10)], 130, [[0, 80], [80, 130]]], // prettier-ignore
  ['a cut only through what is taller than a page', [{ top: 0, bottom: 250 }], 250, [[0, 100], [100, 200], [200, 250]]], // prettier-ignore
])('splits printed content with %s', (_, whole, height, pages) => {
  expect(pagesOf(whole, height, 100).map(({ top, bottom }) => [top, bottom])).toEqual(pages)
})
