import type { AnnualExport } from '@/core/model/independentReports'
import { addStyledSheet, createWorkbook, saveWorkbook } from './workbook'

const DEGRADED_SECTION_LABELS: Readonly<Record<string, string>> = {
  business: '经营',
  salary: '工资',
  attendance: '考勤',
  inventory: '库存',
  trade: '采销',
  staff: '员工个人收入',
  income: '收入',
  work: '出工',
  settlement: '结算',
  by_product: '按产品',
  by_group: '按班组',
  by_employer: '按雇主',
  by_project: '按项目',
}

const listOf = <T>(value: unknown): T[] => (Array.isArray(value) ? value : [])

/** One text that names the parts of a yearly report that could not be computed; empty if there are none. */
export const degradedSectionNames = (sections: unknown) =>
  listOf<string>(sections)
    .filter(Boolean)
    .map((key) => DEGRADED_SECTION_LABELS[key] ?? key)
    .join('、')

/**
 * Saves a yearly report as a spreadsheet. Returns the file name, or an empty string if the user cancelled.
 * Throws an error with a message for the user if there is no data.
 */
export async function exportAnnualWorkbook({
  sheets,
  meta_lines,
  degraded,
  meta: responseMeta,
  filename,
}: AnnualExport): Promise<string> {
  const workbook = createWorkbook()
  // For an incomplete response, the HTTP client sets `degraded` to true; `meta` lists the missing parts.
  const missing = degradedSectionNames(degraded === true ? responseMeta?.degraded : degraded)
  const meta = [...new Set([...listOf<string>(meta_lines), ...(missing ? [`数据加载失败：${missing}`] : [])])]
  for (const sheet of listOf<NonNullable<AnnualExport['sheets']>[number]>(sheets)) {
    const headers = listOf(sheet?.headers)
    if (!sheet || !headers.length) continue
    const title = typeof sheet.title === 'string' ? sheet.title : undefined
    const rows = listOf<unknown[]>(sheet.rows)
    addStyledSheet(workbook, sheet.name || 'Sheet', [headers, ...rows], { title, meta, freezeHeader: true })
  }
  if (!workbook.length) throw new Error('没有可导出的数据')
  const name = filename || 'annual-report.xlsx'
  return (await saveWorkbook(workbook, name)) ? name : ''
}
