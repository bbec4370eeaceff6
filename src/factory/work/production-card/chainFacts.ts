const FACT_LABELS: Record<string, string> = {
  workers: '员工',
  bindings: '绑定',
  groups: '班组',
  warehouses: '仓库',
  stock: '库存',
  purchases: '采购',
  records: '报工',
  quantity: '数量',
  sales: '销售',
  semi_products: '半成品',
  receivables: '应收',
  receipts: '收款',
  payrolls: '工资单',
  bom_id: '配方',
  mode: '模式',
  items: '明细',
  product_type: '类型',
  unit: '单位',
  default_price: '默认单价',
  semi_stock: '半成品库存',
}

/** Labels of codes; other values are shown as they are. */
const CODE_LABELS: Record<string, Record<string, string>> = {
  product_type: {
    finished: '成品',
    product: '成品',
    semi_finished: '半成品',
    semi: '半成品',
    waste: '废料',
  },
  mode: { assembly: '组装型', split: '拆分型' },
}

const MAX_FACTS = 4

/**
 * The first four `facts` of a chain node as text, such as "员工 3 · 类型 半成品". Missing values and objects are
 * left out.
 */
export const factsLine = (facts: Record<string, unknown> = {}) =>
  Object.entries(facts)
    .filter(([, value]) => value != null && typeof value !== 'object')
    .slice(0, MAX_FACTS)
    .map(([key, value]) => `${FACT_LABELS[key] ?? key} ${CODE_LABELS[key]?.[String(value)] ?? String(value)}`)
    .join(' · ')
