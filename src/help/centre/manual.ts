/** The kinds of users for whom the short manual is written. */
export type Reader = 'personal' | 'worker' | 'boss'

/**
 * One block of the short manual, shown in the order of its list in `MANUAL`. Names of buttons,
 * tabs and pages stand in curly quotation marks, because `helpTexts.spec.ts` takes each quoted
 * name from the source and looks for it in the code of the screens. A quoted path is split at its
 * spaced arrows and each part is looked up alone. Spaces inside a name count, so it must be
 * written just as the screen has it.
 */
interface ManualSection {
  /**
   * Unique only within the list of one kind of user: all three lists start with the same title. It
   * has no quotation marks, so the test doesn't compare it with the screens.
   */
  title: string
  /** One paragraph, or steps that are joined by arrows. */
  text: string
  /**
   * `file` is a bare file name in `public/screenshots`, without a path. The test compares the
   * sorted names with that folder, so a missing file, an unused file or a picture used twice makes
   * it fail. The list may be empty, as in the section about page layout, or hold several pictures,
   * as in the one about the wage wizard, which has three.
   */
  pictures: { file: string; shows: string }[]
  /** Whether the section shows the tabs at the bottom of the application. */
  tabs?: boolean
}

/**
 * Both arguments are strings, so the compiler accepts them in the wrong order. The file name comes
 * first.
 */
const picture = (file: string, shows: string) => ({ file, shows })

/** The tabs that choose the kind of user. */
export const READERS: { value: Reader; label: string; accessibleName: string }[] = [
  { value: 'personal', label: '🧑 个人用户', accessibleName: '切换到个人用户视图' },
  { value: 'worker', label: '👷 工厂员工', accessibleName: '切换到工厂员工视图' },
  { value: 'boss', label: '👔 工厂老板', accessibleName: '切换到工厂老板视图' },
]

/** The sections of the short manual for each kind of user. */
export const MANUAL: Record<Reader, ManualSection[]> = {
  personal: [
    {
      title: '🚀 快速开始',
      text: '注册登录 → 在“记工”页点“记 工” → 到“账本”看总账 → 花了钱在“记账”里记一笔',
      pictures: [picture('03-home.png', '记工首页')],
    },
    {
      title: '📱 页面布局',
      text: '底部的入口一直都在：“记工”每天用，“账本”看钱，“我的”做设置。',
      pictures: [],
      tabs: true,
    },
    {
      title: '✍️ 手动记工',
      text: '点“记 工” → 选择产品 → 填数量 → 提交。以前记的都在“记工流水”里，可以修改和删除。',
      pictures: [picture('06-records.png', '记工流水')],
    },
    {
      title: '📒 记账',
      text: '点“记一笔”，选收入或支出，再选分类、填金额。工资由记工自动汇总，不用再记一遍。',
      pictures: [picture('09-bookkeeping-overview.png', '个人记账')],
    },
  ],
  worker: [
    {
      title: '🚀 快速开始',
      text: '注册登录 → 用老板给的邀请码加入工厂 → 在首页点“报 工” → 到“工资明细”看工资',
      pictures: [picture('28-worker-home.png', '员工首页')],
    },
    {
      title: '🔨 报工',
      text: '选择产品 → 填数量 → 核对预计金额 → 提交报工。只报合格的数量，工资按您的工价档位自动计算；次品由老板用“代填产量”登记。',
      pictures: [picture('29-worker-work.png', '报工页面')],
    },
    {
      title: '💰 看工资',
      text: '“工资明细”里有本月每天的工资、其他收入和扣款；老板生成工资单后，估算换成正式金额。',
      pictures: [picture('31-worker-salary.png', '工资明细')],
    },
    {
      title: '⏰ 打卡',
      text: '在“打卡考勤”里点“上班打卡”和“下班打卡”。迟到和早退会当天记下来。',
      pictures: [picture('32-worker-attendance.png', '打卡考勤')],
    },
    {
      title: '🔄 交接班',
      text: '下班前写清产量、设备情况和要交代的事，接班的人打开就能看到。',
      pictures: [picture('34-shift-handover.png', '交接班')],
    },
    {
      title: '📢 公告',
      text: '老板发布的通知在“更多功能 → 公告”里，点开就能看全文。',
      pictures: [picture('36-announce.png', '公告')],
    },
  ],
  boss: [
    {
      title: '🚀 快速开始',
      text: '创建工厂 → 邀请员工 → 添加产品，填好单价 → 让员工试报一次 → 在“工资中心 → 报表”里生成工资单',
      pictures: [picture('39-salary-center.png', '工资中心')],
    },
    {
      title: '🧭 工资设置向导',
      text: '不同的人工价不同时，在“工资中心”点“教程”：选产品 → 建立工价档位 → 填每个产品的单价 → 把员工绑定到档位',
      pictures: [
        picture('40-wizard-step1.png', '向导：选择产品'),
        picture('41-wizard-step3.png', '向导：填写单价'),
        picture('42-wizard-step5.png', '向导：绑定员工'),
      ],
    },
    {
      title: '👥 人员管理',
      text: '点“邀请员工入厂”发邀请码。“员工花名册”管在职和离职，“组织架构”管车间和班组，“角色与权限”决定谁能看什么、做什么。',
      pictures: [picture('43-staff.png', '人员管理')],
    },
    {
      title: '📦 产品和配方',
      text: '在“产品管理”点“新增产品”，填名称、单位和单价。填了配方，员工报工时自动扣料、入库。',
      pictures: [picture('47-products.png', '产品管理')],
    },
    {
      title: '🛒 采购和销售',
      text: '在“采购管理”录入采购，原料自动入库；在“销售管理”录入销售，成品自动出库。赊账的单据进入“账期管理”，客户和供应商各有台账。',
      pictures: [picture('49-purchases.png', '采购')],
    },
    {
      title: '🏬 仓库',
      text: '入库和出库在“库存管理”里办，物料和缺货预警在“仓库管理”里看。有几个仓库的，在“多仓库管理”里调拨。',
      pictures: [picture('53-warehouse.png', '仓库管理')],
    },
    {
      title: '🏭 生产和质量',
      text: '“产量看板”看进度，“产量流水”里是每一笔报工，报错的在那里删除，“品质管理”记录检验结果。按工单派活的，先在“工厂设置”里改成派工模式。',
      pictures: [],
    },
    {
      title: '📊 报表和审计',
      text: '“经营报表”按月汇总产量、工资、销售、采购、利润和库存，可以导出；谁改了什么，“审计中心”里都有。',
      pictures: [picture('60-report-center.png', '报表中心')],
    },
    {
      title: '🧰 其他管理',
      text: '设备、废料、劳动合同、信誉、账期、公告和工厂设置，都在工作台下方的菜单里。',
      pictures: [picture('69-equipment.png', '设备台账')],
    },
  ],
}
