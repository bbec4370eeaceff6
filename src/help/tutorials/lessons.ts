/** The texts of the tutorials, by the service's keys for steps and actions. */

/** Titles of steps. All others are in `BOSS_FOLLOW_UPS` and `ROLE_FOLLOW_UPS`. */
export const TUTORIAL_STEP_LABELS: Record<string, string> = {
  welcome: '了解教学方式',
  'pick-work-mode': '选择记工方式',
  'create-personal-product': '添加个人产品',
  'open-personal-record': '开始个人记工',
  'factory-ready': '确认工厂基础信息',
  'create-product': '添加第一个产品',
  'build-product-template': '建立产品和配方模板',
  'configure-product-structure': '添加材料和产品结构',
  'assign-product-workflow': '把产品分配给班组',
  'generate-employee-invite': '邀请员工加入工厂',
  'create-warehouse': '建立一个仓库',
  'create-raw-material': '添加第一种原材料',
  'purchase-raw-material': '采购并入库原材料',
  'configure-organization': '建立车间和班组',
  'confirm-employee-binding': '确认员工加入并分配',
  'review-production-results': '查看生产进度和工资',
  'review-management-reports': '查看经营报表',
  'submit-work-record': '提交第一次报工',
  'record-delivery': '记录第一次送货',
  'view-my-products': '查看我的岗位和可报产品',
  'warehouse-ready': '确认仓库已就绪',
  'review-inventory': '查看库存',
  'record-stock-move': '完成一次入库或出库',
  'arap-ready': '确认账款已就绪',
  'review-arap': '查看应收或应付',
  'record-settlement': '登记一次收款或付款',
  'team-ready': '确认班组和员工',
  'review-work-report': '查看工作汇报',
  'handle-approval': '处理一次审批',
  'supplier-ready': '确认供应商已就绪',
}

/**
 * The texts for one action. Actions have keys of their own, different from those of the steps: the
 * step `create-product` goes with the action `factory.product.create`. Both kinds of key come from
 * the service, so renaming one here only cuts the link to its text.
 */
interface TutorialAction {
  /**
   * Says what to do and what it is good for, in words for people who don't know the application.
   * Names in quotation marks are those of buttons and pages, so they have to change when the
   * screens do. `helpTexts.spec.ts` doesn't read this file and won't notice a difference.
   */
  description: string
  /** The hint for the step, such as when it counts as completed, or what to do after a failed save. */
  recovery: string
}
/**
 * The guide for one role. The table below has one for each of the seven roles that `SCOPE_ROLES`
 * in `catalog.ts` accepts. A role added there needs an entry here too: the table is typed with
 * plain strings as keys, so the compiler doesn't report a missing one, and a lookup gives
 * `undefined`.
 */
interface TutorialRoleGuide {
  /**
   * Introduces the tutorial as a whole, whereas the `description` of an action is about a single
   * step.
   */
  description: string
  /** The hint for steps that have none of their own. */
  boundary: string
  /**
   * Looked up by action, so the order of the entries has no effect on the order of the steps. Not
   * every step has an entry: the boss's follow-ups include a first sale, but no action here is
   * about sales. Code that reads this must expect `undefined`.
   */
  actions: Record<string, TutorialAction>
}

/**
 * All seven roles share this text, so a change shows up in each tutorial. It tells users that what
 * they confirm is saved as real data. That fits `sectionOf`, which offers forms and regular pages
 * only in live sessions; keep the two in step.
 */
const BOUNDARY =
  '这里是教学。您确认保存后，填写的内容会写入当前账号、工厂或合作关系的真实业务；做完一步，系统核对后自动记下进度。'

/**
 * Keeps the table short. Both arguments are strings, so the compiler can't tell if they are
 * swapped: first what to do, then the hint.
 */
const action = (description: string, recovery: string): TutorialAction => ({ description, recovery })

