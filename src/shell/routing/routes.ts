import type { Component } from 'vue'
import type { RouteMeta, RouteRecordRaw } from 'vue-router'
import type { FactoryRoleCode } from '@/core/records/user'
import { dashboardAccess, workerHomeAccess } from './access'

declare module 'vue-router' {
  interface RouteMeta {
    /** Names the page in the document title, the bars and to screen readers. */
    title?: string
    /** Entered without signing in. */
    public?: boolean
    /** Only for the service's operators. */
    adminOnly?: boolean
    /** Set by the two layouts: a page of the independent worker, or of a factory. */
    role?: 'independent' | 'factory'
    factoryRole?: FactoryRoleCode[]
    /** Holding any one of them admits, beside the roles. */
    permissions?: string[]
    /** A listed role alone does not admit: only the boss or a holder of a listed permission. */
    permissionsRequireRole?: boolean
    /** The page exists only while the factory works this way. */
    productionMode?: 'active' | 'dispatch'
    /** The desktop frame offers a way back to the page one came from. */
    showBack?: boolean
    /** A page outside both layouts that gets a bar with its title and a back arrow. */
    standaloneNav?: 'shell'
    transition?: string
  }
}

const coming = () => import('../frame/ComingPage.vue')
/** People look there when the connection is gone. */
export const pendingWrites = () => import('../outbox-pending/OutboxPending.vue')
const workPage = () => import('@/personal/records/work/WorkPage.vue')
const mineTab = () => import('@/personal/hub/mine/MineTab.vue')
const billPage = () => import('@/personal/hub/bill/BillPage.vue')
const bossOnly: RouteMeta = { factoryRole: ['boss'] }

function screen(
  path: string,
  name: string,
  title: string,
  component: () => Promise<Component>,
  access?: RouteMeta,
): RouteRecordRaw {
  return { path, name, component, meta: { title, ...access } }
}

const personalScreens = [
  screen('home', 'IndependentHome', '报工', () => import('@/personal/records/home/Home.vue')),
  screen('work', 'WorkPage', '工作', workPage),
  screen('records', 'IndependentRecords', '记录', () => import('@/personal/records/ledger/Records.vue')),
  screen(
    'freeman-record',
    'FreemanRecord',
    '自由人记工',
    () => import('@/personal/records/freeman/FreemanRecord.vue'),
  ),
  screen(
    'attendance',
    'IndependentAttendance',
    '打卡月结',
    () => import('@/personal/records/attendance/Attendance.vue'),
  ),
  screen(
    'payments',
    'IndependentPayments',
    '结算收款',
    () => import('@/personal/records/payments/Payments.vue'),
  ),
  screen('mine', 'IndependentMine', '我的', mineTab),
  screen(
    'product-manage',
    'IndependentProductManage',
    '产品管理',
    () => import('@/personal/records/products/ProductManage.vue'),
  ),
  screen(
    'workplace-manage',
    'IndependentWorkPlaceManage',
    '工地档案',
    () => import('@/personal/records/places/WorkPlaceManage.vue'),
  ),
  screen(
    'record-recycle',
    'IndependentRecordRecycle',
    '回收站',
    () => import('@/personal/records/recycle/RecordRecycle.vue'),
  ),
  screen(
    'today-production',
    'TodayProduction',
    '今日产量',
    () => import('@/personal/records/production/TodayProduction.vue'),
  ),
  screen('today-salary', 'TodaySalary', '今日工资', () => import('@/personal/records/wages/TodaySalary.vue')),
  screen('borrowing', 'IndependentBorrowing', '借钱', coming),
  screen('bookkeeping', 'IndependentBookkeeping', '记账', coming),
  screen('bookkeeping-categories', 'IndependentBookkeepingCategories', '分类管理', coming),
  screen('memo', 'IndependentMemo', '备忘', coming),
  screen('profile', 'Profile', '工作档案', () => import('@/personal/hub/profile/Profile.vue')),
  screen('wechat-bind', 'WechatBind', '微信集成', () => import('@/account/wechat-check/WechatBind.vue')),
  screen('supplier-payments', 'SupplierPayments', '供货货款', coming),
  screen('reports', 'IndependentReports', '月报表', () => import('@/personal/hub/reports/Reports.vue')),
  screen(
    'annual-report',
    'IndependentAnnualReport',
    '我的年度报表',
    () => import('@/personal/hub/annual-report/AnnualReport.vue'),
  ),
  screen('bill', 'BillPage', '账本', billPage),
  screen('outbox-pending', 'IndependentOutboxPending', '未入账单据', pendingWrites),
]

