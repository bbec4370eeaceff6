/**
 * Describes in one set of tables which pages and requests each right opens, and derives the types
 * and lookups from them. Each row has the shape of RightRow; the catalogue groups rows by module,
 * and RIGHTS merges those modules with the role, basic and operator tables into one flat object.
 * Module names are dropped in that step, so keys must be unique across the tables: a later row
 * would replace an earlier one with the same key. The key types are computed from the same tables,
 * so a new row extends Right by itself. rightsOfPages then turns the merged table round, from
 * rights by page names to pages by rights.
 */
export interface RightRow {
  /** Its name on every page. */
  name: string
  /** The factory's pages that it opens, by their names in the route table. */
  pages?: string
  /** Pages about the user's own work. The user's position opens them, unless this right was taken away. */
  ownPages?: string
  /** The requests that it permits: "GET /quality/checks POST /quality/checks /quality/defects". */
  addresses?: string
  /** Where it applies; if missing, in the whole factory. */
  within?: 'self' | 'group' | 'warehouse'
  /** Rights that it includes, because it would be useless without them. */
  implies?: readonly string[]
  /** The rights of the catalogue for which it is another name. */
  means?: readonly string[]
}

/** For forms in which goods are bought, sold or made. */
const ITEM_REQUESTS = `GET /factory/inventory/materials /factory/inventory/warehouses /factory/materials/*
  /factory/warehouses/* /factory/multi-warehouse/list`
/** For moving people between teams. */
const TEAM_REQUESTS = `/factory/staff/:id/transfer /factory/groups/:id/members /factory/groups/:id/members/:userId
  /factory/groups/:id/assign /factory/groups/:id/unassign/:userId`
/**
 * Shared by the four rights to assign, hand over, escalate and close a report. The step is a
 * placeholder, so their rows list the same request and the address alone doesn't tell the steps
 * apart. Unlike PAY_MANUAL_DEBT and TEAM_REQUESTS, this text brings its own method and can be the
 * whole value of `addresses`. Those two are bare addresses that take the method in front of them,
 * so they must be inserted after a word such as WRITE.
 */
const HANDLE_REPORT = 'POST /factory/work-reports/:id/:step'
/** For paying debts that were entered by hand. */
const PAY_MANUAL_DEBT = '/account-periods/:id/mark-paid'
/**
 * The page and the read requests shared by three rights on work reports. It has to be spread
 * before a row's own fields, because the later property wins: 'report.submit' sets `addresses`
 * again, which replaces this text instead of adding to it, and therefore repeats the GET part
 * before its POST. 'report.self.read' and 'report.read' keep both values and differ in `within`,
 * which limits the first to the person's own reports.
 */
const WORK_REPORTS = { pages: 'work-reports', addresses: 'GET /factory/work-reports/*' }
/**
 * Spread into the rights that act on wages, so that each of them includes 'payroll.review' and
 * with it the salary-center page and its read requests. Rows such as 'salary.export',
 * 'payroll.adjust' and 'payroll.reverse' have nothing else besides a name, so this is their only
 * link to a page or request. A row that lists its own `implies` after the spread replaces this
 * list, and must then name 'payroll.review' itself. The row of 'payroll.review' doesn't use it, as
 * it would include itself.
 */
const PAYROLL = { implies: ['payroll.review'] } as const

/**
 * All rights that can be granted to a person, by module, with the pages that they open and the requests that
 * they permit. Page access, menus and the service's permission checks follow from this file alone.
 */
