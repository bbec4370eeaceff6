/*
 * Imports products, customers or suppliers from rows with Chinese column names, and can undo an
 * import. Preview and apply both send the batch through checkLines, which gives each line an
 * action and, if it can be stored, the finished row; only apply writes. Apply stores each changed
 * row before and after the import in an import_run. Rollback compares these entries with the
 * present rows, refuses if any of them was changed, used or paid on, and only then restores or
 * removes them. What differs between the three types is kept in TYPES.
 */
import type {
  AppliedImport,
  ImportBatch,
  ImportPreview,
  ImportRun as ImportRunResponse,
  ImportTemplate,
  ImportType as Type,
} from '../../../../src/core/model/office/masterData'
import { plainNumber } from '../../../../src/core/format/typedNumber'
import type { Api, ApiRequest } from '../../../api'
import {
  anyKind,
  type Fields,
  type Kind,
  type Kinds,
  type Row,
  type Where,
  type AllFields,
} from '../../../database'
import { plainText, text } from '../../../fields'
import { Refusal, refuse } from '../../../refusal'
import { payUnpriced } from '../pay/reprice'
import { checkProduct, keepCategory } from '../products/products'
import { requestedPartner } from '../trade/sides'
import { audit, needBoss, ownRow, ownRows } from '../base/shared'

declare module '../../../database' {
  interface Kinds {
    import_run: ImportRun
  }
}

/**
 * What the import has to know about one type. A new type needs an entry in TYPES, and its usedBy
 * must name each reference to its rows, because a rollback removes created rows that aren't found
 * there.
 */
interface ImportType<T extends Type> {
  label: string
  /** Each field with the column names that are accepted for it. */
  fields: Record<string, string[]>
  /** Converts the imported fields to a row, or refuses them. */
  check: (fields: Fields, request: ApiRequest, before?: Row<Kinds[T]>) => Kinds[T]
  /** Where other rows may refer to an imported one: their kind and the field. */
  usedBy: [kind: Kind, field: string][]
}
/**
 * The first name of each list is the label in the template; the others are only accepted as
 * alternatives.
 */
const NAMES = ['名称', '姓名', '单位名称']
const CONTACT = ['联系人']
const PARTNER = { phone: ['电话', '手机', '联系电话'], address: ['地址'], remark: ['备注'] }

const TYPES: { [T in Type]: ImportType<T> } = {
  product: {
    label: '产品',
    fields: {
      name: ['名称', '产品名称'],
      unit: ['单位', '计量单位'],
      price: ['单价', '价格', 'unit_price'],
      category: ['分类', '产品分类'],
      specification: ['规格'],
    },
    // The import calls the field "price" but the row calls it "unit_price", so it is renamed here.
    // It is left out if the column is missing; an update then keeps the former price that comes
    // with the other fields. The unit falls back to 个 in the same way.
    check: ({ price, ...fields }, request, before) =>
      checkProduct(
        { unit: '个', ...fields, ...(price !== undefined && { unit_price: price }) },
        request,
        before,
      ),
    usedBy: [
      ['output', 'product_id'],
      ['bom_item', 'product_id'],
      ['bom_item', 'material_id'],
      ['bom_output', 'product_id'],
      ['tier_price', 'product_id'],
      ['inventory', 'material_id'],
      ['dispatch_order', 'product_id'],
      ['sale', 'material_id'],
    ],
  },
  customer: {
    label: '客户',
    fields: { name: NAMES, contact: CONTACT, ...PARTNER },
    check: (fields, _, before) => requestedPartner('customer', fields, before),
    usedBy: [['sale', 'customer_id']],
  },
  supplier: {
    label: '供应商',
    fields: { name: NAMES, contact_person: [...CONTACT, 'contact'], ...PARTNER },
    // The contact has its own field name here, unlike for customers. The alternative "contact"
    // lets the same columns serve both types.
    check: (fields, _, before) => requestedPartner('supplier', fields, before),
    usedBy: [['purchase', 'supplier_id']],
  },
}
/** Converts numbers from other programs, which may have full-width digits or thousands separators. */
const asTyped = (value: unknown) =>
  typeof value === 'string' && /^[\d０-９．，.,\s-]+$/.test(value) ? plainNumber(value) : value

