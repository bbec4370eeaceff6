import type { RouteMeta, RouteRecordRaw } from 'vue-router'
import { dashboardAccess, PAGE_RIGHTS, workerHomeAccess } from './access'
import { screensOf, screen, withFramePreload } from './screen'

const records = screensOf(() => import('@/personal/records/screens'))
const hub = screensOf(() => import('@/personal/hub/screens'))
const ledgers = screensOf(() => import('@/personal/ledgers/screens'))
const office = screensOf(() => import('@/factory/office/screens'))
const people = screensOf(() => import('@/factory/people/screens'))
const pay = screensOf(() => import('@/factory/pay/screens'))
const products = screensOf(() => import('@/factory/products/screens'))
const work = screensOf(() => import('@/factory/work/screens'))
const stock = screensOf(() => import('@/factory/stock/screens'))
const trade = screensOf(() => import('@/factory/trade/screens'))
const books = screensOf(() => import('@/factory/books/screens'))
const reports = screensOf(() => import('@/factory/reports/screens'))
const worker = screensOf(() => import('@/factory/worker/screens'))
const account = screensOf(() => import('@/account/screens'))
const help = screensOf(() => import('@/help/screens'))
const operators = screensOf(() => import('@/console/screens'))

/** The list of unsent writes. Users open it when there is no connection, so it is loaded in advance. */
export const loadPendingWritesPage = () => import('../outbox-pending/OutboxPending.vue')

/** The factory's menu as a page. */
const allFunctions = () => import('@/factory/shell/menu/AllFunctions.vue')

/** Frame of signed-in pages that belong to neither layout. */
export const loadStandaloneFrame = () => import('../frame/StandaloneAppShell.vue')

const bossOnly: RouteMeta = { factoryRole: ['boss'] }

const personalScreens = [
  records('home', 'IndependentHome', '报工'),
  records('work', 'WorkPage', '工作'),
  records('records', 'IndependentRecords', '记录'),
  records('freeman-record', 'FreemanRecord', '自由人记工'),
  records('attendance', 'IndependentAttendance', '打卡月结'),
  records('payments', 'IndependentPayments', '结算收款'),
  hub('mine', 'IndependentMine', '我的'),
  records('product-manage', 'IndependentProductManage', '产品管理'),
  records('workplace-manage', 'IndependentWorkPlaceManage', '工地档案'),
  records('record-recycle', 'IndependentRecordRecycle', '回收站'),
  records('today-production', 'TodayProduction', '今日产量'),
  records('today-salary', 'TodaySalary', '今日工资'),
  ledgers('borrowing', 'IndependentBorrowing', '借钱'),
  ledgers('bookkeeping', 'IndependentBookkeeping', '记账'),
  ledgers('bookkeeping-categories', 'IndependentBookkeepingCategories', '分类管理'),
  ledgers('memo', 'IndependentMemo', '备忘'),
  hub('profile', 'Profile', '工作档案'),
  account('wechat-bind', 'WechatBind', '微信集成'),
  ledgers('supplier-payments', 'SupplierPayments', '供货货款'),
  hub('reports', 'IndependentReports', '月报表'),
  hub('annual-report', 'IndependentAnnualReport', '我的年度报表'),
  hub('bill', 'BillPage', '账本'),
  screen('outbox-pending', 'IndependentOutboxPending', '未入账单据', loadPendingWritesPage),
]