export const CATALOGUE = {
  production: {
    'production.submit': {
      name: '提交报工',
      within: 'self',
      ownPages: 'group-report worker-dispatch',
      addresses: `POST /factory/records /factory/records/group-report
        /factory/dispatch-orders/:id/accept /factory/dispatch-orders/:id/complete`,
    },
    'production.self.read': {
      name: '查看本人产量',
      within: 'self',
      ownPages: 'worker-records',
      addresses: 'GET /factory/records /factory/records/today',
    },
    'production.report.view': {
      name: '查看产量报表',
      pages: 'progress-board reports',
      addresses: `GET /factory/records /factory/records/today /factory/progress/dashboard /factory/dispatch-orders
        /reports-v2/production/daily /reports-v2/production/detail /reports-v2/production/quality
        /reports-v2/production/metrics /reports-v2/production/anomalies/*`,
    },
  },
  work_report: {
    'report.submit': {
      ...WORK_REPORTS,
      name: '提交工作汇报',
      within: 'self',
      addresses: 'GET /factory/work-reports/* POST /factory/work-reports',
    },
    'report.self.read': { ...WORK_REPORTS, name: '查看本人汇报', within: 'self' },
    'report.read': { ...WORK_REPORTS, name: '查看工作汇报' },
    'report.manage': { name: '管理工作汇报', implies: ['report.read'] },
    'report.assign': { name: '指派工作任务', addresses: HANDLE_REPORT, implies: ['report.read'] },
    'report.handover': { name: '交接工作任务', addresses: HANDLE_REPORT, implies: ['report.read'] },
    'report.escalate': { name: '升级工作汇报', addresses: HANDLE_REPORT, implies: ['report.read'] },
    'report.close': { name: '关闭工作汇报', addresses: HANDLE_REPORT, implies: ['report.read'] },
  },
  members: {
    'member.read': {
      name: '查看人员',
      pages: 'staff',
      addresses: 'GET /factory/retro-permissions /secondments',
    },
    member_mgmt: {
      name: '管理人员',
      pages: 'staff',
      implies: ['member.read'],
      addresses: `GET /factory/staff/transfer-targets /factory/role-packs PUT /factory/staff/:id
        /factory/records/:id/quality POST /factory/staff /factory/staff/:id/transfer /factory/records/:id/rework
        /factory/records/:id/quality-split`,
    },
  },
  staff: {
    'staff.add': {
      name: '新增员工',
      pages: 'staff staff/employees',
      implies: ['member.read'],
      addresses: 'GET /factory/role-packs POST /factory/staff',
    },
    'staff.edit': {
      name: '修改员工资料',
      pages: 'staff staff/employees',
      implies: ['member.read'],
      addresses: 'PUT /factory/staff/:id',
    },
    'staff.delete': {
      name: '删除员工',
      pages: 'staff staff/employees',
      implies: ['member.read'],
      addresses: 'DELETE /factory/staff/:id POST /factory/staff/:id/leave',
    },
    'staff.transfer': {
      name: '转移员工',
      pages: 'staff',
      implies: ['member.read'],
      addresses: `GET /factory/staff/transfer-targets WRITE ${TEAM_REQUESTS}`,
    },
  },
  attendance: {
    'attendance.read': {
      name: '查看考勤',
      within: 'group',
      pages: 'attendance',
      addresses: 'GET /attendance/all-records',
    },
    'leave.approve': {
      name: '审批请假',
      pages: 'leave',
      addresses: 'GET /attendance/leave/list POST /attendance/leave/:id/approve',
    },
  },
  warehouse: {
    'warehouse.read': {
      name: '查看仓库库存',
      within: 'warehouse',
      pages: 'warehouse inventory tool-lending',
      addresses: `${ITEM_REQUESTS} /factory/inventory /factory/inventory/logs /factory/inventory/low-stock
        /factory/inventory/search /factory/multi-warehouse/transfers /factory/batch-inventory/*
        /factory/tool-machines/* /factory/tool-loans/* /factory/tool-issues`,
    },
    'warehouse.adjust': {
      name: '调整仓库库存',
      within: 'warehouse',
      implies: ['warehouse.read'],
      addresses: `WRITE /factory/inventory/adjust /factory/materials/* /factory/tool-machines/*
        /factory/tool-loans/* /factory/tool-issues`,
    },
    'warehouse.transfer': {
      name: '仓库间调拨',
      pages: 'multi-warehouse',
      implies: ['warehouse.read'],
      addresses: 'POST /factory/multi-warehouse/transfer',
    },
    'warehouse.manage': {
      name: '管理仓库',
      pages: 'multi-warehouse',
      implies: ['warehouse.read'],
      addresses: 'WRITE /factory/warehouses/* /factory/multi-warehouse/warehouse/:id',
    },
  },
  product: {
    'product.read': {
      name: '查看产品',
      pages: 'products',
      addresses: `${ITEM_REQUESTS} /factory/products/:id/dependency /factory/bom-material-references`,
    },
    'product.manage': {
      name: '管理产品',
      implies: ['product.read'],
      addresses: `GET /factory/products/:id/bom-materials POST /factory/products WRITE /factory/products/:id
        /factory/product-categories/* /factory/product-wizard/* /apply-template`,
    },
    'product.delete': {
      name: '删除产品',
      implies: ['product.read'],
      addresses: 'DELETE /factory/products/:id PUT /factory/products/:id',
    },
  },
  bom: {
    'bom.read': {
      name: '查看物料配方',
      pages: 'bom recipe-estimate',
      implies: ['product.read'],
      addresses: `GET /bom/templates /factory/products/:id/bom-materials POST /factory/recipe-estimate
        /factory/recipe-reverse`,
    },
    'bom.manage': {
      name: '管理物料配方',
      pages: 'recipe-correction',
      implies: ['bom.read', 'product.read'],
      addresses:
        'GET /factory/recipe-consumption/plan WRITE /bom/templates/* /factory/recipe-consumption/apply /factory/production/batch',
    },
  },
  pricing: {
    'price.read': {
      name: '查看价格',
      implies: ['product.read'],
      addresses: `GET /factory/products/:id/tier-prices /factory/:id/salary-tiers
        /factory/:id/salary-tiers/:tierId/prices /product-prices /salary-rate/tiers /salary-rate/tier-prices
        /factory/salary-tiers`,
    },
    'price.manage': {
      name: '管理价格',
      implies: ['product.read', 'price.read'],
      addresses: 'POST /product-prices/batch',
    },
    'salary.rate.manage': {
      ...PAYROLL,
      name: '管理工资标准',
      addresses: `WRITE /factory/:id/salary-tiers/* /factory/:id/fixed-salary-employees/:employeeId
        /factory/wages/:id /factory/former-pay/replace /factory/allowances/* /salary-rate/tiers/* /salary-rate/tier-prices /salary-rate/bindings
        /salary-rate/bindings/batch`,
    },
  },
  sales: {
    'sales.read': {
      name: '查看销售',
      pages: 'sales',
      addresses: `${ITEM_REQUESTS} /factory/sales/* /factory/sales-receivables/* /factory/sales-export`,
    },
    'sales.create': {
      name: '新增销售',
      implies: ['sales.read'],
      addresses: `GET /factory/customers WRITE /factory/sales/* /factory/sales-receivables/* ${PAY_MANUAL_DEBT}`,
    },
    'customer.read': { name: '查看客户', pages: 'customers', addresses: 'GET /factory/customers/*' },
    'customer.create': {
      name: '新增客户',
      implies: ['customer.read'],
      addresses: 'POST /factory/customers',
    },
    'customer.update': {
      name: '修改客户',
      implies: ['customer.read'],
      addresses: 'PUT /factory/customers/:id DELETE /factory/customers/:id',
    },
  },
  purchase: {
    'purchase.read': {
      name: '查看采购',
      pages: 'purchases',
      addresses: `${ITEM_REQUESTS} /factory/purchases/* /factory/purchase-payables/*`,
    },
    'purchase.create': {
      name: '新增采购',
      implies: ['purchase.read'],
      addresses: `GET /factory/suppliers WRITE /factory/purchases/* /factory/purchase-payables/* ${PAY_MANUAL_DEBT}`,
    },
    'supplier.read': { name: '查看供应商', pages: 'suppliers', addresses: 'GET /factory/suppliers/*' },
    'supplier.create': {
      name: '新增供应商',
      implies: ['supplier.read'],
      addresses: 'POST /factory/suppliers',
    },
    'supplier.update': {
      name: '修改供应商',
      implies: ['supplier.read'],
      addresses: 'PUT /factory/suppliers/:id DELETE /factory/suppliers/:id',
    },
  },
  quality: {
    'quality.read': {
      name: '查看质量检验',
      pages: 'quality quality-dashboard',
      addresses: 'GET /quality/*',
    },
    'quality.check.create': {
      name: '发起质量检验',
      implies: ['quality.read'],
      addresses: 'POST /quality/checks',
    },
    'quality.result.submit': {
      name: '提交检验结果',
      implies: ['quality.read'],
      addresses: `PUT /quality/checks/:id /factory/records/:id/quality POST /factory/records/:id/rework
        /factory/records/:id/quality-split`,
    },
    'quality.defect.create': {
      name: '登记质量问题',
      implies: ['quality.read'],
      addresses: 'POST /quality/defects',
    },
  },
  salary: {
    'salary.view': {
      name: '查看本人工资',
      within: 'self',
      ownPages: 'worker-salary worker-annual',
      addresses: `GET /factory/salaries/preview /salary-rate/bindings /salary/my-salary /worker/annual
        /salary/payslip/by-user-pdf`,
    },
    'salary.generate': { ...PAYROLL, name: '生成工资', addresses: 'POST /factory/salaries/generate' },
    'salary.confirm': {
      ...PAYROLL,
      name: '确认工资',
      addresses: 'POST /salary/report/approve /salary/report/review',
    },
    'salary.settle': { ...PAYROLL, name: '结算工资', addresses: 'PUT /salary/report/pay' },
    'salary.export': { ...PAYROLL, name: '导出工资' },
  },
  payroll: {
    'payroll.review': {
      name: '复核工资',
      pages: 'salary-center',
      addresses: `GET /factory/setup-health /factory/:id/salary-tiers /factory/:id/salary-tiers/:tierId/employees
        /factory/:id/salary-tiers/:tierId/prices
        /factory/:id/fixed-salary-employees /salary/report /reports-v2/production/salary
        /factory/salaries/preview /factory/person-seal /salary-rate/bindings /salary-rate/tiers /factory/salary-tiers /salary/my-salary /worker/annual
        /salary/payslip/by-user-pdf`,
    },
    'payroll.approve': {
      ...PAYROLL,
      name: '审批工资',
      addresses: 'POST /salary/report/approve /salary/report/review',
    },
    'payroll.pay': { ...PAYROLL, name: '发放工资', addresses: 'PUT /salary/report/pay' },
    'payroll.adjust': { ...PAYROLL, name: '调整工资' },
    'payroll.lock': {
      ...PAYROLL,
      name: '锁定工资',
      addresses: 'PUT /factory/salaries/:id/lock POST /factory/person-seal',
    },
    'payroll.unlock': {
      ...PAYROLL,
      name: '解锁工资',
      addresses: 'PUT /factory/salaries/:id/unlock DELETE /factory/person-seal',
    },
    'payroll.reverse': { ...PAYROLL, name: '冲销工资' },
  },
  finance: {
    'finance.report.view': {
      name: '查看财务报表',
      pages: 'finance finance/reports finance/vouchers boss-finance reports',
      addresses: 'GET /factory/budgets /factory/finance/* /finance/reports/* /reports-v2/finance/*',
    },
    'finance.manage': {
      name: '管理财务',
      implies: ['finance.report.view'],
      addresses: 'WRITE /factory/finance/*',
    },
    'profit.report.view': {
      name: '查看利润报表',
      pages: 'reports',
      addresses: 'GET /reports-v2/profit/* /reports-v2/overview/trend',
    },
  },
  reports: {
    'factory.reports.view': {
      name: '查看工厂报表',
      pages: 'dashboard annual-report account-period settlement-reminders',
      addresses: `GET /factory/records /factory/records/today /factory/dashboard /account-periods/*
        /factory/settlement-reminders /reports-v2/annual`,
    },
    'reports-center.view': {
      name: '查看报表中心',
      pages: 'reports',
      addresses: `GET /reports-v2/overview/* /reports-v2/production/* /reports-v2/sales/* /reports-v2/purchases/*
        /reports-v2/profit/* /reports-v2/finance/* /reports-v2/inventory/* /reports/result-sources
        /factory/reports/*`,
    },
    'sales.report.view': { name: '查看销售报表', pages: 'reports', addresses: 'GET /reports-v2/sales/*' },
    'purchase.report.view': {
      name: '查看采购报表',
      pages: 'reports',
      addresses: 'GET /reports-v2/purchases/*',
    },
    'inventory.report.view': {
      name: '查看库存报表',
      pages: 'reports',
      addresses: 'GET /reports-v2/inventory/*',
    },
    'report.export': {
      name: '导出报表',
      addresses: 'GET /reports-v2/export /reports-v2/annual/export',
    },
  },
  workshop: {
    'workshop.manage': {
      name: '管理车间班组',
      pages: 'staff/groups',
      addresses: `WRITE /factory/groups /factory/groups/:id /factory/groups/:id/products
        /factory/groups/:id/settings ${TEAM_REQUESTS}`,
    },
  },
  roles: {
    'role.manage': {
      name: '管理岗位角色',
      pages: 'roles',
      addresses: 'GET /factory/roles/users/* WRITE /factory/roles/*',
    },
  },
  permissions: {
    'permission.manage': {
      name: '管理员工权限',
      pages: 'staff/permissions role-packs',
      addresses: `GET /factory/permissions/catalog /factory/permissions/scope-options /factory/permissions/:id
        /factory/role-packs/* WRITE /factory/permissions/:id /factory/role-packs/individual/:id
        /factory/staff/:id/retro-permission /factory/roles /factory/roles/:id
        /factory/roles/groups/:id/scope-members`,
    },
    'permission.snapshot.read': { name: '查看权限记录' },
  },
  settings: {
    'settings.read': { name: '查看系统设置' },
    'setting.manage': {
      name: '管理系统设置',
      pages: 'settings',
      addresses: 'GET /factory/allowances/* WRITE /factory/config /factory/settings',
    },
    'factory.settings': {
      name: '管理工厂设置',
      pages: 'settings',
      addresses: `GET /factory/allowances/* /factory/equipment/* WRITE /factory/config /factory/settings
        /factory/equipment/*`,
    },
  },
  bookkeeping: {
    'bookkeeping.view': { name: '查看记账' },
    'bookkeeping.manage': { name: '管理记账' },
  },
} as const satisfies Record<string, Record<string, RightRow>>

