import { sanitizeCell } from '@/core/format/cells'
import type { ImportError, ImportTemplate } from '@/core/model/office/masterData'

/**
 * Parses one JSON value per line, and throws an error with the number of the first invalid line. Blank lines
 * are skipped and not counted.
 */
export function parseLines(text: string): unknown[] {
  const lines = text
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter(Boolean)
  return lines.map((line, place) => {
    try {
      return JSON.parse(line) as unknown
    } catch {
      throw new Error(`第 ${place + 1} 行不是有效 JSON，请检查后重试`)
    }
  })
}

/** A CSV cell. Text that a spreadsheet would run as a formula is escaped. */
function cell(value: unknown): string {
  const text = String(sanitizeCell(value))
  return /[,"\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}
const fileOf = (lines: string[]) => `\uFEFF${lines.join('\n')}\n`

/** A CSV file with the columns for a type of data, and an example line that names the required ones. */
export function templateFile({ label, fields }: ImportTemplate): string {
  const columns = fields.map(({ field }) => field)
  const examples: Record<string, string> = { name: `示例${label}`, unit: '件' }
  const required = fields.filter((field) => field.required).map(({ field }) => field)
  return fileOf([
    [...columns, '[必填]'].join(','),
    [...columns.map((column) => examples[column] ?? ''), required.join(',')].map(cell).join(','),
  ])
}

/** A CSV file of the rejected rows, with a column for each field that occurs in any of them. */
export function errorFile(errors: ImportError[]): string {
  const names = [...new Set(errors.flatMap(({ fields }) => Object.keys(fields ?? {})))]
  return fileOf([
    ['row', 'message', ...names].join(','),
    ...errors.map(({ row, message, fields }) =>
      [row, message, ...names.map((name) => fields?.[name])].map(cell).join(','),
    ),
  ])
}