const factoryScreens = [
  screen(
    'dashboard',
    'BossDashboard',
    '工作台',
    () => import('@/factory/shell/dashboard/BossDashboard.vue'),
    dashboardAccess,
  ),
  screen(
    'all-functions',
    'FactoryAllFunctions',
    '全部功能',
    () => import('@/factory/shell/menu/AllFunctions.vue'),
    {
      factoryRole: ['boss', 'manager', 'director', 'admin', 'finance'],
    },
  ),
  screen('work', 'FactoryWork', '工作', workPage),
  screen('mine', 'FactoryMine', '我的', mineTab),
  screen(
    'settings',
    'BossSettings',
    '工厂设置',
    () => import('@/factory/shell/settings/BossSettings.vue'),
    bossOnly,
  ),
  screen(
    'master-data-import',
    'MasterDataImport',
    '主数据批量导入',
    () => import('@/factory/shell/import/MasterDataImport.vue'),
    bossOnly,
  ),
  screen('staff', 'StaffPage', '人员管理', coming, {
    factoryRole: ['boss', 'manager', 'director'],
    permissions: ['member_mgmt'],
    permissionsRequireRole: true,
  }),
  screen('staff/permissions', 'PermissionWorkbench', '角色与权限', coming, {
    permissions: ['permission.manage'],
  }),
  screen('staff/employees', 'StaffEmployee', '员工花名册', coming, bossOnly),
  screen('staff/groups', 'StaffGroup', '组织架构', coming, bossOnly),
  screen('staff/managers', 'StaffManager', '管理人员', coming, bossOnly),
  screen('roles', 'RoleManager', '角色管理', coming, { permissions: ['role.manage'] }),
  screen('role-packs', 'RolePacks', '职位权限包', coming, { permissions: ['permission.manage'] }),
  screen('purchases', 'BossPurchases', '采购管理', coming, { factoryRole: ['boss', 'director', 'finance'] }),
  screen('sales', 'BossSales', '销售管理', coming, { factoryRole: ['boss', 'director', 'finance'] }),
  screen(
    'worker-home',
    'WorkerHome',
    '报工',
    () => import('@/factory/worker/home/WorkerHome.vue'),
    workerHomeAccess,
  ),
  screen(
    'worker-records',
    'WorkerRecords',
    '产量流水',
    () => import('@/factory/worker/records/WorkerRecords.vue'),
    {
      factoryRole: ['worker', 'boss', 'manager', 'admin'],
    },
  ),
  screen(
    'worker-salary',
    'WorkerSalary',
    '我的工资',
    () => import('@/factory/worker/salary/WorkerSalary.vue'),
    {
      factoryRole: ['worker', 'boss', 'manager', 'admin'],
    },
  ),
  screen('worker-borrowing', 'WorkerBorrowingApply', '借支申请', coming, {
    factoryRole: ['worker'],
    showBack: true,
  }),
  screen('worker-attendance', 'WorkerAttendance', '打卡考勤', coming, { factoryRole: ['worker'] }),
  screen(
    'products',
    'FactoryProducts',
    '产品管理',
    () => import('@/factory/products/catalogue/FactoryProducts.vue'),
    { permissions: ['product.read'] },
  ),
  screen('salary-center', 'SalaryCenter', '工资中心', coming, {
    factoryRole: ['boss', 'manager', 'finance', 'director'],
  }),
  screen('other-income', 'OtherIncome', '其他收入', coming, { factoryRole: ['boss'], showBack: true }),
  screen('warehouse', 'BossWarehouse', '仓库管理', coming, { permissions: ['warehouse.read'] }),
  screen('tool-lending', 'ToolLending', '工具台账', coming, { permissions: ['warehouse.read'] }),
  screen('inventory', 'InventoryManage', '库存管理', coming, { permissions: ['warehouse.read'] }),
  screen('bom', 'BossBom', '物料配方', () => import('@/factory/products/bom/BomManage.vue'), bossOnly),
  screen(
    'recipe-estimate',
    'RecipeEstimate',
    '投料预估',
    () => import('@/factory/products/estimate/RecipeEstimate.vue'),
    bossOnly,
  ),
  screen(
    'recipe-correction',
    'RecipeCorrection',
    '配方用量修正',
    () => import('@/factory/products/correction/RecipeCorrection.vue'),
    {
      factoryRole: ['boss'],
      permissions: ['bom.manage'],
    },
  ),
  screen('production-card', 'ProductionCard', '生产卡', coming, bossOnly),
  screen('secondment', 'BossSecondment', '借调管理', coming, bossOnly),
  screen('exit', 'BossExit', '离职管理', coming, bossOnly),
  screen('attendance', 'BossAttendance', '考勤管理', coming, bossOnly),
  screen(
    'group-report',
    'GroupReport',
    '集体上报',
    () => import('@/factory/worker/group-report/GroupReport.vue'),
    {
      factoryRole: ['worker', 'boss', 'manager'],
      productionMode: 'active',
    },
  ),
  screen('quality', 'QualityManage', '品质管理', coming, { factoryRole: ['boss', 'director', 'inspector'] }),
  screen('quality-dashboard', 'QualityDashboard', '品质看板', coming, {
    factoryRole: ['boss', 'director', 'inspector'],
  }),
  screen('reports', 'ReportCenter', '报表', coming, {
    factoryRole: ['boss', 'director', 'admin', 'finance'],
  }),
  screen('annual-report', 'FactoryAnnualReport', '年度报表', coming, {
    permissions: ['factory.reports.view'],
  }),
  screen(
    'worker-annual',
    'WorkerAnnual',
    '我的年度报表',
    () => import('@/factory/worker/annual/WorkerAnnual.vue'),
    {
      factoryRole: ['worker', 'boss', 'manager', 'director', 'admin'],
    },
  ),
  screen('finance', 'FinanceHome', '财务中心', coming, { permissions: ['finance.report.view'] }),
  screen('finance/reports', 'FinanceReports', '财务报表', coming, { permissions: ['finance.report.view'] }),
  screen('finance/vouchers', 'FinanceVouchers', '会计凭证', coming, { permissions: ['finance.report.view'] }),
  screen('boss-finance', 'BossFinance', '老板经营中心', coming, { permissions: ['finance.report.view'] }),
  screen('traceability', 'SupplyChainTrace', '全链路追溯', coming, bossOnly),
  screen('bill', 'FactoryBill', '账本', billPage),
  screen('personal-bookkeeping', 'FactoryPersonalBookkeeping', '记账', coming, {
    factoryRole: ['worker', 'boss', 'manager', 'admin'],
    showBack: true,
  }),
  screen('personal-categories', 'FactoryPersonalCategories', '分类管理', coming, { showBack: true }),
  screen('progress-board', 'ProgressBoard', '产量看板', coming, bossOnly),
  screen('account-period', 'AccountPeriod', '账期管理', coming, {
    factoryRole: ['boss', 'manager', 'finance'],
  }),
  screen('settlement-reminders', 'SettlementReminders', '账款提醒', coming, {
    factoryRole: ['boss', 'manager', 'director', 'finance'],
  }),
  screen('suppliers', 'Suppliers', '供应商管理', coming, bossOnly),
  screen('supplier-invite-codes', 'SupplierInviteCodes', '供货商邀请码', coming, {
    factoryRole: ['boss'],
    showBack: true,
  }),
  screen('customers', 'FactoryCustomers', '客户管理', coming, bossOnly),
  screen('dispatch', 'BossDispatch', '派工工单', coming, {
    factoryRole: ['boss'],
    productionMode: 'dispatch',
  }),
  screen(
    'worker-dispatch',
    'WorkerDispatch',
    '我的工单',
    () => import('@/factory/worker/dispatch/WorkerDispatch.vue'),
    {
      factoryRole: ['worker'],
      productionMode: 'dispatch',
    },
  ),
  screen('ticket-print', 'TicketPrint', '工票打印', coming, bossOnly),
  screen(
    'shift-handover',
    'ShiftHandover',
    '交接班',
    () => import('@/factory/worker/handover/ShiftHandover.vue'),
    { factoryRole: ['worker', 'boss'] },
  ),
  screen('reputation', 'Reputation', '信誉体系', coming, bossOnly),
  screen(
    'group/:groupId',
    'TeamDashboard',
    '班组工作台',
    () => import('@/factory/worker/team/TeamDashboard.vue'),
    { showBack: true },
  ),
  screen('announce', 'AnnouncePage', '公告管理', () => import('@/factory/shell/announce/AnnouncePage.vue'), {
    factoryRole: ['boss', 'worker', 'manager', 'inspector', 'warehouse', 'finance'],
    showBack: true,
  }),
  screen('equipment', 'Equipment', '设备管理', coming, bossOnly),
  screen('contracts', 'ContractPage', '合同管理', coming, bossOnly),
  screen('scrap', 'ScrapManage', '废料管理', coming, bossOnly),
  screen('multi-warehouse', 'MultiWarehouse', '多仓库管理', coming, {
    factoryRole: ['boss'],
    showBack: true,
  }),
  screen(
    'audit-logs',
    'AuditLogs',
    '审计中心',
    () => import('@/factory/shell/audit/AuditLogs.vue'),
    bossOnly,
  ),
  screen('reconcile', 'Reconcile', '核验中心', coming, bossOnly),
  screen('salary-wizard', 'SalaryWizard', '工资设置向导', coming, bossOnly),
  screen('outbox-pending', 'OutboxPending', '未入账单据', pendingWrites, { showBack: true }),
  screen('borrowing', 'BossBorrowing', '借支管理', coming, { factoryRole: ['boss'], showBack: true }),
  screen('leave', 'BossLeave', '请假审批', coming, {
    factoryRole: ['boss', 'manager'],
    permissions: ['leave.approve', 'leave_approve'],
    permissionsRequireRole: true,
    showBack: true,
  }),
  screen('work-reports', 'WorkReports', '工作汇报', coming, {
    factoryRole: ['boss'],
    permissions: ['report.submit', 'report.read'],
    showBack: true,
  }),
  screen('bookkeeping', 'FactoryBookkeeping', '记账', coming, bossOnly),
  screen('bookkeeping/records', 'FactoryBookkeepingRecords', '流水', coming, bossOnly),
  screen('bookkeeping/stats', 'FactoryBookkeepingStats', '统计', coming, bossOnly),
  screen('bookkeeping/overview', 'FactoryBookkeepingOverview', '概览', coming, bossOnly),
  screen('bookkeeping/accounts', 'FactoryBookkeepingAccounts', '账户管理', coming, bossOnly),
  screen('bookkeeping/categories', 'FactoryBookkeepingCategories', '分类管理', coming, bossOnly),
  screen('bookkeeping/budgets', 'FactoryBookkeepingBudgets', '预算管理', coming, bossOnly),
  screen('memo', 'FactoryMemo', '备忘', coming),
]