/** For each role, the introduction to its tutorial and the texts for each action. */
export const TUTORIAL_ROLE_GUIDES: Record<string, TutorialRoleGuide> = {
  freelancer: {
    description: '了解适合个人的记工方式，做好以后要用的基本设置。',
    boundary: BOUNDARY,
    actions: {
      'tutorial.welcome': action(
        '先看看这次教学包括哪些步骤，按什么顺序做，进度怎样保存。',
        '中途离开也不要紧，回来还是接着这一步。',
      ),
      'personal.work_mode.set': action(
        '按个数、按天、按小时还是按月，选一种最接近您平时拿钱的方式。',
        '以后想换，到“我的 → 账号信息 → 薪资方式”里改。',
      ),
      'personal.product.create': action(
        '填写产品的名称、单位和单价，以后记工时直接选它。',
        '单价还不知道的可以空着，记工以前在“产品管理”里补上。',
      ),
      'personal.record.start': action(
        '打开个人记工，填写您的第一笔真实记录。',
        '记完回到这里，点“确认我已完成”。',
      ),
    },
  },
  boss: {
    description: '在当前工厂里做好基础准备，并学会管理产品。',
    boundary: BOUNDARY,
    actions: {
      'factory.ensure': action(
        '先请人进来，再添产品、定工价；有人报了工，工资就出来了。仓库和配方放在后面，用不上可以跳过。',
        '看明白了就往下走。',
      ),
      'factory.product.create': action(
        '产品有名称和单位，员工报工、算工资、管库存都用它。',
        '已经有产品的，点下面步骤里的“完成此步”。默认单价是给员工的工价，按您填的单位算。',
      ),
      'factory.product.template.apply': action(
        '选一个接近您这一行的模板，产品和基础料清单会写入工厂，以后可以修改。',
        '已经有的同名产品和配方不会重复添加。',
      ),
      'factory.employee.invite.generate': action(
        '生成一个限时有效的邀请码，员工在自己的账号里输入，就能加入工厂。',
        '过期了，回来再生成一个就行。',
      ),
      'factory.warehouse.create': action(
        '填写仓库的名称和类型，以后的物料和库存都记在里面。',
        '不管库存的工厂，可以跳过这一步。',
      ),
      'factory.product.structure.configure': action(
        '配方就是产品的材料清单。打开配方页，填写材料、规格、单位和用量，再回到这里。',
        '填好一份配方就算完成；不用配方的工厂，可以跳过。',
      ),
      'factory.product.workflow.assign': action(
        '一个产品一份配方。把产品分配给岗位或班组，员工才会在正确的范围里报工。',
        '给一个班组选好产品就算完成；没有班组的工厂，可以跳过。',
      ),
      'factory.product.price.configure': action(
        '给产品定好工价，报工才能算出工资。不同的人工价不同，就在“工价台”里分等级定。',
        '至少一个产品的工价大于 0，就算完成。',
      ),
      'factory.organization.configure': action(
        '车间和班组把人和产品管起来。在正式页面里建一个。',
        '建好一个就算完成；人不多、不分班组的，可以跳过。',
      ),
      'factory.employee.binding': action(
        '员工用邀请码加入后，给他分配岗位、班组和权限。',
        '有一位员工加入就算完成；分不分班组都能报工。',
      ),
      'factory.production.first_record': action(
        '请一位已加入的员工报一次工，数量要大于 0。',
        '员工还不会用手机，您也可以在首页点“记一笔”替他报。',
      ),
      'factory.production.review': action(
        '有了真实的报工，就来看看进度、产量和工资。',
        '看到刚才那笔报工和它的工资，就算完成。',
      ),
      'factory.salary.generate': action(
        '在工资中心的“报表”里点“生成工资单”，每个人这个月挣了多少就列出来了。',
        '生成后还可以核对、调整，批准以后才发放。',
      ),
      'factory.report.review': action('最后打开经营报表，看产量、人员和经营结果。', '打开看过，就回来确认。'),
    },
  },
  worker: {
    description: '报工前要准备什么，怎样查看自己的记录。',
    boundary: BOUNDARY,
    actions: {
      'factory.worker.ready': action(
        '先看看这次教学的范围和步骤，以及从哪里开始报工。',
        '看明白了就往下走。',
      ),
      'factory.worker.products.view': action(
        '打开报工页面，核对自己的岗位和可以报的产品；没有的话，请老板或管理员设置班组和产品。',
        '能选到产品，就算完成。',
      ),
      'factory.worker.record': action(
        '填写一笔真实的产量，之后在工厂的报工页面里就能看到。',
        '没报上去时，核对数量再报一次。',
      ),
    },
  },
  warehouse: {
    description: '用最短的路走一遍仓库、库存和出入库。',
    boundary: BOUNDARY,
    actions: {
      'warehouse.exists': action(
        '先确认工厂有可用的仓库，以后的出入库都记在里面。',
        '还没有仓库时，请老板或管理员建立。',
      ),
      'inventory.view': action('打开库存管理，看看原材料和成品各剩多少。', '看到库存数量，就回来确认。'),
      'stock.move': action(
        '办理一次真实的入库或出库，保存后库存随之变化。',
        '没存上时，核对仓库、物料和数量再试。',
      ),
    },
  },
  finance: {
    description: '用最短的路走一遍应收应付、收付款和未结余额。',
    boundary: BOUNDARY,
    actions: {
      'arap.exists': action('先确认工厂有采购或销售产生的应收或应付。', '还没有时，请先完成一笔采购或销售。'),
      'arap.review': action('在账期管理里看看金额和未结余额。', '看到金额，就回来确认。'),
      'settlement.record': action(
        '登记一次真实的收款或付款，保存后未结金额随之减少。',
        '没存上时，核对金额和方式再试。',
      ),
    },
  },
  manager: {
    description: '用最短的路走一遍班组成员、工作汇报和审批。',
    boundary: BOUNDARY,
    actions: {
      'team.exists': action(
        '先确认工厂有班组或已加入的员工，汇报和申请都从他们那里来。',
        '还没有时，请在人员管理里建立班组或邀请员工。',
      ),
      'work_report.review': action(
        '打开工作汇报，看看成员的进度、问题和建议。',
        '看过就回来确认；还没有人汇报，也算学会了。',
      ),
      'approval.handle': action('处理一份请假申请，或待办里的一份汇报。', '现在没有要审批的，直接确认就行。'),
    },
  },
  supplier: {
    description: '在当前合作关系里记送货、管货品、对货款。',
    boundary: BOUNDARY,
    actions: {
      'supplier.relation.ready': action('看看从这份合作关系怎样进入各项业务。', '看明白了就往下走。'),
      'supplier.delivery.create': action(
        '填写一次送货的货物和数量，它会进入这份合作关系的货款记录。',
        '没存上时，改好再试。',
      ),
    },
  },
}