/**
 * Only own keys count, so that a name every object inherits, such as "constructor", is refused
 * like any other unknown type.
 */
const requestedType = (value: unknown) => {
  const type = text(value)
  return Object.hasOwn(TYPES, type) ? (type as Type) : refuse('没有这种导入类型')
}

const STRATEGIES = ['reject', 'skip', 'update'] as const
/**
 * Checks the batch as a whole; the single rows are still unknown values and are checked in
 * checkLines. A missing strategy means "reject", but an unknown one is refused.
 */
function requestedBatch({ body }: ApiRequest): AllFields<ImportBatch> {
  const { rows, duplicateStrategy = 'reject' } = body
  if (!Array.isArray(rows)) refuse('没有要导入的数据')
  return {
    type: requestedType(body.type),
    rows: rows as unknown[],
    duplicateStrategy:
      STRATEGIES.find((each) => each === duplicateStrategy) ?? refuse('没有这种重复处理方式'),
  }
}

type Action = 'create' | 'update' | 'skip' | 'error'
const ACTIONS: Record<Action, string> = { create: '新增', update: '更新', skip: '跳过', error: '错误' }

/**
 * The result for one line. A line has values only if its action is "create" or "update", and
 * before only if it updates a row.
 */
interface CheckedLine<T extends Type = Type> {
  row: number
  action: Action
  errors: string[]
  /** The imported values by field name. */
  fields: Fields
  /** The row to be stored. */
  values?: Kinds[T]
  before?: Row<Kinds[T]>
}

/** Checks all lines as if they were stored one after another. */
function checkLines<T extends Type>(
  request: ApiRequest,
  { type, rows, duplicateStrategy: strategy }: ImportBatch & { type: T },
): CheckedLine<T>[] {
  // Maps each accepted column name, and the field name itself, to the field. For products, 名称,
  // 产品名称 and name all lead to name.
  const { fields: known, check } = TYPES[type]
  const names = new Map(
    Object.entries(known).flatMap(([field, others]) => [field, ...others].map((name) => [name, field])),
  )
  // Inactive rows are left out, so a line with the name of an inactive row creates a new one
  // instead of changing the old one.
  const existing = new Map(
    [...request.db.each(type, { factory_id: request.factoryId } as Where<T>)]
      .filter(({ status }) => status !== 'inactive')
      .map((row) => [row.name, row]),
  )
  // The number of the first line with each name, to find repetitions within the batch.
  const lines = new Map<string, number>()

  return rows.map((line: unknown, index): CheckedLine<T> => {
    const row = index + 1
    if (!line || typeof line !== 'object' || Array.isArray(line))
      return { row, action: 'error', errors: ['每行须为一个 JSON 对象'], fields: {} }
    // Unknown columns keep their trimmed name, so that they can be reported below. If two columns
    // stand for the same field, the later one wins.
    const renamed = Object.entries(line).map(([key, value]) => [
      names.get(key.trim()) ?? key.trim(),
      asTyped(value),
    ])
    const fields = Object.fromEntries(renamed) as Fields
    const errors = Object.keys(fields)
      .filter((field) => !Object.hasOwn(known, field))
      .map((field) => `没有「${field}」这个字段`)
    const name = plainText(fields.name)
    const before = existing.get(name)
    // Line numbers start at 1, so a number that is found is never 0 and can be tested as a
    // condition.
    const duplicateOf = lines.get(name)
    if (!name) errors.push('缺少名称')
    else if (duplicateOf) errors.push(`与第 ${duplicateOf} 行重复`)
    else if (before && strategy === 'reject') errors.push(`「${name}」已存在`)
    lines.set(name, duplicateOf ?? row)
    // This has to come before the test for errors, because the repetition itself has just been
    // added as an error.
    if (duplicateOf && strategy === 'skip') return { row, action: 'skip', errors: [], fields }
    if (errors.length) return { row, action: 'error', errors, fields }
    if (before && strategy === 'skip') return { row, action: 'skip', errors, fields }
    try {
      // The former row comes first, so that an update keeps the values of columns that weren't
      // imported. The name comes last to replace the raw value with the plain text used for the
      // comparison.
      const values = check({ ...before, ...fields, name }, request, before)
      return { row, action: before ? 'update' : 'create', errors, fields, values, before }
    } catch (refusal) {
      // A refusal concerns this line only and becomes its error. Anything else is a failure of the
      // program and must not be shown as a wrong line.
      if (!(refusal instanceof Refusal)) throw refusal
      return { row, action: 'error', errors: [refusal.message], fields }
    }
  })
}
const countsOf = (lines: CheckedLine[]) => {
  const count = (action: Action) => lines.filter((line) => line.action === action).length
  return { create: count('create'), update: count('update'), skip: count('skip'), error: count('error') }
}