/**
 * Further rights for roles that a factory defines itself. Most are other names for rights of the catalogue.
 */
export const ROLE_RIGHTS = {
  attendance: { name: '记工上报', means: ['production.submit', 'production.self.read'] },
  attendance_approve: { name: '记工审批', means: ['attendance.read'] },
  salary_view: { name: '查看工资', means: ['salary.view'] },
  salary_all: { name: '查看所有工资', means: ['payroll.review'] },
  finance: { name: '财务管理', means: ['finance.report.view'] },
  production: { name: '产量管理', means: ['production.submit', 'production.report.view'] },
  inventory: { name: '库存管理', means: ['warehouse.read'] },
  report: { name: '查看报表', means: ['factory.reports.view'] },
  export: { name: '导出报表', means: ['report.export'] },
  member_view: { name: '查看花名册', means: ['member.read'] },
  role_mgmt: { name: '角色管理', means: ['role.manage'] },
  leave_approve: { name: '请假审批', pages: 'leave', means: ['leave.approve'] },
  contract: {
    name: '合同管理',
    pages: 'contracts',
    addresses: 'GET /factory/contracts/* WRITE /factory/contracts/*',
  },
  equipment: {
    name: '设备管理',
    pages: 'equipment',
    addresses: 'GET /factory/equipment/* WRITE /factory/equipment/*',
  },
  notify: { name: '通知老板' },
} as const satisfies Record<string, RightRow>