/** A step that is done on a regular page. */
export interface TutorialFollowUp {
  /**
   * Becomes the heading in `sectionOf`. `TUTORIAL_STEP_LABELS` can hold a title for the same step,
   * in other words: `handle-approval` is 处理一次审批 there and 处理一次请假或汇报审批 here. Changing one leaves
   * the other as it is.
   */
  title: string
  /**
   * Becomes the line below the heading. The note about coming back to confirm is added by
   * `sectionOf`, so it needn't be repeated here.
   */
  description: string
  /**
   * A path inside the application, which may carry a query, as the one for the reports does with
   * `group=finance`. Several steps can share a route: setting a price and generating the first
   * salary both open the salary centre. A route therefore doesn't identify a step.
   */
  route: string
  /**
   * Names the target in the button's text, where `sectionOf` puts 打开 in front of it, so it must
   * read well after that word and not contain it. It describes what the user looks for there, so
   * one page can have several labels: the customers page is 客户与应收 in one step and 登记收款 in another.
   */
  entryLabel: string
}

/**
 * The arguments are in another order than the fields of `TutorialFollowUp`: the route and its
 * label come before the description, so that the long text stands last. All four are strings, and
 * the compiler accepts any order. A description passed second would end up as the route, and the
 * button would lead nowhere.
 */
const pageStep = (
  title: string,
  route: string,
  entryLabel: string,
  description: string,
): TutorialFollowUp => ({ title, route, entryLabel, description })

/**
 * Steps of the boss's tutorial that are done on regular pages. A few more, with instructions of
 * their own, are in `guidedForms.ts`.
 */
