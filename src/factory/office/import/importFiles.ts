import { sanitizeCell } from '@/core/format/cells'
import type { ImportError, ImportTemplate } from '@/core/model/office/masterData'

/** One JSON object a line; what isn't one stops everything before it is sent. */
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

/** A spreadsheet must not take a pasted text for a formula. */
function cell(value: unknown): string {
  const text = String(sanitizeCell(value))
  return /[,"\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}
const fileOf = (lines: string[]) => `\uFEFF${lines.join('\n')}\n`

/** The columns of a type, with an example line that names the required ones. */
export function templateFile({ label, fields }: ImportTemplate): string {
  const columns = fields.map(({ field }) => field)
  const examples: Record<string, string> = { name: `示例${label}`, unit: '件' }
  const required = fields.filter((field) => field.required).map(({ field }) => field)
  return fileOf([
    [...columns, '[必填]'].join(','),
    [...columns.map((column) => examples[column] ?? ''), required.join(',')].map(cell).join(','),
  ])
}

/** Each value under its own name, also where the lines were wrong in different fields. */
export function errorFile(errors: ImportError[]): string {
  const names = [...new Set(errors.flatMap(({ fields }) => Object.keys(fields ?? {})))]
  return fileOf([
    ['row', 'message', ...names].join(','),
    ...errors.map(({ row, message, fields }) =>
      [row, message, ...names.map((name) => fields?.[name])].map(cell).join(','),
    ),
  ])
}