/** Rights that are switched on for a whole position at once. */
export const BASIC_RIGHTS = {
  can_submit_record: { name: '报工', means: ['production.submit'] },
  can_view_records: { name: '查看记录', means: ['production.self.read'] },
  can_edit_records: { name: '修改记录', within: 'self', addresses: 'PUT /factory/records/:id' },
  can_delete_records: { name: '删除记录', within: 'self', addresses: 'DELETE /factory/records/:id' },
  can_view_reports: { name: '查看报表', means: ['factory.reports.view', 'reports-center.view'] },
  can_manage_staff: { name: '管理员工', means: ['member_mgmt', 'member.read'] },
  invite_staff: {
    name: '邀请员工入厂',
    addresses: 'POST /factory/invite /factory/invite-codes/generate',
  },
} as const satisfies Record<string, RightRow>

/** Can't be granted: a setting of the service decides who the platform's operators are. */
const OPERATORS = { 'platform.admin': { name: '平台管理' } } as const satisfies Record<string, RightRow>

/**
 * Collects the keys of every member of a union. A plain `keyof` on a union gives only the keys
 * that all members share, which for the modules of the catalogue is none. The condition is always
 * true and is there because a conditional type on a bare type parameter is applied to each member
 * separately, and the results are joined: `{ a: 1 } | { b: 1 }` gives 'a' | 'b', where `keyof`
 * alone gives never.
 */
