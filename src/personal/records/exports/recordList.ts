/*
 * Exports a month's records as a workbook with a single sheet, one row per record in the order
 * given. `exportRecordsExcel` passes them to `buildRecordListRows`, which chooses the cells by
 * whether a record is piecework, then adds title, widths and formats and saves the result.
 */
import { inKilograms } from '@/core/format/measures'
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
  isPieceWork,
  recordAmount,
  recordDateText,
  recordNetWeight,
  recordSettlementLabel,
  recordTypeLabel,
  recordUnitPrice,
} from '../recordFields'
import { shiftLabel } from '../shiftLabels'

export interface RecordListExportInput {
  records: readonly IndependentWorkRecord[]
  year: number
  month: number
  userInfo: UserInfo | null
}

/**
 * The cells in `buildRecordListRows` and the widths and number formats in `exportRecordsExcel`
 * follow this order by position, so they have to change together. Format key 7, for example, is
 * 净重, counted from 0.
 */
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

/** A header and a row for each record: piecework with quantity and price, other work with its hours. */
export function buildRecordListRows(records: readonly IndependentWorkRecord[]) {
  const rows = records.map((record) => {
    const isPiece = isPieceWork(record)
    // False for work that isn't piecework, so its weight cell shows '-', as it does for piecework
    // with no net weight or one of 0.
    const net = isPiece && recordNetWeight(record)
    return [
      recordDateText(record.work_date),
      isPiece ? record.product_name || '--' : recordTypeLabel(record),
      isPiece ? cellNumber2(record.quantity) : cellNumber2(record.work_hours) || '-',
      isPiece ? cellPrice(recordUnitPrice(record)) : '-',
      cellNumber2(recordAmount(record)),
      record.project_name || record.place_name || record.temporary_location || '-',
      shiftLabel(record.shift) || '-',
      net ? cellNumber2(inKilograms(net, record.unit)) : '-',
      record.note || '-',
      recordSettlementLabel(record),
    ]
  })
  return [RECORD_LIST_HEADERS, ...rows]
}

/** Saves the month's records as a workbook. Returns false if the user cancels. */
export function exportRecordsExcel({ records, year, month, userInfo }: RecordListExportInput) {
  // Used for both the line under the title and the file name, so the two agree.
  const period = `${year}年${month}月`
  const workbook = createWorkbook()
  addStyledSheet(workbook, '工资记录', buildRecordListRows(records), {
    title: 'Kelvra · 工资记录',
    meta: [...exportUserLines(userInfo), `统计月份：${period}`],
    widths: [12, 18, 12, 12, 12, 16, 10, 12, 16, 12],
    freezeHeader: true,
    numFmt: { 2: '#,##0.##', 3: PRICE_NUMBER_FORMAT, 4: MONEY_NUMBER_FORMAT, 7: MONEY_NUMBER_FORMAT },
  })
  return saveWorkbook(workbook, exportFileName('工资记录', userInfo, period))
}
