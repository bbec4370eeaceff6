import {
  ArrowLeftRight,
  Award,
  Banknote,
  Bell,
  BookOpen,
  Boxes,
  Calculator,
  CalendarCheck,
  CalendarClock,
  CalendarOff,
  ChartColumn,
  ChartLine,
  ChartPie,
  ClipboardCheck,
  ClipboardList,
  ClipboardPen,
  Coins,
  FileCheck,
  FileSignature,
  FileText,
  FileUp,
  Gauge,
  Handshake,
  KeyRound,
  Landmark,
  LayoutDashboard,
  List,
  ListChecks,
  type LucideIcon,
  Megaphone,
  Network,
  Package,
  PackageSearch,
  Printer,
  QrCode,
  Receipt,
  Recycle,
  Route,
  ScrollText,
  Settings,
  ShieldCheck,
  ShoppingCart,
  Store,
  Tag,
  Truck,
  UserCog,
  UserMinus,
  Users,
  Wallet,
  Warehouse,
  Wrench,
} from '@lucide/vue'
import type { Right } from '@/core/model/people/rights'
import type { FactoryRoleCode } from '@/core/model/user'
import { isListed } from '@/shell/routing/access'

/** Who may see an entry or enter a page: the two kinds of tables name the same things a little differently. */
interface AccessFields {
  roles?: FactoryRoleCode[]
  factoryRole?: FactoryRoleCode[]
  permissions?: Right[]
  permissionsRequireRole?: boolean
}

export interface FactoryMenuItem extends AccessFields {
  label: string
  path: string
  icon?: LucideIcon
  children?: FactoryMenuItem[]
}

export interface FactoryMenuGroup {
  label: string
  tint: 'blue' | 'orange' | 'green' | 'indigo' | 'teal' | 'slate'
  items: FactoryMenuItem[]
}

const entry = (
  label: string,
  path: string,
  icon: LucideIcon,
  roles?: FactoryRoleCode[],
  more?: Partial<FactoryMenuItem>,
): FactoryMenuItem => ({ label, path: `/factory/${path}`, icon, ...(roles && { roles }), ...more })

const REPORT_READERS: FactoryRoleCode[] = ['boss', 'director', 'finance', 'admin']
const FINANCE: FactoryRoleCode[] = ['boss', 'manager', 'finance']
const seesFinance: AccessFields = { permissions: ['finance.report.view'] }
const LEADERS: FactoryRoleCode[] = ['boss', 'manager']

