import type { ScopedGrant } from '@/core/model/people/staff'

/** What the rights of a pack are called. */
const LABELS: Record<string, string> = {
  'production.submit': '生产报工',
  'production.self.read': '本人报工查看',
  'production.report.view': '生产报表查看',
  'report.submit': '提交工作汇报',
  'report.self.read': '本人汇报查看',
  'report.read': '工作汇报查看',
  'report.manage': '工作汇报管理',
  'report.assign': '任务指派',
  'report.handover': '任务交接',
  'report.escalate': '任务升级',
  'report.close': '任务关闭',
  'report.export': '报表导出',
  'salary.view': '本人工资查看',
  'salary.export': '工资导出',
  'attendance.read': '考勤查看',
  'leave.approve': '请假审批',
  'member.read': '成员查看',
  member_mgmt: '成员管理',
  'staff.add': '新增员工',
  'staff.edit': '编辑员工',
  'staff.transfer': '员工调动',
  'role.manage': '角色管理',
  'permission.manage': '权限管理',
  'settings.read': '设置查看',
  'setting.manage': '设置管理',
  'factory.settings': '工厂设置',
  'bom.read': '配方查看',
  'bom.manage': '配方管理',
  'product.read': '产品查看',
  'product.manage': '产品管理',
  'price.read': '价格查看',
  'warehouse.read': '仓库查看',
  'warehouse.adjust': '库存调整',
  'warehouse.transfer': '库存调拨',
  'purchase.read': '采购查看',
  'purchase.create': '新建采购',
  'sales.read': '销售查看',
  'sales.create': '新建销售',
  'supplier.read': '供应商查看',
  'supplier.create': '新增供应商',
  'supplier.update': '修改供应商',
  'customer.read': '客户查看',
  'customer.create': '新增客户',
  'customer.update': '修改客户',
  'quality.read': '质检查看',
  'quality.check.create': '新建质检',
  'quality.result.submit': '质检结果提交',
  'quality.defect.create': '次品登记',
  'inventory.report.view': '库存报表查看',
  'sales.report.view': '销售报表查看',
  'purchase.report.view': '采购报表查看',
  'finance.report.view': '财务报表查看',
  'profit.report.view': '利润报表查看',
  'factory.reports.view': '工厂报表查看',
  'reports-center.view': '报表中心查看',
}

/** With the key behind it, since that is what has to be typed to add the right. */
export const labelWithKey = (key: string) => (Object.hasOwn(LABELS, key) ? `${LABELS[key]}（${key}）` : key)

const SCOPED = /^([^[]+)\[([^:\]]+)(?::([0-9]+))?\]$/

/** "warehouse.read[warehouse:3], bom.read": what is typed to give somebody more than the pack does. */
export const parseAddedCapabilities = (text: string): ScopedGrant[] =>
  itemsOf(text).map((item) => {
    const [, key, scopeType, scopeId] = SCOPED.exec(item) ?? []
    return key && scopeType
      ? { key: key.trim(), scopeType: scopeType.trim(), scopeId: scopeId ? Number(scopeId) : null }
      : { key: item }
  })

export const itemsOf = (text: string) =>
  text
    .split(',')
    .map((item) => item.trim())
    .filter(Boolean)

export const textOfGrants = (grants: ScopedGrant[] = []) =>
  grants.map(({ key, scopeType, scopeId }) => (scopeId ? `${key}[${scopeType}:${scopeId}]` : key)).join(', ')

/** What stands there now, with what was added and taken out here since it was read. */
export const carriedOver = (read: string[], here: string[], now: string[]) => [
  ...now.filter((item) => here.includes(item) || !read.includes(item)),
  ...here.filter((item) => !read.includes(item) && !now.includes(item)),
]
