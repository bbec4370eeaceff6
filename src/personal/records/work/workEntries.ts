/** A link on the page 工作. */
export interface WorkbenchEntry {
  label: string
  to: string
}

const entries = (table: Record<string, string>): WorkbenchEntry[] =>
  Object.entries(table).map(([label, to]) => ({ label, to }))

interface PrimaryTask {
  task: string
  to: string
  hint: string
}

/** The first task of the day for each role. The hint says what to do if something goes wrong. */
export const ROLE_PRIMARY_TASKS: Record<string, PrimaryTask> = {
  boss: {
    task: '经营总览',
    to: '/factory/dashboard',
    hint: '部分数据可能暂不可用：请先看异常与待办，缺失项不会被当作 0，稍后重试即可。',
  },
  director: {
    task: '生产与交付',
    to: '/factory/reports?group=production',
    hint: '异常或失败多因产量/品质/交付未回填：请先核对三项状态，再进入业务处理。',
  },
  admin: {
    task: '工厂管理',
    to: '/factory/dashboard',
    hint: '管理操作被拒绝时：请核对权限与工厂配置，再执行变更，不要用隐藏入口绕过校验。',
  },
  manager: {
    task: '人员与生产',
    to: '/factory/worker-salary',
    hint: '审批/工资受影响时：请核对考勤、请假和报工来源，缺项补录后再继续。',
  },
  worker: {
    task: '今日报工',
    to: '/factory/worker-home',
    hint: '入账可能未完成：请查看失败原因，网络恢复后从待同步列表重试，勿重复提交。',
  },
  inspector: {
    task: '品质检验',
    to: '/factory/quality',
    hint: '检验未通过会阻塞流转：请先补齐检验与不良品结果，再放行。',
  },
  warehouse: {
    task: '库存处理',
    to: '/factory/inventory',
    hint: '库存调整被拒：请先确认仓库范围与库存流水，再提交，避免超量/跨仓。',
  },
  finance: {
    task: '账款与工资核对',
    to: '/factory/reports?group=finance',
    hint: '金额不一致时：请核对原单与状态，禁止把失败当作成功，也不得据此支付。',
  },
}
/** The first task of the day for a role; that of a worker if the role is unknown. */
export const primaryTaskForRole = (role?: string | null): PrimaryTask =>
  ROLE_PRIMARY_TASKS[role ?? ''] ?? ROLE_PRIMARY_TASKS.worker!

/** Links for the boss and the office. The page leaves out those that the user may not open. */
export const BOSS_QUICK_ENTRIES = entries({
  人员管理: '/factory/staff',
  配方: '/factory/bom',
  仓储管理: '/factory/warehouse',
  品质管理: '/factory/quality',
  采购管理: '/factory/purchases',
  销售管理: '/factory/sales',
  经营报表: '/factory/reports',
  产品管理: '/factory/products',
  工厂设置: '/factory/settings',
})

/** Further links for the boss and the office, in groups that can be folded. */
export const BOSS_MENU_GROUPS = [
  {
    key: 'hr-salary',
    title: '人员与工资',
    isOpen: true,
    entries: entries({
      人员管理: '/factory/staff',
      组织架构: '/factory/staff/groups',
      角色管理: '/factory/roles',
      工资中心: '/factory/salary-center',
      其他收入: '/factory/other-income',
      考勤管理: '/factory/attendance',
      借支管理: '/factory/borrowing',
      请假审批: '/factory/leave',
      借调管理: '/factory/secondment',
      离职管理: '/factory/exit',
      信誉体系: '/factory/reputation',
    }),
  },
  {
    key: 'production',
    title: '生产管理',
    isOpen: true,
    entries: entries({
      配方: '/factory/bom',
      产量看板: '/factory/progress-board',
      品质管理: '/factory/quality',
      品质看板: '/factory/quality-dashboard',
      仓库管理: '/factory/warehouse',
      工具台账: '/factory/tool-lending',
      多仓库管理: '/factory/multi-warehouse',
      工票打印: '/factory/ticket-print',
      废料管理: '/factory/scrap',
      交接班: '/factory/shift-handover',
    }),
  },
  {
    key: 'trade-report',
    title: '往来与报表',
    isOpen: false,
    entries: entries({
      采购管理: '/factory/purchases',
      销售管理: '/factory/sales',
      经营报表: '/factory/reports',
      公告推送: '/factory/announce',
      账期管理: '/factory/account-period',
      供应商管理: '/factory/suppliers',
      供货商邀请码: '/factory/supplier-invite-codes',
      客户管理: '/factory/customers',
    }),
  },
  {
    key: 'settings-other',
    title: '设置与其他',
    isOpen: false,
    entries: entries({
      派工工单: '/factory/dispatch',
      设备管理: '/factory/equipment',
      合同管理: '/factory/contracts',
      审计中心: '/factory/audit-logs',
      核验中心: '/factory/reconcile',
      库存管理: '/factory/inventory',
      备忘录: '/factory/memo',
      工厂设置: '/factory/settings',
    }),
  },
]

const REPORT = entries({ 上报产量: '/factory/worker-home' })
const GROUP_REPORT = entries({ 集体上报: '/factory/group-report' })
const WORKER_COMMON = entries({
  打卡考勤: '/factory/worker-attendance',
  我的工资: '/factory/worker-salary',
  借支申请: '/factory/worker-borrowing',
})

/** A worker's links. In factories with work orders, output is reported through the orders. */
export const workerEntries = (isDispatch: boolean) =>
  isDispatch
    ? [...entries({ 我的工单: '/factory/worker-dispatch' }), ...WORKER_COMMON]
    : [...REPORT, ...WORKER_COMMON, ...GROUP_REPORT]

/** Links to the user's own records. Sites and bonuses are only for users without a factory. */
export const personalEntries = (hasFactory: boolean) =>
  entries({
    工资统计: '/today-salary',
    报工: '/home',
    备忘: hasFactory ? '/factory/memo' : '/memo',
    档案: '/profile',
    ...(hasFactory ? {} : { 工地: '/workplace-manage', 奖金: '/bonus-manage' }),
  })
