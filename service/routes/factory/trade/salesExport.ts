import { csvLine } from '../../../../src/core/format/cells'
import type { SalesOrder } from '../../../../src/core/model/trade/trade'
import type { ApiRequest } from '../../../api'
import { number } from '../../../fields'
import { ownPage } from '../base/shared'
import { showTrade } from '../base/trades'

const MAX_ROWS = 2000
const COLUMNS = {
  单号: 'id',
  日期: 'sale_date',
  客户: 'customer',
  品名: 'product_name',
  数量: 'quantity',
  单位: 'unit',
  '单价(元)': 'unit_price',
  '金额(元)': 'total',
  结算方式: 'settlement_label',
  到期日: 'due_date',
} as const satisfies Record<string, keyof SalesOrder>

/** The newest active sales as a CSV file. If it doesn't contain all of them, its first line says so. */
export function exportSales(request: ApiRequest) {
  const size = Math.min(MAX_ROWS, Math.trunc(number(request.query.limit)) || MAX_ROWS)
  const { list, total } = ownPage(request, 'sale', { status: 'active' }, { newest: 'sale_date', size })
  const rows = list.map((sale) => {
    const shown = showTrade(sale)
    return Object.values(COLUMNS).map((field) => shown[field])
  })
  const missing = total > rows.length ? [[`共 ${total} 笔销售，这里是最近的 ${rows.length} 笔`]] : []
  const lines = [...missing, Object.keys(COLUMNS), ...rows].map(csvLine)
  // The byte order mark makes spreadsheet programs read the file as UTF-8.
  return new Response(`\ufeff${lines.join('\r\n')}\r\n`, {
    headers: { 'content-type': 'text/csv; charset=utf-8' },
  })
}
