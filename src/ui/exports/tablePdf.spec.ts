/*
 * Replaces canvas context, PDF writer and file saving with fakes, so that the checks are about the
 * texts `exportTablePdf` draws. `fillText` collects the texts of the current page with their
 * style, and `add` moves them into `pages`. Column widths are predictable because six points are
 * measured for each letter, whatever the font.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { exportTablePdf } from './tablePdf'

/**
 * Vitest moves `vi.mock` above the imports, so the function that its factory uses must be created
 * there too.
 */
const saveBlobFile = vi.hoisted(() => vi.fn<(content: Blob, name: string) => Promise<boolean>>())
vi.mock('@/platform/device/files', () => ({ saveBlobFile }))

interface Drawn {
  text: string
  align: string
  font: string
}

/** The texts on each finished page. Every letter is six points wide. */
const pages: Drawn[][] = []
let page: Drawn[] = []
const context = {
  font: '',
  textAlign: '',
  scale: () => undefined,
  fillRect: () => undefined,
  measureText: (text: string) => ({ width: text.length * 6 }),
  fillText: (text: string) => page.push({ text, align: context.textAlign, font: context.font }),
}

vi.mock('./pdfPages', () => ({
  pdfPages: () => ({
    async add() {
      pages.push(page)
      page = []
    },
    file: () => new Blob(['pdf']),
  }),
}))

beforeEach(() => {
  pages.length = 0
  saveBlobFile.mockReset().mockResolvedValue(true)
  HTMLCanvasElement.prototype.getContext = (() => context) as never
})

const textsOf = (number: number) => pages[number]!.map(({ text }) => text)

it('splits a long table into pages that each have title, header and page number', async () => {
  const table = [['日期'], ...Array.from({ length: 40 }, (_, row) => [`第${row + 1}行`])]
  expect(await exportTablePdf({ title: '产量', table })).toBe(true)
  // Rows start at a centre of 80 + 36 = 116 and are 22 apart. The last centre that fits is 116 +
  // 30 × 22 = 776, so the first page holds 31 rows.
  expect(pages).toHaveLength(2)
  expect(textsOf(0)).toEqual(['产量', '日期', ...table.slice(1, 32).flat(), '第 1 页'])
  expect(textsOf(1)).toEqual(['产量', '日期', ...table.slice(32).flat(), '第 2 页'])
  expect(saveBlobFile.mock.lastCall![1]).toBe('报表.pdf')
})

it('aligns numbers to the right, groups the digits of figures, and cuts off long texts', async () => {
  const table = [
    ['编号', '金额', '说明', '', ''],
    [1234567.891, 1234567.891, '长'.repeat(9000)],
    ['合计', 12.5, ''],
  ]
  await exportTablePdf({ table, numericCols: [1], totalRowIndex: 2 })
  // The first six texts are the title, drawn as empty text, and the five header cells.
  const [number, amount, long, total] = pages[0]!.slice(6)
  expect([number, amount]).toMatchObject([
    { text: '1234567.891', align: 'right' },
    { text: '1,234,567.89', align: 'right' },
  ])
  expect(long!.align).toBe('left')
  expect(long!.text).toMatch(/^长{20,}…$/)
  expect(total!.font).toMatch(/^600 /)
})

it('uses smaller text for a table that is wider than the page, and the given number of decimals', async () => {
  const table = [Array(9).fill('十二个字的列名所以很宽'), ['很长很长很长的一段文字', 0.5]]
  await exportTablePdf({ table, numericCols: [1], decimals: { 1: 3 } })
  const price = pages[0]!.find(({ text }) => text === '0.500')
  // Nine columns want 66 + 13 = 79 points each, 711 in all, but 515.28 are free: the zoom is about
  // 0.72 and the text size about 8.
  expect(Number.parseFloat(price!.font)).toBeLessThan(11)
})

it('returns false if there is no table or the user cancels', async () => {
  expect(await exportTablePdf({ table: [] })).toBe(false)
  expect(saveBlobFile).not.toHaveBeenCalled()
  saveBlobFile.mockResolvedValue(false)
  expect(await exportTablePdf({ table: [['日期']] })).toBe(false)
})