type KeysOf<Group> = Group extends unknown ? keyof Group : never
/** A right that can be granted to a person, if necessary only for one warehouse or team. */
export type Capability = KeysOf<(typeof CATALOGUE)[keyof typeof CATALOGUE]>
/**
 * The exact keys, such as 'contract' or 'notify', survive because the table is checked with
 * `satisfies`; an annotation as Record<string, RightRow> would widen this type to string. Some
 * keys, such as 'attendance', 'production' and 'finance', are also names of modules in the
 * catalogue. They don't collide in RIGHTS, since only the contents of the modules are merged
 * there.
 */
export type RoleRight = keyof typeof ROLE_RIGHTS
/**
 * Kept apart from Capability because these keys are switched on for a position, not granted to one
 * person. Some rows only stand for other rights: 'can_view_reports' means both
 * 'factory.reports.view' and 'reports-center.view'. Others, such as 'can_edit_records' and
 * 'invite_staff', permit requests of their own. None names a page, so these keys don't turn up in
 * the result of rightsOfPages.
 */
export type BasicRight = keyof typeof BASIC_RIGHTS

/** Every right that a page, a menu or the service can require. */
export type Right = Capability | RoleRight | BasicRight | keyof typeof OPERATORS

/** All rights, including that of the platform's operators, which can't be granted. */
export const RIGHTS = Object.assign(
  {},
  ...Object.values(CATALOGUE),
  ROLE_RIGHTS,
  BASIC_RIGHTS,
  OPERATORS,
) as Record<Right, RightRow>