/**
 * A stored import. The entries hold whole rows, since the rollback needs the former content to
 * restore and the imported content to recognise later changes.
 */
type ImportRun = {
  type: Type
  status: string
  counts: ReturnType<typeof countsOf>
  /** Each row before the import, and after it. */
  entries: { before?: Row<Kinds[Type]>; after: Row<Kinds[Type]> }[]
}

/** Stores all lines or none, and remembers the changes for a rollback. */
function applyImport(request: ApiRequest): AppliedImport {
  needBoss(request)
  const batch = requestedBatch(request)
  const { type } = batch
  // The lines are checked again instead of relying on an earlier preview, because the data may
  // have changed in between.
  const lines = checkLines(request, batch)
  const counts = countsOf(lines)
  // Both refusals come before the first write, so a refused batch leaves no rows behind.
  if (counts.error) refuse(`存在 ${counts.error} 处错误，整批未导入`)
  if (!counts.create && !counts.update) refuse('没有需要导入的数据')
  const { db, factoryId } = request
  // Skipped lines have no values and leave no entry, so the rollback doesn't touch their rows.
  const entries = lines.flatMap(({ values, before }) => {
    if (!values) return []
    if (!before) return { after: db.insert(type, { factory_id: factoryId, ...values }) }
    return { before, after: db.change(type, before.id, values) }
  })
  // Follows once all products are stored. An imported price can be the first one for output that
  // was reported without a price, so that output is paid now.
  for (const { after } of type === 'product' ? entries : []) {
    keepCategory(request, after as Row<Kinds['product']>)
    payUnpriced(request, { product_id: after.id })
  }
  const run = db.insert('import_run', { factory_id: factoryId, type, status: 'completed', counts, entries })
  audit(request, '导入', `导入${TYPES[type].label} ${counts.create + counts.update} 条`)
  return { batchId: String(run.id), counts }
}

/** Whether output has been paid at the price that the import set. */
function hasPaid(request: ApiRequest, { before, after }: ImportRun['entries'][number]) {
  // A created product has no former price to return to, and customers and suppliers have no price
  // at all.
  if (!before || !('unit_price' in before && 'unit_price' in after)) return false
  const { id, unit_price, updated_at = '' } = after
  // Output can't have been paid at a price of 0, and an unchanged price stays the same after the
  // rollback.
  if (!unit_price || unit_price === before.unit_price) return false
  // Output counts if it has the imported price and was last changed at or after the import. If the
  // price went from 0.5 to 5, a later record at 5 blocks the rollback, but one at 0.5 doesn't.
  return ownRows(request, 'output', { product_id: id, unit_price }).some(
    (record) => (record.updated_at ?? record.created_at) >= updated_at,
  )
}

