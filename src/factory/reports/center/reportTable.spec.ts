/*
 * Checks how raw report rows become an export table: cells, headings, totals, decimals and file
 * name. Small literal reports go through buildReportTable, and single values through the two word
 * helpers that it calls for headings and cells. Results are compared as plain data, and no
 * workbook is created.
 */
import { describe, expect, it } from 'vitest'
import { exportCellValue, exportHeaderLabel } from './exportWords'
import { buildReportTable } from './reportTable'

const table = (headers: string[], rows: Record<string, unknown>[], type = 'production') =>
  buildReportTable({ type, headers, rows, month: '2024-05', factoryName: '' })

describe('a report as a table', () => {
  it('has numeric cells and a row of totals', () => {
    const rows = [
      { work_date: '2024-05-01', quantity: 3, amount: 10.005 },
      { work_date: '2024-05-02', quantity: 'x', amount: 5 },
    ]
    const report = table(['work_date', 'quantity', 'amount'], rows)
    // The total's index counts the heading row: heading 0, data 1 and 2, total 3.
    expect(report).toMatchObject({ numericCols: [1, 2], totalRowIndex: 3, title: 'Kelvra · 产量报表' })
    // The text "x" gives an empty cell and adds 0, so the quantity total is 3. The amounts add up
    // to 15.005, which the total rounds to 15.01, while the cell keeps 10.005.
    expect(report.table).toEqual([
      ['日期', '数量', '金额(元)'],
      ['2024-05-01', 3, 10.005],
      ['2024-05-02', '', 5],
      ['合计', 3, 15.01],
    ])
  })

  it('shows all decimals of a price, and two of an amount', () => {
    const rows = [
      { quantity: 260, unit_price: 0.358, amount: 93.08 },
      { quantity: 125.5, unit_price: 2, amount: 251 },
    ]
    // Keys are column positions. The finest value decides for the whole column: 125.5 needs one
    // decimal, 0.358 three and 93.08 two.
    expect(table(['quantity', 'unit_price', 'amount'], rows).decimals).toEqual({ 0: 1, 1: 3, 2: 2 })
  })

  it('has no total for prices, rates and quantities in different units', () => {
    const rows = [
      { item: '钢板', quantity: 10, unit: '千克', unit_price: 5, pass_rate: 98.5 },
      { item: '铆钉', quantity: 20, unit: '个', unit_price: 1, pass_rate: 97.25 },
    ]
    const headers = ['item', 'quantity', 'unit', 'unit_price', 'pass_rate']
    // Two different units leave the quantity total blank.
    expect(table(headers, rows).table.at(-1)).toEqual(['合计', '', '', '', ''])
    // With one unit left, the quantity is totalled again, but price and rate stay blank.
    expect(table(headers, rows.slice(0, 1)).table.at(-1)).toEqual(['合计', 10, '', '', ''])
  })

  it('has no totals without rows or numeric columns, and a file name for unknown reports', () => {
    expect(table(['quantity'], []).totalRowIndex).toBe(-1)
    expect(table(['name'], [{ name: '甲' }]).totalRowIndex).toBe(-1)
    // Every plain object inherits "constructor", so a lookup without the own-property check would
    // find a function instead of falling back to 报表.
    expect(table(['name'], [], 'constructor').filename).toBe('Kelvra_报表_2024-05')
  })

  // The same code can have different words in two columns, and a quantity of 0 must stay 0 instead
  // of turning blank like null.
  it.each([
    ['status', 'paid', '已发放'],
    ['payment_status', 'paid', '已结清'],
    ['status', 'constructor', 'constructor'],
    ['quantity', '12.5', 12.5],
    ['quantity', 'viel', ''],
    ['quantity', null, ''],
    ['quantity', 0, 0],
    ['description', null, ''],
  ])('shows %s %s as %s', (column, value, shown) => {
    expect(exportCellValue(column, value)).toBe(shown)
  })
  it('uses the field name as the heading of an unknown column', () => {
    expect([exportHeaderLabel('batch_no'), exportHeaderLabel('toString')]).toEqual(['批次号', 'toString'])
  })
})
