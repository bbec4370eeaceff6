import type { IndependentWorkRecord } from '@/core/model/independent'
import type { UserInfo } from '@/core/model/user'
import { addStyledSheet, createWorkbook, saveWorkbook } from '@/ui/exports/workbook'
import {
  cellNumber2,
  cellPrice,
  exportFileName,
  exportUserLines,
  MONEY_NUMBER_FORMAT,
  PRICE_NUMBER_FORMAT,
} from '../exportFields'
import {
  recordAmount,
  recordDateText,
  recordKind,
  recordNetWeight,
  recordSettlementLabel,
  recordTypeLabel,
  recordUnitPrice,
} from '../recordFields'
import { shiftLabel } from '../shiftLabels'

export interface RecordListExportInput {
  records: readonly IndependentWorkRecord[]
  /** Paid by day, hour or month rather than by the piece. */
  isFixed: boolean
  year: number
  month: number
  userInfo: UserInfo | null
}

const RECORD_LIST_HEADERS = [
  '日期',
  '产品/类型',
  '数量/工时',
  '单价',
  '金额',
  '项目',
  '班次',
  '净重(kg)',
  '备注',
  '结算状态',
]

export function buildRecordListRows(records: readonly IndependentWorkRecord[], isFixed: boolean) {
  const rows = records.map((record) => {
    const day = recordDateText(record.work_date)
    const where = [record.project_name || '-', shiftLabel(record.shift) || '-']
    const settled = recordSettlementLabel(record)
    if (isFixed) {
      const amount = cellNumber2(record.amount)
      const type = recordTypeLabel(record)
      return [day, type, amount, '-', amount, ...where, '-', record.note || '-', settled]
    }
    const figures = [
      cellNumber2(record.quantity),
      cellPrice(recordUnitPrice(record)),
      cellNumber2(recordAmount(record)),
    ]
    const net = recordNetWeight(record) ? cellNumber2(recordNetWeight(record)) : '-'
    const name = record.product_name || recordKind(record) || '--'
    return [day, name, ...figures, ...where, net, record.note || '-', settled]
  })
  return [RECORD_LIST_HEADERS, ...rows]
}

/** The month's records as the ledger shows them; false when the person cancelled. */
export function exportRecordsExcel({ records, isFixed, year, month, userInfo }: RecordListExportInput) {
  const period = `${year}年${month}月`
  const workbook = createWorkbook()
  addStyledSheet(workbook, '工资记录', buildRecordListRows(records, isFixed), {
    title: 'Kelvra · 工资记录',
    meta: [...exportUserLines(userInfo), `统计月份：${period}`],
    widths: [12, 18, 12, 12, 12, 16, 10, 12, 16, 12],
    freezeHeader: true,
    numFmt: isFixed
      ? { 2: MONEY_NUMBER_FORMAT, 4: MONEY_NUMBER_FORMAT }
      : { 2: '#,##0.##', 3: PRICE_NUMBER_FORMAT, 4: MONEY_NUMBER_FORMAT, 7: MONEY_NUMBER_FORMAT },
  })
  return saveWorkbook(workbook, exportFileName('工资记录', userInfo, period))
}
