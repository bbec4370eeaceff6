/*
 * Reads back the file that reaches the mocked `saveBlobFile`, so most expectations hold for the
 * finished file and not for the cell objects before it. `saved` joins both halves: it lets the
 * save succeed, then parses the content of the last call. The final two tests look only at how
 * `saveWorkbook` ends.
 */
import readExcelFile from 'read-excel-file/universal'
import { expect, it, vi } from 'vitest'
import { sanitizeCell } from '@/core/format/cells'
import { addStyledSheet, createWorkbook, saveWorkbook, type Workbook } from './workbook'

const saveBlobFile = vi.hoisted(() => vi.fn<(content: Blob, name: string) => Promise<boolean>>())
vi.mock('@/platform/device/files', () => ({ saveBlobFile }))

/** What a spreadsheet program reads from the saved file. */
async function saved(workbook: Workbook) {
  saveBlobFile.mockResolvedValue(true)
  await saveWorkbook(workbook, 'month.xlsx')
  return readExcelFile(saveBlobFile.mock.lastCall![0])
}

// Only texts get the apostrophe: the number -5 stays a number, while the text "-5" is changed. A
// single dash stays as it is.
it.each([
  ['=SUM(A1)', "'=SUM(A1)"],
  ['+8613800000000', "'+8613800000000"],
  ['--', "'--"],
  ['@me', "'@me"],
  ['-5', "'-5"],
  ['-', '-'],
  [-5, -5],
  [true, true],
  [null, ''],
])('writes %j as a cell that no spreadsheet program runs', (value, cell) =>
  expect(sanitizeCell(value)).toBe(cell),
)

it('saves a table that reads back unchanged, below its title', async () => {
  const workbook = createWorkbook()
  const rows = [
    ['日期', '产品', '金额'],
    ['2026-03-01', '=1+1', 1234.5],
    ['2026-03-02', 'constructor', Number.NaN],
    ['合计', '', 1234.5],
  ]
  const options = {
    title: '三月',
    meta: ['记账人：李', '导出'],
    freezeHeader: true,
    numFmt: { 2: '#,##0.00' },
  }
  const sheet = addStyledSheet(workbook, '流水', rows, options)
  // Title, two grey lines and the empty row are four rows above the table; the header is the
  // fifth.
  expect(sheet.stickyRowsCount).toBe(5)
  const [read] = await saved(workbook)
  expect(read).toEqual({
    sheet: '流水',
    data: [
      ['三月', null, null],
      ['记账人：李', null, null],
      ['导出', null, null],
      [null, null, null],
      rows[0],
      ['2026-03-01', "'=1+1", 1234.5],
      ['2026-03-02', 'constructor', null],
      ['合计', null, 1234.5],
    ],
  })
})

it('saves every row of a long table, and makes sheet names valid', async () => {
  const workbook = createWorkbook()
  const rows = Array.from({ length: 10_005 }, (_, row) => [row === 1 ? 'a'.repeat(10_001) : row])
  // Only the empty name gets all the rows, so the third sheet is the long one. "sheet" counts as a
  // repeat of "Sheet" because case is ignored, and the last name loses three letters to make room
  // for "(2)" within 31.
  for (const name of ['产量/工资[三月]', '产量工资三月', '', 'sheet', '长'.repeat(40), '长'.repeat(31)])
    addStyledSheet(workbook, name, rows.slice(0, name ? 1 : undefined))
  const read = await saved(workbook)
  expect(read.map(({ sheet }) => sheet)).toEqual([
    '产量工资三月',
    '产量工资三月(2)',
    'Sheet',
    'sheet(2)',
    '长'.repeat(31),
    `${'长'.repeat(28)}(2)`,
  ])
  expect(read[2]!.data).toHaveLength(10_005)
  expect(read[2]!.data[1]).toEqual(['a'.repeat(10_000)])
})

it('returns false if the user cancels', async () => {
  saveBlobFile.mockResolvedValue(false)
  const workbook = createWorkbook()
  addStyledSheet(workbook, '流水', [['日期']])
  expect(await saveWorkbook(workbook, 'month.xlsx')).toBe(false)
})

it('gives up if the file is not built within 30 seconds', async () => {
  vi.useFakeTimers()
  // `saveWorkbook` imports the library when it is called, so this mock still takes effect. It also
  // stays for later tests, so those that read a real file must come before this one.
  vi.doMock('write-excel-file/universal', () => ({
    default: () => ({ toBlob: () => new Promise(() => undefined) }),
  }))
  const failed = vi.fn()
  saveWorkbook(createWorkbook(), 'month.xlsx').catch(failed)
  await vi.advanceTimersByTimeAsync(29_000)
  expect(failed).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  expect(failed).toHaveBeenCalledOnce()
  vi.useRealTimers()
})