export const BOSS_FOLLOW_UPS: Record<string, TutorialFollowUp> = {
  'configure-product-price': pageStep(
    '设置有效工价',
    '/factory/salary-center',
    '产品和工价',
    '给产品定好大于 0 的工价，以后的报工才能算出工资。',
  ),
  'configure-organization': pageStep(
    '建立车间和班组',
    '/factory/staff/groups',
    '班组和车间',
    '在人员管理里至少建立一个车间或班组。',
  ),
  'confirm-employee-binding': pageStep(
    '确认员工加入并分配',
    '/factory/staff/employees',
    '员工管理',
    '员工用邀请码加入；然后分配岗位、班组和权限。',
  ),
  'submit-first-work-record': pageStep(
    '完成第一次报工',
    '/factory/worker-records',
    '报工记录',
    '请一位已加入的员工报一次工，数量大于 0；工资和生产结果都由它而来。',
  ),
  'review-production-results': pageStep(
    '查看生产进度和工资',
    '/factory/worker-records',
    '生产记录',
    '员工报工以后，看看进度、产量和工资。',
  ),
  'generate-first-salary': pageStep(
    '生成第一笔工资',
    '/factory/salary-center',
    '工资中心',
    '用已确认的有效报工生成工资单，再进入销售和财务。',
  ),
  'create-first-sale': pageStep(
    '完成第一笔销售',
    '/factory/sales',
    '销售开单',
    '卖出一件有库存的成品；库存随之减少，并产生应收或现款销售。',
  ),
  'create-raw-material': pageStep(
    '添加第一种原材料',
    '/factory/inventory',
    '材料与库存',
    '建立材料的名称、单位和安全库存，采购和配方都指向同一份材料。',
  ),
  'purchase-raw-material': pageStep(
    '采购并入库原材料',
    '/factory/purchases',
    '采购入库',
    '完成一次真实的采购并确认入库，由此有了数量、采购成本和应付来源。',
  ),
  'review-sales-receivable': pageStep(
    '查看销售应收',
    '/factory/customers',
    '客户与应收',
    '核对这笔销售是否产生应收，金额和未收金额是多少。',
  ),
  'settle-first-receivable': pageStep(
    '登记第一笔收款',
    '/factory/customers',
    '登记收款',
    '登记客户的一笔付款；未收金额减少相应的数目。',
  ),
  'review-purchase-payable': pageStep(
    '查看采购应付',
    '/factory/suppliers',
    '供应商与应付',
    '核对这笔采购是否产生应付，未付金额是多少。',
  ),
  'settle-first-payable': pageStep(
    '登记第一笔付款',
    '/factory/suppliers',
    '登记付款',
    '登记付给供应商的一笔钱；未付金额减少相应的数目。',
  ),
  'review-management-reports': pageStep(
    '查看经营结果',
    '/factory/reports?group=finance',
    '经营结果',
    '最后看看销售、材料成本、人工成本、应收应付，以及利润从哪里来。',
  ),
}

/** Steps of the other factory roles that are done on regular pages, in one table for all roles. */
export const ROLE_FOLLOW_UPS: Record<string, TutorialFollowUp> = {
  'view-my-products': pageStep(
    '查看我的岗位和可报产品',
    '/factory/worker-home',
    '报工页面',
    '打开报工页面，核对岗位和可以报的产品；没有的话，请联系老板或管理员。',
  ),
  'warehouse-ready': pageStep(
    '确认仓库已就绪',
    '/factory/warehouse',
    '仓库管理',
    '打开仓库管理，确认有可用的仓库。',
  ),
  'review-inventory': pageStep(
    '查看库存',
    '/factory/inventory',
    '库存管理',
    '打开库存管理，看看原材料和成品各剩多少。',
  ),
  'record-stock-move': pageStep(
    '完成一次入库或出库',
    '/factory/inventory',
    '库存管理',
    '办理一次真实的入库或出库，保存后数量随之变化。',
  ),
  'arap-ready': pageStep(
    '确认账款已就绪',
    '/factory/account-period',
    '账期管理',
    '打开账期管理，确认已有应收或应付。',
  ),
  'review-arap': pageStep(
    '查看应收或应付',
    '/factory/account-period',
    '账期管理',
    '看看客户应收或供应商应付的金额和未结余额。',
  ),
  'record-settlement': pageStep(
    '登记一次收款或付款',
    '/factory/account-period',
    '账期管理',
    '登记一次真实的收款或付款，未结金额随之减少。',
  ),
  'team-ready': pageStep(
    '确认班组和员工',
    '/factory/staff',
    '人员管理',
    '打开人员管理，确认已有班组或加入的员工。',
  ),
  'review-work-report': pageStep(
    '查看工作汇报',
    '/factory/work-reports',
    '工作汇报',
    '打开工作汇报，看看成员的进度、问题和建议。',
  ),
  'handle-approval': pageStep(
    '处理一次请假或汇报审批',
    '/factory/leave',
    '请假审批',
    '打开请假审批处理一份申请，或处理待办里的一份汇报。',
  ),
}