/** Splits a text at its spaces and line breaks; empty without a text. */
export const splitWords = (text = '') => text.split(/\s+/).filter(Boolean)

/** The rights that open each page, and the right without which a page about the user's own work is closed. */
export interface PageRights {
  /**
   * Keyed by page name, with the rights in the order of the tables: 'leave' has 'leave.approve'
   * from the catalogue, then 'leave_approve' from the role rights. A list is created together with
   * its first right, so it is never empty when built here; a page that no row names has no entry,
   * and reading it gives undefined, which callers must handle.
   */
  opening: Record<string, Right[] | undefined>
  /**
   * Holds one right for each page, not a list, because here the right is a condition for keeping
   * the page and not one of several ways to open it. 'worker-salary' and 'worker-annual' both lead
   * to 'salary.view', for example. Undefined means that no row lists the page under `ownPages`, so
   * it isn't treated as a page about the user's own work.
   */
  own: Record<string, Right | undefined>
}
/**
 * Walks once through RIGHTS and files each right under the page names in its row. Only pages that
 * a row names itself count; `implies` and `means` aren't followed. 'report.manage' includes
 * 'report.read', yet 'work-reports' lists only 'report.submit', 'report.self.read' and
 * 'report.read'. Whoever compares a person's rights with these lists must therefore have resolved
 * included rights and other names first. Each call builds new objects, so changing a result
 * doesn't affect the next one, and a caller that needs it often should keep it.
 */