/** All functions of a factory. Who sees which follows from the entry and from the page that it opens. */
export const factoryMenu: FactoryMenuGroup[] = [
  { label: '工作台', tint: 'blue', items: [entry('工作台', 'dashboard', LayoutDashboard)] },
  {
    label: '记账',
    tint: 'orange',
    items: [
      entry('记账', 'bookkeeping', BookOpen),
      entry('流水', 'bookkeeping/records', List),
      entry('统计', 'bookkeeping/stats', ChartPie),
      entry('概览', 'bookkeeping/overview', Gauge),
    ],
  },
  {
    label: '人员与工资',
    tint: 'green',
    items: [
      entry('产品管理', 'products', Package, ['boss', 'manager', 'director']),
      entry('人员管理', 'staff', Users, ['boss', 'manager', 'director'], {
        permissions: ['member_mgmt'],
        permissionsRequireRole: true,
      }),
      entry('角色与权限', 'staff/permissions', KeyRound, undefined, { permissions: ['permission.manage'] }),
      entry('职位权限包', 'role-packs', UserCog, undefined, { permissions: ['permission.manage'] }),
      entry('工资中心', 'salary-center', Wallet, ['boss', 'manager', 'finance', 'director']),
      entry('考勤管理', 'attendance', CalendarCheck),
      entry('借支管理', 'borrowing', Banknote),
      entry('请假审批', 'leave', CalendarOff, LEADERS, {
        permissions: ['leave.approve', 'leave_approve'],
        permissionsRequireRole: true,
      }),
      entry('工作汇报', 'work-reports', ClipboardPen, undefined, {
        permissions: ['report.submit', 'report.read'],
      }),
      entry('借调管理', 'secondment', ArrowLeftRight),
      entry('离职管理', 'exit', UserMinus),
      entry('信誉体系', 'reputation', Award),
    ],
  },
  {
    label: '生产管理',
    tint: 'indigo',
    items: [
      entry('生产卡', 'production-card', ClipboardList, ['boss']),
      entry('物料配方', 'bom', Network, LEADERS),
      entry('投料预估', 'recipe-estimate', Calculator, LEADERS),
      entry('配方用量修正', 'recipe-correction', ClipboardCheck, ['boss'], { permissions: ['bom.manage'] }),
      entry('产量看板', 'progress-board', ChartLine),
      entry('产量流水', 'worker-records', ListChecks, undefined, { permissions: ['factory.reports.view'] }),
      entry('品质管理', 'quality', ShieldCheck),
      entry('品质看板', 'quality-dashboard', Gauge),
      entry('仓库管理', 'warehouse', Warehouse),
      entry('库存管理', 'inventory', PackageSearch),
      entry('工具台账', 'tool-lending', Wrench),
      entry('多仓库管理', 'multi-warehouse', Boxes, LEADERS),
      entry('工票打印', 'ticket-print', Printer),
      entry('废料管理', 'scrap', Recycle),
      entry('交接班', 'shift-handover', Handshake),
    ],
  },
  {
    label: '经营报表',
    tint: 'teal',
    items: [
      entry('采购管理', 'purchases', ShoppingCart, ['boss', 'finance', 'director']),
      entry('销售管理', 'sales', Tag, ['boss', 'finance', 'director']),
      entry('客户管理', 'customers', Store, LEADERS),
      entry('经营报表', 'reports', ChartColumn, REPORT_READERS, {
        children: [
          { label: '生产与人工', path: '/factory/reports?group=production', roles: REPORT_READERS },
          { label: '采购与销售', path: '/factory/reports?group=trade', roles: REPORT_READERS },
          { label: '财务与库存', path: '/factory/reports?group=finance', roles: REPORT_READERS },
        ],
      }),
      entry('年度报表', 'annual-report', FileText, undefined, { permissions: ['factory.reports.view'] }),
      entry('全链路追溯', 'traceability', Route),
      entry('公告推送', 'announce', Megaphone, LEADERS),
      entry('账期管理', 'account-period', CalendarClock, FINANCE),
      entry('账款提醒', 'settlement-reminders', Bell, ['boss', 'manager', 'director', 'finance']),
      entry('供应商管理', 'suppliers', Truck, LEADERS),
      entry('供货商邀请码', 'supplier-invite-codes', QrCode, LEADERS),
    ],
  },
  {
    label: '财务核算',
    tint: 'teal',
    items: [
      entry('财务中心', 'finance', Landmark, FINANCE, seesFinance),
      entry('财务报表', 'finance/reports', ChartColumn, FINANCE, seesFinance),
      entry('会计凭证', 'finance/vouchers', Receipt, FINANCE, seesFinance),
      entry('老板经营中心', 'boss-finance', Coins, FINANCE, seesFinance),
    ],
  },
  {
    label: '设置',
    tint: 'slate',
    items: [
      entry('设备管理', 'equipment', Wrench, LEADERS),
      entry('合同管理', 'contracts', FileSignature, LEADERS),
      entry('审计中心', 'audit-logs', ScrollText, ['boss']),
      entry('核验中心', 'reconcile', FileCheck, ['boss', 'finance']),
      entry('派工工单', 'dispatch', ClipboardList, LEADERS),
      entry('批量导入', 'master-data-import', FileUp, ['boss']),
      entry('工厂设置', 'settings', Settings, ['boss']),
    ],
  },
]

/** With permission keys, holding one of them decides, and the roles are not asked; without, the roles do. */
export function canAccessMeta(
  { roles, factoryRole, permissions = [], permissionsRequireRole }: AccessFields,
  userRole: string | null | undefined,
  holds: (key: Right) => boolean,
): boolean {
  if (permissions.length)
    return (Boolean(permissionsRequireRole) && userRole === 'boss') || permissions.some(holds)
  const admitted = roles ?? factoryRole ?? []
  return !admitted.length || isListed(admitted, userRole)
}

/** An address without what stands behind "?" or "#". */
export const pagePath = (address: string) => address.replace(/[?#].*/, '')

/** The entries that pass, and the groups that still have one. */
export function filterMenu(passes: (item: FactoryMenuItem) => boolean): FactoryMenuGroup[] {
  const keep = (items: FactoryMenuItem[]): FactoryMenuItem[] =>
    items.filter(passes).flatMap((item) => {
      if (!item.children) return [item]
      const children = keep(item.children)
      return children.length ? [{ ...item, children }] : []
    })
  return factoryMenu
    .map((group) => ({ ...group, items: keep(group.items) }))
    .filter(({ items }) => items.length)
}

/** The page itself, one of its sub-entries, or a page below it: "staff" on "staff/permissions". */
export function isActiveEntry({ path, children }: FactoryMenuItem, current: string): boolean {
  const own = pagePath(path)
  if (current === own) return true
  if (children) return children.some((child) => pagePath(child.path) === current)
  return current.startsWith(`${own}/`) || current.startsWith(`${own}-`)
}