const standaloneScreens = [
  screen(
    '/factory-history/:exitId',
    'FactoryHistory',
    '历史工厂数据',
    () => import('@/personal/hub/factory-history/FactoryHistory.vue'),
  ),
  screen('/bonus-manage', 'BonusManage', '奖金管理', coming),
  screen(
    '/account-security',
    'AccountSecurity',
    '账号与安全',
    () => import('@/account/security/AccountSecurity.vue'),
  ),
  screen('/devices', 'DeviceManage', '设备管理', () => import('@/account/devices/DeviceManage.vue')),
  screen(
    '/notifications',
    'Notifications',
    '消息中心',
    () => import('@/personal/hub/messages/Notifications.vue'),
  ),
  screen('/admin', 'AdminDashboard', '运营后台', coming, { adminOnly: true }),
  // A factory's people come here for their payslips; the personal pages would send them away.
  screen('/my-salary', 'MySalary', '我的工资', () => import('@/factory/worker/my-salary/MySalary.vue'), {
    standaloneNav: 'shell',
  }),
  screen('/family', 'FamilyLedger', '家庭总账本', coming, { standaloneNav: 'shell' }),
  screen('/promoter', 'PromoterCenter', '推广收益', coming, { standaloneNav: 'shell' }),
  screen('/promoter/team', 'PromoterTeam', '我的团队', coming),
  screen('/promoter/commissions', 'PromoterCommission', '佣金明细', coming),
  screen('/promoter/withdraw', 'PromoterWithdraw', '提现管理', coming),
  screen('/promoter/materials', 'PromoterMaterials', '推广工具箱', coming),
  screen('/enterprise', 'EnterpriseInfo', '企业版·私有部署', coming),
  screen('/login', 'IndependentLogin', '', () => import('@/account/login/IndependentLogin.vue'), {
    public: true,
  }),
  screen('/register', 'IndependentRegister', '', () => import('@/account/register/IndependentRegister.vue'), {
    public: true,
  }),
  screen('/invite', 'InviteLanding', '手机号验证邀请', () => import('@/account/invite/InviteLanding.vue'), {
    public: true,
  }),
  screen('/share', 'ShareLanding', 'Kelvra', () => import('@/account/share/ShareLanding.vue'), {
    public: true,
  }),
  screen(
    '/article/:slug',
    'ArticleLanding',
    '文章｜Kelvra',
    () => import('@/account/article/ArticleLanding.vue'),
    { public: true },
  ),
  screen('/agreement', 'Agreement', '用户协议与隐私政策', coming, { public: true }),
  screen('/about', 'About', '关于', coming, { public: true }),
  screen('/help', 'IndependentHelp', '', coming, { public: true }),
  screen('/feedback', 'IndependentFeedback', '', coming, { public: true }),
  screen('/tutorials', 'TutorialHub', '新手教学', coming, { public: true }),
  screen('/guide', 'IndependentGuide', '', coming, { public: true }),
  screen('/wecom/callback', 'WecomCallback', '身份验证', () => import('@/account/wecom/WecomCallback.vue'), {
    public: true,
  }),
  screen('/wecom-bind', 'WecomBind', '绑定企业微信', () => import('@/account/wecom/WecomBind.vue'), {
    public: true,
  }),
  screen('/download', 'DownloadPage', '下载Kelvra', () => import('@/account/download/DownloadPage.vue'), {
    public: true,
  }),
]

