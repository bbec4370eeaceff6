import { errorText } from '@/core/http/errors'
import { positionName } from '@/core/model/people/positions'
import { type CATALOGUE, type CatalogueEntry, type Right, RIGHTS } from '@/core/model/people/rights'

const MODULES: Record<keyof typeof CATALOGUE | 'factory' | 'platform', string> = {
  production: '报工与产量',
  work_report: '工作汇报',
  members: '人员',
  attendance: '考勤与请假',
  warehouse: '仓库与库存',
  sales: '销售',
  purchase: '采购',
  quality: '质量检验',
  finance: '财务',
  salary: '工资',
  reports: '报表',
  bookkeeping: '记账',
  workshop: '车间',
  payroll: '发薪',
  roles: '角色',
  factory: '工厂设置',
  permissions: '权限',
  staff: '员工',
  product: '产品',
  settings: '系统设置',
  pricing: '工价',
  bom: '配方',
  platform: '平台',
}

const ACTIONS: Record<string, string> = { read: '查看', write: '写入', manage: '管理', export: '导出' }

const SCOPES: Record<string, string> = {
  factory: '全厂范围',
  group: '班组范围',
  workshop: '车间范围',
  warehouse: '仓库范围',
  self: '仅本人',
}

const labelFrom = (table: Record<string, string>, other: string) => (code?: string | null) =>
  code && Object.hasOwn(table, code) ? table[code]! : other

/** Name of a module; "其他功能" if it is unknown. */
export const moduleLabel = labelFrom(MODULES, '其他功能')
/** Name of a position; "员工" if it is unknown. */
export const roleLabel = (code?: string | null) => positionName(code) ?? '员工'
/** Name of an action such as "read"; "操作" if it is unknown. */
export const actionLabel = labelFrom(ACTIONS, '操作')
/** Name of the kind of scope to which a right is limited; "指定范围" if it is unknown. */
export const scopeLabel = labelFrom(SCOPES, '指定范围')
/** Name of a right, such as "查看物料配方" for "bom.read"; "未命名功能" if its key is unknown. */
export const keyLabel = (key: string) =>
  Object.hasOwn(RIGHTS, key) ? RIGHTS[key as Right].name : '未命名功能'

/** Groups the catalogue by module, in the service's order, and adds the names. */
export function byModule(catalogue: CatalogueEntry[]) {
  const modules = [...new Set(catalogue.map(({ module }) => module))]
  return modules.map((module) => ({
    module,
    label: moduleLabel(module),
    entries: catalogue
      .filter((entry) => entry.module === module)
      .map((entry) => ({ ...entry, label: keyLabel(entry.key) })),
  }))
}

/** A right's key after a word such as "权限", and any words joined by dots. */
const NAMED = /(?:无权授予|权限|能力)[:：]\s*([\w-]+(?:\.[\w-]+)*)/g
const DOTTED = /[\w-]+(?:\.[\w-]+)+/g
const KNOWN_AREAS =
  /^(warehouse|attendance|leave|sales|purchase|quality|salary|payroll|permission|staff|product|setting|price|report|production)\./i

/**
 * The error message with Chinese words in place of the keys of rights; `fallback` if there is no message.
 */
export const humanizePermissionError = (error: unknown, fallback: string) =>
  errorText(error, fallback)
    .replace(NAMED, (_, key: string) => `没有“${keyLabel(key)}”授权`)
    .replace(DOTTED, (key) => (KNOWN_AREAS.test(key) ? '该功能' : key))

/**
 * Returns the result of `work`. If it fails, throws a plain `Error` with the message from
 * `humanizePermissionError`.
 */
export const withReadableErrors = <T>(work: Promise<T>, fallback: string): Promise<T> =>
  work.catch((failure: unknown) => {
    throw new Error(humanizePermissionError(failure, fallback))
  })
