import { ref } from 'vue'
import type { ApiEnvelope } from '@/core/http/errors'
import { download } from '@/core/http/download'
import type { ReportExportData } from '@/core/model/reports/reports'
import { endsInTime, exportFile, NoFile } from '@/ui/exports/exportFile'

const arrayOrEmpty = <T>(value: unknown) => (Array.isArray(value) ? (value as T[]) : [])

/** Loads the headers and rows of a report, from which the file is created on the device. */
async function loadExportData(type: string, month: string): Promise<ReportExportData> {
  const query = new URLSearchParams({ type, format: 'json', ...(month && { month }) })
  const response = await download(`/reports-v2/export?${query.toString()}`)
  const body = response && (JSON.parse(await response.text()) as ApiEnvelope & Partial<ReportExportData>)
  const isRefused = body?.code !== undefined && ![0, 200].includes(Number(body.code))
  if (!body || isRefused) throw new NoFile('导出失败，请稍后重试')
  const { headers, rows } = (body.data as Partial<ReportExportData>) || body
  if (!arrayOrEmpty(headers).length) throw new NoFile('当前周期没有可导出的数据', 'info')
  return { headers: arrayOrEmpty(headers), rows: arrayOrEmpty(rows) }
}

/** Exports a report for a month as an Excel workbook or a PDF, one at a time. Errors are shown as a toast. */
export function useReportExport() {
  /** Tab of the report that is being exported. */
  const exportingTab = ref<string>()

  async function handleExport(
    type: string,
    month: string,
    { factoryName = '', format = 'excel' }: { factoryName?: string; format?: string } = {},
  ) {
    if (exportingTab.value) return
    exportingTab.value = type
    const save = async () => {
      const report = { ...(await loadExportData(type, month)), type, month, factoryName }
      const { buildReportTable, exportReportExcel } = await endsInTime(import('./reportTable'))
      if (format !== 'pdf') return exportReportExcel(report)
      const { exportTablePdf } = await endsInTime(import('@/ui/exports/tablePdf'))
      const table = buildReportTable(report)
      return exportTablePdf({ ...table, filename: `${table.filename}.pdf` })
    }
    await exportFile(save, '正在导出', '导出成功')
    exportingTab.value = undefined
  }
  return { exportingTab, handleExport }
}
