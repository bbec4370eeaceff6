/*
 * Turns the codes of the rights system into Chinese words for display. Tables hold the words for
 * modules, roles, actions, scopes and single rights, and `among` wraps each table in a lookup that
 * answers unknown codes with a general word. `byModule` uses these lookups to group the catalogue
 * for display. For failed requests, `inPlainWords` passes the error to `humanizePermissionError`,
 * which replaces keys in the message in two passes, the first of which also uses `keyLabel`.
 */
import { errorText } from '@/core/http/errors'
import type { Capability, CatalogueEntry } from '@/core/model/people/rights'

/** The words for what can be handed down: modules, positions, actions, scopes and each single right. */

const MODULES: Record<string, string> = {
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

/**
 * Several codes share a word, such as `director` and `manager`, or the three codes for 组长, so a
 * label can't be turned back into its code.
 */
const ROLES: Record<string, string> = {
  boss: '老板',
  director: '厂长',
  manager: '厂长',
  supervisor: '车间主任',
  leader: '组长',
  team_leader: '组长',
  group_leader: '组长',
  inspector: '质检员',
  warehouse: '仓管员',
  finance: '财务',
  worker: '生产工人',
  admin: '管理员',
}

const ACTIONS: Record<string, string> = { read: '查看', write: '写入', manage: '管理', export: '导出' }

const SCOPES: Record<string, string> = {
  factory: '全厂范围',
  group: '班组范围',
  workshop: '车间范围',
  warehouse: '仓库范围',
  self: '仅本人',
}

/**
 * Typed by `Capability` instead of plain strings, so an entry for a key outside that type doesn't
 * compile. Lookups go through `keyLabel`, which takes any string, because the service may send a
 * key that has no entry here.
 */
const KEYS: Record<Capability, string> = {
  'production.submit': '提交报工',
  'production.self.read': '查看本人产量',
  'report.submit': '提交工作汇报',
  'report.self.read': '查看本人汇报',
  'report.read': '查看工作汇报',
  'report.manage': '管理工作汇报',
  'report.assign': '指派工作任务',
  'report.handover': '交接工作任务',
  'report.escalate': '升级工作汇报',
  'report.close': '关闭工作汇报',
  'permission.snapshot.read': '查看权限记录',
  'bom.read': '查看物料配方',
  'bom.manage': '管理物料配方',
  'member.read': '查看人员',
  member_mgmt: '管理人员',
  'attendance.read': '查看考勤',
  'leave.approve': '审批请假',
  'warehouse.read': '查看仓库库存',
  'warehouse.adjust': '调整仓库库存',
  'warehouse.transfer': '仓库间调拨',
  'warehouse.manage': '管理仓库',
  'sales.read': '查看销售',
  'sales.create': '新增销售',
  'purchase.read': '查看采购',
  'purchase.create': '新增采购',
  'quality.read': '查看质量检验',
  'quality.check.create': '发起质量检验',
  'quality.result.submit': '提交检验结果',
  'quality.defect.create': '登记质量问题',
  'finance.report.view': '查看财务报表',
  'finance.manage': '管理财务',
  'profit.report.view': '查看利润报表',
  'salary.view': '查看工资',
  'salary.generate': '生成工资',
  'salary.confirm': '确认工资',
  'salary.settle': '结算工资',
  'salary.export': '导出工资',
  'sales.report.view': '查看销售报表',
  'purchase.report.view': '查看采购报表',
  'production.report.view': '查看产量报表',
  'inventory.report.view': '查看库存报表',
  'factory.reports.view': '查看工厂报表',
  'reports-center.view': '查看报表中心',
  'report.export': '导出报表',
  'bookkeeping.view': '查看记账',
  'bookkeeping.manage': '管理记账',
  'workshop.manage': '管理车间班组',
  'payroll.pay': '发放工资',
  'payroll.review': '复核工资',
  'payroll.approve': '审批工资',
  'payroll.adjust': '调整工资',
  'payroll.lock': '锁定工资',
  'payroll.unlock': '解锁工资',
  'payroll.reverse': '冲销工资',
  'salary.rate.manage': '管理工资标准',
  'role.manage': '管理岗位角色',
  'settings.read': '查看系统设置',
  'factory.settings': '管理工厂设置',
  'permission.manage': '管理员工权限',
  'staff.add': '新增员工',
  'staff.edit': '修改员工资料',
  'staff.delete': '删除员工',
  'staff.transfer': '转移员工',
  'product.read': '查看产品',
  'product.manage': '管理产品',
  'product.delete': '删除产品',
  'customer.read': '查看客户',
  'customer.create': '新增客户',
  'customer.update': '修改客户',
  'supplier.read': '查看供应商',
  'supplier.create': '新增供应商',
  'supplier.update': '修改供应商',
  'setting.manage': '管理系统设置',
  'price.read': '查看价格',
  'price.manage': '管理价格',
  'platform.admin': '平台管理',
}

/**
 * Missing, empty and unknown codes all give `other`. `Object.hasOwn` keeps out names that every
 * object inherits: `roleLabel('constructor')` gives 员工, where a plain lookup would return a
 * function.
 */
const among = (table: Record<string, string>, other: string) => (code?: string | null) =>
  code && Object.hasOwn(table, code) ? table[code]! : other

export const moduleLabel = among(MODULES, '其他功能')
export const roleLabel = among(ROLES, '员工')
export const actionLabel = among(ACTIONS, '操作')
export const scopeLabel = among(SCOPES, '指定范围')
/**
 * The fallback also ends up in error messages: a refused key without an entry reads 没有“未命名功能”授权.
 */
export const keyLabel = among(KEYS, '未命名功能')

/** The catalogue by module, both in the order in which the service tells them. */
export function byModule(catalogue: CatalogueEntry[]) {
  // A Set keeps the order of first appearance, so the entries of a module needn't be adjacent:
  // modules a, b, a give the groups a and b, with both entries of a in the first.
  const modules = [...new Set(catalogue.map(({ module }) => module))]
  return modules.map((module) => ({
    module,
    label: moduleLabel(module),
    entries: catalogue
      .filter((entry) => entry.module === module)
      .map((entry) => ({ ...entry, label: keyLabel(entry.key) })),
  }))
}

/** A right's key after the words that bring one; and any run of words joined by dots. */
const NAMED = /(?:无权授予|权限|能力)[:：]\s*([\w-]+(?:\.[\w-]+)*)/g
/**
 * Applied after `NAMED`, so it only meets keys that no introducing word announced. In the other
 * order, 权限：warehouse.adjust would lose its key before it could become 没有“调整仓库库存”授权. At least one
 * dot is required here, whereas `NAMED` also accepts a key such as `member_mgmt`.
 */
const DOTTED = /[\w-]+(?:\.[\w-]+)+/g
/**
 * Decides which dotted runs count as keys: `sales.read` becomes 该功能, while a number such as 3.5
 * stays as it is. It has no `g` flag, because `test` would then remember its position and skip
 * matches in later calls.
 */
const KNOWN_AREAS =
  /^(warehouse|attendance|leave|sales|purchase|quality|salary|payroll|permission|staff|product|setting|price|report|production)\./i

/** What to tell of a refused request about rights: people know a right by its name, never by its key. */
export const humanizePermissionError = (error: unknown, fallback: string) =>
  errorText(error, fallback)
    .replace(NAMED, (_, key: string) => `没有“${keyLabel(key)}”授权`)
    .replace(DOTTED, (key) => (KNOWN_AREAS.test(key) ? '该功能' : key))

/** Whatever fails in there is told without keys. */
export const inPlainWords = <T>(work: Promise<T>, fallback: string): Promise<T> =>
  work.catch((failure: unknown) => {
    // Only the text is passed on. The new error has neither the class nor the response of the
    // original, so code that needs a status or response data must read it before wrapping the
    // promise in this.
    throw new Error(humanizePermissionError(failure, fallback))
  })
