/** Chinese labels for exported reports; the service sends field names and codes. */

/** Titles of exported reports by type. */
export const REPORT_TYPE_LABELS: Record<string, string> = {
  production: '产量报表',
  salary: '工资报表',
  sales: '销售报表',
  purchases: '采购报表',
  profit: '利润报表',
  finance: '财务报表',
  inventory: '库存报表',
  quality: '品质报表',
  anomaly: '异常清单',
  supply_chain: '供应链报表',
}

/** Column headings by field name. */
export const EXPORT_HEADER_LABELS: Record<string, string> = {
  work_date: '日期',
  product_name: '产品',
  quantity: '数量',
  amount: '金额(元)',
  worker_name: '工人',
  name: '姓名',
  group_name: '班组',
  total_salary: '工资总额(元)',
  borrow_deduct: '其中借支已付(元)',
  actual_salary: '实发工资(元)',
  work_days: '出勤天数',
  status: '状态',
  salary_month: '工资月份',
  sale_date: '销售日期',
  customer_name: '客户',
  unit_price: '单价(元)',
  total_amount: '金额(元)',
  payment_status: '收付状态',
  purchase_date: '采购日期',
  supplier_name: '供应商',
  item: '项目',
  transaction_date: '交易日期',
  type: '类型',
  category: '分类',
  description: '备注',
  item_type: '类型',
  item_id: '物料ID',
  action: '出入库',
  unit: '单位',
  source_table: '来源表',
  created_at: '时间',
  batch_no: '批次号',
  check_type: '检验类型',
  total_qty: '检验数',
  pass_qty: '合格数',
  defect_qty: '不良数',
  pass_rate: '良品率(%)',
  result: '结论',
  trade_no: '单号',
  direction: '方向',
  party_name: '往来单位',
  remaining_amount: '未结金额(元)',
  trade_date: '业务日期',
  party_id: '往来单位ID',
  relation_id: '关联ID',
  purchase_payable_id: '应付单ID',
  sales_receivable_id: '应收单ID',
  payment_or_receipt_id: '收付款记录ID',
  batch_id: '批次ID',
  delivery_id: '发货单ID',
  source_id: '来源ID',
  source_type: '来源类型',
  title: '标题',
  priority: '优先级',
  owner_id: '负责人ID',
  due_at: '截止时间',
  next_action: '下一步',
  occurred_at: '发生时间',
  resolved_at: '解决时间',
  source_state: '来源状态',
  id: 'ID',
}

/** Labels of codes by column, since a code such as "paid" can have different labels. */
export const EXPORT_VALUE_LABELS: Record<string, Record<string, string>> = {
  status: {
    paid: '已发放',
    unpaid: '待发放',
    pending: '待处理',
    partial: '部分结算',
    settled: '已结清',
    open: '待处理',
    in_progress: '处理中',
    resolved: '已解决',
    ignored: '已忽略',
    draft: '草稿',
  },
  payment_status: { paid: '已结清', unpaid: '未结清', partial: '部分结清' },
  direction: { sale: '销售', purchase: '采购' },
  result: { pass: '合格', fail: '不合格' },
  priority: { critical: '紧急', high: '高', normal: '普通', low: '低' },
  type: { income: '收入', expense: '支出' },
  action: { in: '入库', out: '出库' },
  item_type: { material: '物料', product: '产品' },
  check_type: { incoming: '来料检验', in_process: '过程检验', final: '成品检验' },
}

/** Exported columns with amounts or prices in yuan. */
export const MONEY_COLUMNS = [
  'amount',
  'total_salary',
  'borrow_deduct',
  'actual_salary',
  'unit_price',
  'total_amount',
  'remaining_amount',
]
/** Exported columns with percentages. */
export const PERCENT_COLUMNS = ['pass_rate']
/** All exported columns with numbers, including amounts and percentages. */
export const NUMERIC_COLUMNS = [
  ...MONEY_COLUMNS,
  ...PERCENT_COLUMNS,
  'quantity',
  'work_days',
  'total_qty',
  'pass_qty',
  'defect_qty',
]

const labelIn = (labels: Record<string, string> | undefined, key: string) =>
  labels && Object.hasOwn(labels, key) ? labels[key] : undefined

/** Heading of an exported column; an unknown field name stays as it is. */
export const exportHeaderLabel = (key: string) => labelIn(EXPORT_HEADER_LABELS, key) ?? key

/**
 * Value of an exported cell: a code as its label, a figure as a number. Missing values and invalid figures
 * are empty strings.
 */
export function exportCellValue(column: string, value: unknown): unknown {
  const coded = Object.hasOwn(EXPORT_VALUE_LABELS, column) ? EXPORT_VALUE_LABELS[column] : undefined
  const shown = labelIn(coded, String(value)) ?? value
  if (!NUMERIC_COLUMNS.includes(column)) return shown ?? ''
  const number = shown == null || shown === '' ? Number.NaN : Number(shown)
  return Number.isFinite(number) ? number : ''
}
