import type { Cell, CellObject, Sheet } from 'write-excel-file/universal'
import { sanitizeCell } from '@/core/format/cells'
import { saveBlobFile } from '@/platform/device/files'
import { endsInTime } from './exportFile'

const FONT = { fontFamily: 'Microsoft YaHei', fontSize: 11 }
const HEADER: Partial<CellObject> = {
  fontWeight: 'bold',
  textColor: '#FFFFFF',
  backgroundColor: '#0052D9',
  align: 'center',
  alignVertical: 'center',
  height: 22,
}

export interface StyledSheetOptions {
  title?: string
  /** Grey lines between title and table. */
  meta?: readonly string[]
  /** Column widths in characters. */
  widths?: readonly number[]
  /** Number formats such as "#,##0.00", by column index. */
  numFmt?: Readonly<Record<number, string>>
  /** Rows in bold; the header is row 0. */
  boldRows?: readonly number[]
  freezeHeader?: boolean
}

export type Workbook = Sheet<Blob>[]

export const createWorkbook = (): Workbook => []

function cellOf(value: unknown, style: Partial<CellObject> = {}, format?: string): Cell {
  const safe = sanitizeCell(value)
  if (typeof safe === 'number' && Number.isFinite(safe)) return { ...style, format, value: safe }
  if (typeof safe === 'number' || safe === '') return style
  // The library looks texts up in a plain object, where "constructor" would find a function. An added space
  // avoids that.
  return { ...style, value: String(safe) in {} ? `${safe} ` : safe }
}

/**
 * A sheet name that spreadsheet programs accept: short, without special characters, and unique in the
 * workbook.
 */
function freeName(workbook: Workbook, name: unknown): string {
  const plain = String(name ?? '').replace(/[*?:\\/[\]]|^'+|'+$/g, '') || 'Sheet'
  const usedNames = new Set(workbook.map(({ sheet }) => sheet!.toLowerCase()))
  for (let copy = 1; ; copy++) {
    const ending = copy > 1 ? `(${copy})` : ''
    const free = plain.slice(0, 31 - ending.length) + ending
    if (!usedNames.has(free.toLowerCase())) return free
  }
}

/**
 * Adds a sheet with a table, in the common style of all exported sheets. The first row is the header. An
 * invalid or repeated name is changed.
 */
export function addStyledSheet(
  workbook: Workbook,
  name: string,
  rows: readonly (readonly unknown[])[],
  { title, meta = [], widths, numFmt = {}, boldRows = [], freezeHeader }: StyledSheetOptions = {},
): Sheet<Blob> {
  const table = (Array.isArray(rows) ? rows : []).map((row): readonly unknown[] =>
    Array.isArray(row) ? row : [],
  )
  const columns = Math.max(1, widths?.length ?? 0, ...table.map((row) => row.length))

  const above: Cell[][] = meta.map((line) => [cellOf(line, { fontSize: 11, textColor: '#64748B' })])
  if (title) {
    const style: Partial<CellObject> = { fontSize: 16, fontWeight: 'bold', height: 26 }
    if (columns > 1) style.columnSpan = columns
    above.unshift([cellOf(title, style), ...Array<null>(columns - 1).fill(null)])
  }
  if (above.length) above.push([])

  const styleOf = (row: number) =>
    row === 0 ? HEADER : boldRows.includes(row) ? { fontWeight: 'bold' as const } : {}
  const body = table.map((row, index) =>
    row.map((value, column) => cellOf(value, styleOf(index), numFmt[column])),
  )

  const sheet: Sheet<Blob> = {
    sheet: freeName(workbook, name),
    data: [...above, ...body],
    columns: Array.from({ length: columns }, (_, column) => ({ width: widths ? widths[column] : 18 })),
    ...(freezeHeader && { stickyRowsCount: above.length + 1 }),
  }
  workbook.push(sheet)
  return sheet
}

async function buildFile(workbook: Workbook) {
  const { default: writeExcelFile } = await import('write-excel-file/universal')
  return writeExcelFile(workbook, FONT).toBlob()
}

/**
 * Saves the workbook as a file. Returns false if the user cancelled. Throws if building it takes too long.
 */
export const saveWorkbook = async (workbook: Workbook, fileName: string): Promise<boolean> =>
  saveBlobFile(await endsInTime(buildFile(workbook)), fileName)