export function rightsOfPages(): PageRights {
  // The annotation gives the two empty objects their index types; without it, they would be
  // inferred as having no properties and the assignments by page name below wouldn't compile under
  // strict checks. Both are filled in place.
  const { opening, own }: PageRights = { opening: {}, own: {} }
  // Entries come in the order in which RIGHTS was merged: the catalogue module by module, then
  // role rights, basic rights and operators. That order decides the order within each list and
  // which right wins for an own page. Object.entries types the keys as plain strings, hence the
  // casts to Right below, which hold because RIGHTS is made of these tables alone.
  for (const [key, { pages, ownPages }] of Object.entries(RIGHTS)) {
    // A row without `pages` gives an empty list of words, so nothing is added. The first right
    // that names a page creates its array and later ones append to it: 'setting.manage' starts the
    // list of 'settings' and 'factory.settings' becomes its second item. Names are split only at
    // white space, so 'staff' and 'staff/employees' are separate pages, and a right that opens
    // both must name both. Duplicates aren't removed, so a page should appear once in a row.
    for (const page of splitWords(pages)) (opening[page] ??= []).push(key as Right)
    // A plain assignment, so if two rights named the same own page, the later one would silently
    // replace the earlier. The tables keep to one right for each such page: 'production.submit'
    // has 'group-report' and 'worker-dispatch', 'production.self.read' has 'worker-records', and
    // 'salary.view' has the two pages about pay.
    for (const page of splitWords(ownPages)) own[page] = key as Right
  }
  // The two maps stay separate because they answer opposite questions: having a right from
  // `opening` gives access to a page, while lacking the one in `own` takes it away. With the
  // present tables, no page is in both. Rights without pages, such as 'bookkeeping.view', appear
  // in neither.
  return { opening, own }
}

/** A right that can be granted, as the service's catalogue describes it. */
export interface CatalogueEntry {
  /**
   * A plain string and not a Capability, since the entry comes from the service and the compiler
   * can't check its keys against the tables here. Code that looks it up in RIGHTS has to narrow or
   * cast it, and should allow for a key that has no row.
   */
  key: string
  /**
   * Given separately because a key doesn't reveal its module reliably. In the catalogue above,
   * 'report.submit' belongs to work_report, 'leave.approve' to attendance and 'salary.rate.manage'
   * to pricing, while member_mgmt has no prefix with a dot at all. RIGHTS can't supply it either,
   * as merging drops the module names.
   */
  module: string
  /** "read", "write", "manage" or "export". */
  action: string
  /** Where it applies: "factory", "group", "workshop", "warehouse" or "self". */
  default_scope: string
  /** Rights that it includes. */
  implies?: readonly string[]
}

/** The warehouses, teams and so on to which a right can be limited, by type of scope. */
export type ScopeOptions = Record<string, { id: number; name: string }[] | undefined>
