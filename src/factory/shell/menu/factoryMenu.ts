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
  IdCard,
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
import type { RouteLocation } from 'vue-router'
import { mayOpenPage, isPageAvailable, hasListedRole, type Member, roleOf } from '@/shell/routing/access'

type Page = Pick<RouteLocation, 'path' | 'meta'>

/**
 * A page in the menu. Its title and the necessary rights come from its route; the fields here override or
 * restrict them.
 */
interface Entry {
  path: string
  icon: LucideIcon
  label?: string
  /** Hides the entry from some of the members who may open the page. */
  only?: (member: Member) => boolean
  children?: { path: string; label: string }[]
}

export interface FactoryMenuItem {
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

const entry = (path: string, icon: LucideIcon, more?: Partial<Entry>): Entry => ({
  path: `/factory/${path}`,
  icon,
  ...more,
})

/** The complete menu of a factory, from which `menuOf` selects the pages for a member. */
export const factoryMenu: (Omit<FactoryMenuGroup, 'items'> & { items: Entry[] })[] = [
  { label: '工作台', tint: 'blue', items: [entry('dashboard', LayoutDashboard)] },
  {
    label: '记账',
    tint: 'orange',
    items: [
      entry('bookkeeping', BookOpen),
      entry('bookkeeping/records', List),
      entry('bookkeeping/stats', ChartPie),
      entry('bookkeeping/overview', Gauge),
    ],
  },
  {
    label: '人员与工资',
    tint: 'green',
    items: [
      entry('products', Package),
      entry('staff', Users),
      // The boss opens these two from the staff pages.
      entry('staff/groups', Network, { only: ({ isBoss }) => !isBoss }),
      entry('roles', IdCard, { only: ({ isBoss }) => !isBoss }),
      entry('staff/permissions', KeyRound),
      entry('role-packs', UserCog),
      entry('salary-center', Wallet),
      entry('attendance', CalendarCheck),
      entry('borrowing', Banknote),
      entry('leave', CalendarOff),
      entry('work-reports', ClipboardPen),
      entry('secondment', ArrowLeftRight),
      entry('exit', UserMinus),
      entry('reputation', Award),
    ],
  },
  {
    label: '生产管理',
    tint: 'indigo',
    items: [
      entry('production-card', ClipboardList),
      entry('bom', Network),
      entry('recipe-estimate', Calculator),
      entry('recipe-correction', ClipboardCheck),
      entry('progress-board', ChartLine),
      // Workers who see only their own records open them from their start page.
      entry('worker-records', ListChecks, { only: (member) => member.hasPermission('factory.reports.view') }),
      entry('quality', ShieldCheck),
      entry('quality-dashboard', Gauge),
      entry('warehouse', Warehouse),
      entry('inventory', PackageSearch),
      entry('tool-lending', Wrench),
      entry('multi-warehouse', Boxes),
      entry('ticket-print', Printer),
      entry('scrap', Recycle),
      entry('shift-handover', Handshake),
    ],
  },
  {
    label: '经营报表',
    tint: 'teal',
    items: [
      entry('purchases', ShoppingCart),
      entry('sales', Tag),
      entry('customers', Store),
      entry('reports', ChartColumn, {
        label: '经营报表',
        children: [
          { label: '生产与人工', path: '/factory/reports?group=production' },
          { label: '采购与销售', path: '/factory/reports?group=trade' },
          { label: '财务与库存', path: '/factory/reports?group=finance' },
        ],
      }),
      entry('annual-report', FileText),
      entry('traceability', Route),
      entry('announce', Megaphone, {
        label: '公告推送',
        only: (member) => hasListedRole(['boss', 'manager', 'director', 'admin'], roleOf(member)),
      }),
      entry('account-period', CalendarClock),
      entry('settlement-reminders', Bell),
      entry('suppliers', Truck),
      entry('supplier-invite-codes', QrCode),
    ],
  },
  {
    label: '财务核算',
    tint: 'teal',
    items: [
      entry('finance', Landmark),
      entry('finance/reports', ChartColumn),
      entry('finance/vouchers', Receipt),
      entry('boss-finance', Coins),
    ],
  },
  {
    label: '设置',
    tint: 'slate',
    items: [
      entry('equipment', Wrench),
      entry('contracts', FileSignature),
      entry('audit-logs', ScrollText),
      entry('reconcile', FileCheck),
      entry('dispatch', ClipboardList),
      entry('master-data-import', FileUp, { label: '批量导入' }),
      entry('settings', Settings),
    ],
  },
]

/** The path of an address, without its query and hash. */
export const pagePath = (address: string) => address.replace(/[?#].*/, '')

/** Whether an address leads to the current page, which may have more query parameters than the address. */
export function isCurrentPage(address: string, { path, query }: Pick<RouteLocation, 'path' | 'query'>) {
  const expectedQuery = new URLSearchParams(address.split('?')[1])
  return pagePath(address) === path && [...expectedQuery].every(([key, value]) => query[key] === value)
}

/**
 * The menu for a member, with the pages that the member may open and the factory uses; empty groups are left
 * out. Sub-entries aren't checked.
 */
export function menuOf(
  member: Member,
  pageOf: (path: string) => Page,
  productionMode?: string,
): FactoryMenuGroup[] {
  const isOffered = ({ path, only }: Entry) => {
    const page = pageOf(path)
    return mayOpenPage(page.meta, member) && isPageAvailable(page, productionMode) && (!only || only(member))
  }
  return factoryMenu
    .map(({ items, ...group }) => ({
      ...group,
      items: items
        .filter(isOffered)
        .map((item) => ({ ...item, label: item.label ?? pageOf(item.path).meta.title! })),
    }))
    .filter(({ items }) => items.length)
}

/**
 * Whether an entry is active on the current page: its own page, one of its sub-entries, or a page whose path
 * continues its own after "/" or "-", such as "staff/permissions" for "staff".
 */
export function isActiveEntry({ path, children }: FactoryMenuItem, current: string): boolean {
  const own = pagePath(path)
  if (current === own) return true
  if (children) return children.some((child) => pagePath(child.path) === current)
  return current.startsWith(`${own}/`) || current.startsWith(`${own}-`)
}
