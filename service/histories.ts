/**
 * Kinds that grow every working day, and the fields by which a factory's rows are indexed, the preferred ones
 * first. Every query for them needs one of these fields or `created_at`, which the types check, or loads one
 * page. So the time for a request depends on its result, not on the length of the factory's history.
 */
const HISTORIES = {
  output: [
    ['group_report_id'],
    ['byproduct_of'],
    ['split_from'],
    ['user_id', 'work_date'],
    ['user_id', 'salary_month'],
    ['product_id', 'work_date'],
    ['work_date'],
    ['salary_month'],
    ['user_id'],
    ['status'],
    ['product_id', 'unit_price'],
  ],
  dispatch_order: [['assignee_id'], ['status'], ['product_id']],
  production_batch: [['production_date']],
  quality_check: [],
  quality_defect: [['check_id']],
  tool_loan: [['status']],
  tool_issue: [['machine_id']],
  deleted_output: [['record_id'], ['user_id']],
  attendance: [['user_id', 'punch_date'], ['punch_date']],
  salary: [['user_id', 'salary_month'], ['salary_month'], ['status', 'paid_at'], ['status']],
  paid_lines: [['user_id', 'salary_month']],
  other_income: [['user_id', 'month'], ['month']],
  inventory_log: [
    ['ref_id'],
    ['material_id', 'batch_no'],
    ['batch_no'],
    ['material_id'],
    ['change_type'],
    ['warehouse_id'],
  ],
  sale: [
    ['material_id', 'sale_date'],
    ['payment_mode', 'settled_at'],
    ['customer_id'],
    ['status', 'sale_date'],
    ['sale_date'],
  ],
  purchase: [
    ['material_id', 'purchase_date'],
    ['payment_mode', 'settled_at'],
    ['supplier_id'],
    ['status', 'purchase_date'],
    ['purchase_date'],
  ],
  sale_return: [['trade_id'], ['return_date']],
  receipt: [['trade_id'], ['receipt_date']],
  payment: [['trade_id'], ['payment_date']],
  voucher: [['document_id'], ['period']],
  audit: [],
  boss_entry: [['category_id', 'transaction_date'], ['account_id', 'transaction_date'], ['transaction_date']],
  work_report: [['assignee_user_id'], ['user_id'], ['status']],
  work_report_event: [['report_id']],
} as const satisfies Record<string, readonly (readonly string[])[]>

/** The kinds that grow every working day, with their indexed fields. */
export type Histories = typeof HISTORIES

const indexedFieldsOf = (kind: string): readonly (readonly string[])[] =>
  Object.hasOwn(HISTORIES, kind) ? [...HISTORIES[kind as keyof Histories], ['created_at']] : []

const indexName = (kind: string, indexFields: readonly string[]) => `${kind}_by_${indexFields.join('_')}`

/**
 * SQL statements that create the indexes. They include `created_at`, because lists begin with the newest row.
 */
export const HISTORY_INDEXES = Object.keys(HISTORIES).flatMap((kind) =>
  indexedFieldsOf(kind).map((indexFields) => {
    const columns = [...new Set(['factory_id', ...indexFields, 'created_at'])].map(
      (field) => `data ->> '$.${field}'`,
    )
    return `CREATE INDEX IF NOT EXISTS ${indexName(kind, indexFields)} ON rows (${columns.join(', ')}) WHERE kind = '${kind}';`
  }),
)

/**
 * SQL that selects an index for a query, because SQLite would have to guess how many rows share a value.
 * Empty if none fits.
 */
export function indexFor(kind: string, fields: string[], newest?: string) {
  if (!fields.includes('factory_id') || fields.includes('id')) return ''
  const indexes = indexedFieldsOf(kind)
  const indexFields =
    indexes.find((each) =>
      each.every(
        (field, position) => fields.includes(field) || (field === newest && position === each.length - 1),
      ),
    ) ?? indexes.find(([first]) => fields.includes(first!))
  return indexFields ? ` INDEXED BY ${indexName(kind, indexFields)}` : ''
}