const factoryScreens = [
  office('dashboard', 'BossDashboard', '工作台', dashboardAccess),
  screen('all-functions', 'FactoryAllFunctions', '全部功能', allFunctions, {
    factoryRole: ['boss', 'manager', 'director', 'admin', 'finance'],
  }),
  records('work', 'FactoryWork', '工作'),
  hub('mine', 'FactoryMine', '我的'),
  office('settings', 'BossSettings', '工厂设置', bossOnly),
  office('master-data-import', 'MasterDataImport', '主数据批量导入', bossOnly),
  people('staff', 'StaffPage', '人员管理', bossOnly),
  people('staff/permissions', 'PermissionWorkbench', '角色与权限', bossOnly),
  people('staff/employees', 'StaffEmployee', '员工花名册', bossOnly),
  people('staff/groups', 'StaffGroup', '组织架构', bossOnly),
  people('staff/managers', 'StaffManager', '管理人员', bossOnly),
  people('roles', 'RoleManager', '角色管理', bossOnly),
  people('role-packs', 'RolePacks', '职位权限包', bossOnly),
  trade('purchases', 'BossPurchases', '采购管理', { factoryRole: ['boss', 'director', 'finance'] }),
  trade('sales', 'BossSales', '销售管理', { factoryRole: ['boss', 'director', 'finance'] }),
  worker('worker-home', 'WorkerHome', '报工', workerHomeAccess),
  worker('worker-records', 'WorkerRecords', '产量流水', {
    factoryRole: ['worker', 'boss', 'manager', 'admin'],
  }),
  worker('worker-salary', 'WorkerSalary', '我的工资', {
    factoryRole: ['worker', 'boss', 'manager', 'admin'],
  }),
  worker('worker-borrowing', 'WorkerBorrowingApply', '借支申请', {
    factoryRole: ['worker'],
    showBack: true,
  }),
  worker('worker-attendance', 'WorkerAttendance', '打卡考勤', { factoryRole: ['worker'] }),
  products('products', 'FactoryProducts', '产品管理', bossOnly),
  pay('salary-center', 'SalaryCenter', '工资中心', {
    factoryRole: ['boss', 'manager', 'finance', 'director'],
  }),
  pay('other-income', 'OtherIncome', '其他收入', { factoryRole: ['boss'], showBack: true }),
  stock('warehouse', 'BossWarehouse', '仓库管理', bossOnly),
  stock('tool-lending', 'ToolLending', '工具台账', bossOnly),
  stock('inventory', 'InventoryManage', '库存管理', bossOnly),
  products('bom', 'BossBom', '物料配方', bossOnly),
  products('recipe-estimate', 'RecipeEstimate', '投料预估', bossOnly),
  products('recipe-correction', 'RecipeCorrection', '配方用量修正', bossOnly),
  work('production-card', 'ProductionCard', '生产卡', bossOnly),
  people('secondment', 'BossSecondment', '借调管理', bossOnly),
  people('exit', 'BossExit', '离职管理', bossOnly),
  people('attendance', 'BossAttendance', '考勤管理', bossOnly),
  worker('group-report', 'GroupReport', '集体上报', {
    factoryRole: ['worker', 'boss', 'manager'],
    productionMode: 'active',
  }),
  work('quality', 'QualityManage', '品质管理', { factoryRole: ['boss', 'director', 'inspector'] }),
  work('quality-dashboard', 'QualityDashboard', '品质看板', {
    factoryRole: ['boss', 'director', 'inspector'],
  }),
  reports('reports', 'ReportCenter', '报表', {
    factoryRole: ['boss', 'director', 'admin', 'finance'],
    wholeFactory: 'people',
  }),
  reports('annual-report', 'FactoryAnnualReport', '年度报表', { ...bossOnly, wholeFactory: 'people' }),
  worker('worker-annual', 'WorkerAnnual', '我的年度报表', {
    factoryRole: ['worker', 'boss', 'manager', 'director', 'admin'],
  }),
  books('finance', 'FinanceHome', '财务中心', bossOnly),
  books('finance/reports', 'FinanceReports', '财务报表', bossOnly),
  books('finance/vouchers', 'FinanceVouchers', '会计凭证', bossOnly),
  books('boss-finance', 'BossFinance', '老板经营中心', bossOnly),
  stock('traceability', 'SupplyChainTrace', '全链路追溯', bossOnly),
  hub('bill', 'FactoryBill', '账本'),
  ledgers('personal-bookkeeping', 'FactoryPersonalBookkeeping', '记账', {
    factoryRole: ['worker', 'boss', 'manager', 'admin'],
    showBack: true,
  }),
  ledgers('personal-categories', 'FactoryPersonalCategories', '分类管理', { showBack: true }),
  work('progress-board', 'ProgressBoard', '产量看板', bossOnly),
  trade('account-period', 'AccountPeriod', '账期管理', {
    factoryRole: ['boss', 'manager', 'finance'],
    wholeFactory: 'money',
  }),
  trade('settlement-reminders', 'SettlementReminders', '账款提醒', {
    factoryRole: ['boss', 'manager', 'director', 'finance'],
    wholeFactory: 'money',
  }),
  trade('suppliers', 'Suppliers', '供应商管理', bossOnly),
  trade('supplier-invite-codes', 'SupplierInviteCodes', '供货商邀请码', {
    factoryRole: ['boss'],
    showBack: true,
  }),
  trade('customers', 'FactoryCustomers', '客户管理', bossOnly),
  work('dispatch', 'BossDispatch', '派工工单', {
    factoryRole: ['boss'],
    productionMode: 'dispatch',
  }),
  worker('worker-dispatch', 'WorkerDispatch', '我的工单', {
    factoryRole: ['worker'],
    productionMode: 'dispatch',
  }),
  work('ticket-print', 'TicketPrint', '工票打印', bossOnly),
  worker('shift-handover', 'ShiftHandover', '交接班', { factoryRole: ['worker', 'boss'] }),
  people('reputation', 'Reputation', '信誉体系', bossOnly),
  worker('group/:groupId', 'TeamDashboard', '班组工作台', { showBack: true }),
  office('announce', 'AnnouncePage', '公告管理', {
    factoryRole: ['boss', 'worker', 'manager', 'director', 'admin', 'inspector', 'warehouse', 'finance'],
    showBack: true,
  }),
  stock('equipment', 'Equipment', '设备管理', bossOnly),
  people('contracts', 'ContractPage', '合同管理', bossOnly),
  stock('scrap', 'ScrapManage', '废料管理', bossOnly),
  stock('multi-warehouse', 'MultiWarehouse', '多仓库管理', {
    factoryRole: ['boss'],
    showBack: true,
  }),
  office('audit-logs', 'AuditLogs', '审计中心', bossOnly),
  books('reconcile', 'Reconcile', '核验中心', bossOnly),
  pay('salary-wizard', 'SalaryWizard', '工资设置向导', bossOnly),
  screen('outbox-pending', 'OutboxPending', '未入账单据', loadPendingWritesPage, { showBack: true }),
  pay('borrowing', 'BossBorrowing', '借支管理', { factoryRole: ['boss'], showBack: true }),
  people('leave', 'BossLeave', '请假审批', {
    factoryRole: ['boss'],
    showBack: true,
  }),
  people('work-reports', 'WorkReports', '工作汇报', {
    factoryRole: ['boss'],
    showBack: true,
  }),
  books('bookkeeping', 'FactoryBookkeeping', '记账', bossOnly),
  books('bookkeeping/records', 'FactoryBookkeepingRecords', '流水', bossOnly),
  books('bookkeeping/stats', 'FactoryBookkeepingStats', '统计', bossOnly),
  books('bookkeeping/overview', 'FactoryBookkeepingOverview', '概览', bossOnly),
  books('bookkeeping/accounts', 'FactoryBookkeepingAccounts', '账户管理', bossOnly),
  ledgers('bookkeeping/categories', 'FactoryBookkeepingCategories', '分类管理', bossOnly),
  books('bookkeeping/budgets', 'FactoryBookkeepingBudgets', '预算管理', bossOnly),
  ledgers('memo', 'FactoryMemo', '备忘'),
]