/** Earlier addresses and retired pages: printed codes, bookmarks and old messages still lead somewhere. */
const movedAddresses: Record<string, string> = {
  '/tarvik': '/home',
  '/tarvik/templates': '/home',
  '/project-manage': '/records',
  '/private-work': '/records',
  '/dashboard': '/reports',
  '/expense': '/bookkeeping',
  '/factory/tarvik': '/factory/worker-home',
  '/factory/tarvik/templates': '/factory/worker-home',
  '/factory/boss-reports': '/factory/reports',
  '/factory/reports-center': '/factory/reports',
  '/factory/salary-report': '/factory/reports?group=production&tab=salary',
  '/factory/process-flow': '/factory/products',
  '/factory/bookkeeping/receivables': '/factory/account-period',
  '/factory/bookkeeping/payables': '/factory/account-period',
  '/factory/bookkeeping/reports': '/factory/reports',
  '/id-select': '/home',
  '/id-celebrate': '/home',
  '/voice-guide': '/home',
  '/voice-form': '/home',
  '/ai': '/home',
  '/factory/worker/staff': '/factory/staff',
  '/factory/worker/attendance': '/factory/attendance',
  '/factory/worker/salary': '/factory/salary-center',
  '/factory/worker/home': '/factory/worker-home',
  '/factory/worker/records': '/factory/worker-records',
  '/factory/salary': '/factory/salary-center',
  '/factory/product': '/factory/products',
  '/factory/production': '/factory/progress-board',
  '/factory/orders': '/factory/dispatch',
  '/factory/mall': '/home',
  '/factory/invite': '/home',
  '/factory/ticket': '/factory/ticket-print',
  '/factory/profit': '/factory/reports?group=finance&tab=profit',
  '/factory/audit': '/factory/audit-logs',
  '/factory/verify': '/factory/reconcile',
}

export const appRoutes: RouteRecordRaw[] = [
  {
    path: '/',
    component: () => import('../frame/WorkerLayout.vue'),
    redirect: '/home',
    meta: { role: 'independent' },
    children: personalScreens,
  },
  {
    path: '/factory',
    component: () => import('@/factory/shell/frame/FactoryLayout.vue'),
    redirect: '/factory/dashboard',
    meta: { role: 'factory', transition: 'slide-right' },
    children: factoryScreens,
  },
  ...standaloneScreens,
  ...Object.entries(movedAddresses).map(([path, redirect]) => ({ path, redirect })),
  { path: '/admin/errors', name: 'AdminErrors', redirect: '/admin?tab=errors' },
  { path: '/:elsewhere(.*)*', redirect: '/home' },
]
