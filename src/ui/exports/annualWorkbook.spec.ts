/*
 * Builds real workbooks, catches them at the mocked `saveBlobFile`, and reads them back to compare
 * their rows.
 */
import readExcelFile from 'read-excel-file/universal'
import { expect, it, vi } from 'vitest'
import { exportAnnualWorkbook } from './annualWorkbook'

/**
 * Vitest moves `vi.mock` above the imports, so the function used in its factory must be hoisted
 * too.
 */
const saveBlobFile = vi.hoisted(() => vi.fn<(content: Blob, name: string) => Promise<boolean>>())
vi.mock('@/platform/device/files', () => ({ saveBlobFile }))

it('lists the missing parts of a report on every sheet', async () => {
  saveBlobFile.mockResolvedValue(true)
  // Two of the four sheets are left out: the one without headers and the null. The last has no
  // name and no list of rows, so it becomes "Sheet" with its header alone.
  const file = await exportAnnualWorkbook({
    sheets: [
      { name: '收入', headers: ['月份', '金额'], rows: [['1月', 100]] },
      { name: '空', headers: [] },
      null,
      { headers: ['考勤'], rows: 'none' },
    ],
    meta_lines: ['2026年'],
    degraded: ['salary', '', 'by_group', 'weather'],
  })
  expect(file).toBe('annual-report.xlsx')
  // The empty key is dropped, and "weather", which has no label, appears as it is. An empty row
  // separates these lines from the table.
  const above = [['2026年'], ['数据加载失败：工资、按班组、weather'], [null]]
  expect(await readExcelFile(saveBlobFile.mock.lastCall![0])).toEqual([
    { sheet: '收入', data: [...above.map((row) => [...row, null]), ['月份', '金额'], ['1月', 100]] },
    { sheet: 'Sheet', data: [...above, ['考勤']] },
  ])
})

it('lists the missing parts of a response that the client marked as incomplete', async () => {
  saveBlobFile.mockResolvedValue(true)
  const sheets = [{ name: '收入', headers: ['月份'] }]
  await exportAnnualWorkbook({ sheets, degraded: true, meta: { degraded: ['work'] } })
  const [sheet] = await readExcelFile(saveBlobFile.mock.lastCall![0])
  expect(sheet!.data[0]).toEqual(['数据加载失败：出工'])
})

it('throws a message for the user if the report has no table', async () => {
  // A mark for missing parts doesn't count as data: without a sheet that has headers, nothing is
  // saved.
  for (const response of [{}, { sheets: [{ headers: [] }], degraded: true }])
    await expect(exportAnnualWorkbook(response)).rejects.toThrow('没有可导出的数据')
})