/** Adds the rights that open a page, from the table of rights. */
const withRights = <Row extends { path: string; meta: RouteMeta }>(row: Row): Row => ({
  ...row,
  meta: { ...row.meta, permissions: PAGE_RIGHTS.opening[row.path], own: PAGE_RIGHTS.own[row.path] },
})

const standaloneScreens = [
  hub('/factory-history/:exitId', 'FactoryHistory', '历史工厂数据'),
  ledgers('/bonus-manage', 'BonusManage', '奖金管理'),
  account('/account-security', 'AccountSecurity', '账号与安全'),
  account('/devices', 'DeviceManage', '设备管理'),
  hub('/notifications', 'Notifications', '消息中心'),
  operators('/admin', 'AdminDashboard', '运营后台', { adminOnly: true }),
  // Not among the personal pages, because those redirect factory members, who open their payslips here.
  worker('/my-salary', 'MySalary', '我的工资', {
    standaloneNav: 'shell',
  }),
  ledgers('/family', 'FamilyLedger', '家庭总账本', { standaloneNav: 'shell' }),
  operators('/promoter', 'PromoterCenter', '推广收益', { standaloneNav: 'shell' }),
  operators('/promoter/team', 'PromoterTeam', '我的团队'),
  operators('/promoter/commissions', 'PromoterCommission', '佣金明细'),
  operators('/promoter/withdraw', 'PromoterWithdraw', '提现管理'),
  operators('/promoter/materials', 'PromoterMaterials', '推广工具箱'),
  help('/enterprise', 'EnterpriseInfo', '企业版·私有部署'),
  account('/login', 'IndependentLogin', '', {
    public: true,
  }),
  account('/register', 'IndependentRegister', '', {
    public: true,
  }),
  account('/invite', 'InviteLanding', '手机号验证邀请', {
    public: true,
  }),
  account('/share', 'ShareLanding', 'Kelvra', {
    public: true,
  }),
  account('/article/:slug', 'ArticleLanding', '文章｜Kelvra', { public: true }),
  help('/agreement', 'Agreement', '用户协议与隐私政策', { public: true }),
  help('/about', 'About', '关于', { public: true }),
  help('/help', 'IndependentHelp', '', { public: true }),
  help('/feedback', 'IndependentFeedback', '', { public: true }),
  help('/tutorials', 'TutorialHub', '新手教学', { public: true }),
  help('/guide', 'IndependentGuide', '', { public: true }),
  account('/wecom/callback', 'WecomCallback', '身份验证', {
    public: true,
  }),
  account('/wecom-bind', 'WecomBind', '绑定企业微信', {
    public: true,
  }),
  account('/download', 'DownloadPage', '下载Kelvra', {
    public: true,
  }),
]

/** Redirects from former addresses, which printed codes, bookmarks and old messages still contain. */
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
    children: factoryScreens.map(withRights),
  },
  ...standaloneScreens.map((row) => (row.meta.public ? row : withFramePreload(row, loadStandaloneFrame))),
  ...Object.entries(movedAddresses).map(([path, redirect]) => ({ path, redirect })),
  { path: '/admin/errors', name: 'AdminErrors', redirect: '/admin?tab=errors' },
  { path: '/:elsewhere(.*)*', redirect: '/home' },
]
