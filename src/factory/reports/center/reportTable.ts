import { formatDateTime } from '@/core/format/dates'
import { wholeFen } from '@/core/format/typedNumber'
import type { ReportExportData } from '@/core/model/reports/reports'
import { addStyledSheet, createWorkbook, saveWorkbook } from '@/ui/exports/workbook'
import {
  exportCellValue,
  exportHeaderLabel,
  MONEY_COLUMNS,
  NUMERIC_COLUMNS,
  PERCENT_COLUMNS,
  REPORT_TYPE_LABELS,
} from './exportWords'

interface ReportExport extends ReportExportData {
  type: string
  /** "YYYY-MM", or empty for all. */
  month: string
  factoryName: string
}

/** Columns whose total has no meaning. */
const WITHOUT_SUM = ['unit_price', 'pass_rate']

/** Total of a column; empty for prices, rates and quantities in different units. */
function sumOf(column: string, rows: ReportExportData['rows']) {
  if (WITHOUT_SUM.includes(column)) return ''
  if (column === 'quantity' && new Set(rows.map(({ unit }) => unit)).size > 1) return ''
  const total = rows.reduce((sum, row) => sum + (Number(row[column]) || 0), 0)
  return wholeFen(total * 100) / 100
}

const MAX_DECIMALS = 4
const decimalsOf = (value: unknown) =>
  String(Number((Number(value) || 0).toFixed(MAX_DECIMALS))).split('.')[1]?.length ?? 0
/** Number of decimals that shows every value of the column in full: prices can be finer than a fen. */
const decimalsIn = (column: string, rows: ReportExportData['rows']) =>
  rows.reduce(
    (most, row) => Math.max(most, decimalsOf(row[column])),
    [...MONEY_COLUMNS, ...PERCENT_COLUMNS].includes(column) ? 2 : 0,
  )

/** Builds the title, table and totals of a report, for Excel and PDF. */
export function buildReportTable({ type, headers, rows = [], month, factoryName }: ReportExport) {
  const label = (Object.hasOwn(REPORT_TYPE_LABELS, type) && REPORT_TYPE_LABELS[type]) || '报表'
  const numericCols = headers.flatMap((key, place) => (NUMERIC_COLUMNS.includes(key) ? [place] : []))
  const hasTotal = rows.length > 0 && numericCols.length > 0
  const total = headers.map((key, place) =>
    place === 0 ? '合计' : numericCols.includes(place) ? sumOf(key, rows) : '',
  )
  return {
    label,
    title: `${factoryName || 'Kelvra'} · ${label}`,
    meta: [`统计周期：${month || '全部'}`, `生成时间：${formatDateTime(new Date())}`],
    table: [
      headers.map(exportHeaderLabel),
      ...rows.map((row) => headers.map((key) => exportCellValue(key, row[key]))),
      ...(hasTotal ? [total] : []),
    ],
    numericCols,
    decimals: Object.fromEntries(numericCols.map((place) => [place, decimalsIn(headers[place]!, rows)])),
    totalRowIndex: hasTotal ? rows.length + 1 : -1,
    filename: `Kelvra_${label}_${month || '全部'}`,
  }
}

/** Excel's number format. Optional decimals ("0.##") would leave a dot after whole numbers. */
const formatOf = (key: string, decimals = 0) =>
  PERCENT_COLUMNS.includes(key) ? '0.00"%"' : `#,##0${decimals ? '.' : ''}${'0'.repeat(decimals)}`
const LONG_TEXTS = ['description', 'next_action', 'title']

/** Saves the report as an Excel workbook; returns false if the user cancelled. */
export function exportReportExcel(report: ReportExport) {
  const { label, title, meta, table, numericCols, decimals, totalRowIndex, filename } =
    buildReportTable(report)
  const { headers } = report
  const workbook = createWorkbook()
  addStyledSheet(workbook, label, table, {
    title,
    meta,
    widths: headers.map((key) => (LONG_TEXTS.includes(key) ? 30 : 16)),
    numFmt: Object.fromEntries(
      numericCols.map((place) => [place, formatOf(headers[place]!, decimals[place])]),
    ),
    boldRows: totalRowIndex > 0 ? [totalRowIndex] : [],
    freezeHeader: true,
  })
  return saveWorkbook(workbook, `${filename}.xlsx`)
}