/** Undoes an import, unless its rows have been used or changed since. */
function rollBack(request: ApiRequest) {
  needBoss(request)
  const { db } = request
  const run = ownRow(request, 'import_run', request.body.batchId, '没有这个批次')
  // A second rollback would overwrite whatever has happened to the rows since the first one.
  if (run.status !== 'completed') refuse('该批次已回滚')
  const { label, usedBy } = TYPES[run.type]
  // Collected once for all entries, as reading the referring rows again for each of up to hundreds
  // of products would be slow.
  const used = new Set(
    usedBy.flatMap(([kind, field]) => ownRows(request, anyKind(kind)).map((row) => (row as Fields)[field])),
  )
  // JSON leaves out undefined fields, so the time of the last change is ignored. A row that has
  // been deleted gives no matching text and therefore counts as changed.
  const content = (row?: object) => JSON.stringify(row && { ...row, updated_at: undefined })
  // All entries are checked before the first one is undone, so that a refusal leaves the import as
  // it was.
  for (const entry of run.entries) {
    const { before, after } = entry
    const { name } = after
    if (content(db.get(run.type, after.id)) !== content(after))
      refuse(`${label}「${name}」导入后又被修改，不能回滚`)
    // Rows that existed before the import may well be in use. They are only restored, so their
    // references stay valid.
    if (!before && used.has(after.id)) refuse(`${label}「${name}」已被使用，不能回滚`)
    if (hasPaid(request, entry)) refuse(`${label}「${name}」已按导入的单价算过工资，不能回滚，请直接改单价`)
  }
  // Updated rows get their former content back, and created ones are removed.
  for (const { before, after } of run.entries)
    if (before) db.change(anyKind(run.type), after.id, before)
    else db.remove(run.type, after.id)
  // The import may have removed a price, so some output may still be unpaid.
  if (run.type === 'product')
    for (const { before } of run.entries) if (before) payUnpriced(request, { product_id: before.id })
  // The run is kept with its new status, which stays visible in the list of runs and prevents
  // another rollback.
  db.change('import_run', run.id, { status: 'rolled_back' })
  audit(request, '导入', `回滚${label}导入批次 ${run.id}`)
  return { message: `批次 ${run.id} 已回滚` }
}

/** Endpoints for importing products, customers and suppliers: all rows or none. An import can be undone. */
export function addMasterDataRoutes(api: Api) {
  const path = '/factory/master-data/import'
  api.get(`${path}/template/:type`, (request): ImportTemplate => {
    needBoss(request)
    const type = requestedType(request.params.type)
    const { label, fields } = TYPES[type]
    return {
      type,
      label,
      fields: Object.entries(fields).map(([field, names]) => ({
        field,
        label: names[0],
        required: field === 'name',
      })),
    }
  })
  // Reports what apply would do. canApply follows the same two conditions as applyImport: no
  // errors, and at least one row to create or update.
  api.post(`${path}/preview`, (request): AllFields<ImportPreview> => {
    needBoss(request)
    const lines = checkLines(request, requestedBatch(request))
    const counts = countsOf(lines)
    return {
      counts,
      errors: lines.flatMap(({ row, errors, fields }) =>
        errors.length ? { row, message: errors.join('；'), fields } : [],
      ),
      rows: lines.map(({ row, action, errors }) => ({ row, action: ACTIONS[action], errors })),
      canApply: !counts.error && counts.create + counts.update > 0,
    }
  })
  api.post(`${path}/apply`, applyImport)
  api.post(`${path}/rollback`, rollBack)
  // Reversed, so that the latest import comes first. The entries with the stored rows are not
  // sent.
  api.get(`${path}/runs`, (request): AllFields<ImportRunResponse>[] => {
    needBoss(request)
    return ownRows(request, 'import_run')
      .reverse()
      .map(({ id, type, status, counts, created_at }) => ({
        batchId: String(id),
        dataType: type,
        status,
        rowCounts: counts,
        createdAt: created_at,
      }))
  })
}
