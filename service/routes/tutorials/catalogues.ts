import type { ApiRequest } from '../../api'
import { above, not } from '../../conditions'
import { anyKind, type Kind, type Where } from '../../database'
import { recordsOf } from '../../workBook'
import { ownRows } from '../factory/base/shared'
import { leaveToDecide } from '../factory/people/leave'

/** A step of a tutorial. It is done when the data that it leads to exists. */
export interface Lesson {
  key: string
  action: string
  /** What is missing, as a text for the user; false or undefined if the step is done. */
  missing?: (request: ApiRequest, relationId: number) => string | false
  /** Optional, because not every workshop needs it. */
  isExtra?: boolean
}

const lesson = (key: string, action: string, missing?: Lesson['missing']): Lesson => ({
  key,
  action,
  missing,
})

const extra = (...step: Parameters<typeof lesson>): Lesson => ({ ...lesson(...step), isExtra: true })

/** Whether the factory has such a row. */
const has = <K extends Kind>(request: ApiRequest, kind: K, where?: Where<K>) =>
  request.db.count(anyKind(kind), { factory_id: request.factoryId, ...where }) > 0

/** A step that is done once the factory has such a row. Until then, `hint` is shown. */
const needs =
  <K extends Kind>(kind: K, hint: string, where?: (request: ApiRequest) => Where<K>): Lesson['missing'] =>
  (request) =>
    !has(request, kind, where?.(request)) && hint

const PRICED = { unit_price: above(0) }
const MADE = () => ({ quantity: above(0) })
const MINE = ({ user }: ApiRequest) => ({ user_id: user.id, quantity: above(0) })
const hasDebt = (request: ApiRequest) =>
  has(request, 'sale', { payment_mode: 'credit' }) || has(request, 'purchase', { payment_mode: 'credit' })

/** The steps for each role, in order. */
export const CATALOGUES: Record<string, Lesson[]> = {
  freelancer: [
    lesson('welcome', 'tutorial.welcome'),
    lesson(
      'pick-work-mode',
      'personal.work_mode.set',
      ({ user }) => !user.salary_type && '还没有选择记工方式',
    ),
    lesson(
      'create-personal-product',
      'personal.product.create',
      ({ db, user }) => !db.count('work_product', { user_id: user.id }) && '还没有添加个人产品',
    ),
    lesson(
      'open-personal-record',
      'personal.record.start',
      ({ db, user }) => !recordsOf(db, user.id).length && '还没有个人记工记录，请先记一笔',
    ),
  ],
  // People, products, prices, the first report and its wages come first; optional steps follow.
  boss: [
    lesson('factory-ready', 'factory.ensure'),
    lesson(
      'generate-employee-invite',
      'factory.employee.invite.generate',
      needs('invite_code', '还没有生成邀请码'),
    ),
    lesson('create-product', 'factory.product.create', needs('product', '工厂还没有产品')),
    lesson(
      'configure-product-price',
      'factory.product.price.configure',
      (request) =>
        !has(request, 'tier_price', PRICED) &&
        !has(request, 'product', PRICED) &&
        '还没有产品定了大于 0 的工价',
    ),
    lesson(
      'confirm-employee-binding',
      'factory.employee.binding',
      needs('account', '还没有员工加入工厂，请把邀请码发给他们', ({ user }) => ({ id: not(user.id) })),
    ),
    lesson(
      'submit-first-work-record',
      'factory.production.first_record',
      needs('output', '还没有员工报工', MADE),
    ),
    lesson(
      'review-production-results',
      'factory.production.review',
      needs('output', '还没有可以查看的报工', MADE),
    ),
    lesson('generate-first-salary', 'factory.salary.generate', needs('salary', '还没有生成工资')),
    extra(
      'build-product-template',
      'factory.product.template.apply',
      needs('material', '还没有套用行业模板'),
    ),
    extra('configure-organization', 'factory.organization.configure', needs('group', '还没有车间或班组')),
    extra(
      'assign-product-workflow',
      'factory.product.workflow.assign',
      (request) =>
        ownRows(request, 'group').every(({ product_ids }) => !product_ids?.length) &&
        '还没有把产品分配给班组',
    ),
    extra('create-warehouse', 'factory.warehouse.create', needs('warehouse', '工厂还没有仓库')),
    // A recipe can be entered with its product or on the recipe page.
    extra(
      'configure-product-structure',
      'factory.product.structure.configure',
      (request) => !has(request, 'bom_item') && !has(request, 'bom_template') && '还没有填写配方',
    ),
    lesson('review-management-reports', 'factory.report.review', needs('output', '报表里还没有报工', MADE)),
  ],
  worker: [
    lesson('welcome', 'factory.worker.ready'),
    // A team may have its own products; otherwise, all products can be reported.
    lesson(
      'view-my-products',
      'factory.worker.products.view',
      needs('product', '工厂还没有可以报的产品，请联系老板添加', () => ({ status: 'active' })),
    ),
    lesson('submit-work-record', 'factory.worker.record', needs('output', '还没有找到您的报工记录', MINE)),
  ],
  warehouse: [
    lesson('warehouse-ready', 'warehouse.exists', needs('warehouse', '工厂还没有仓库，请联系老板建立')),
    lesson('review-inventory', 'inventory.view', needs('inventory', '还没有可以查看的库存')),
    lesson(
      'record-stock-move',
      'stock.move',
      needs('inventory_log', '还没有找到您办理的入库或出库', ({ user }) => ({
        operator_name: user.nickname,
      })),
    ),
  ],
  finance: [
    lesson(
      'arap-ready',
      'arap.exists',
      (request) => !hasDebt(request) && '还没有应收或应付，请先完成一笔赊账的采购或销售',
    ),
    lesson('review-arap', 'arap.review', (request) => !hasDebt(request) && '还没有可以查看的应收或应付'),
    lesson(
      'record-settlement',
      'settlement.record',
      (request) =>
        !['receipt', 'payment', 'noted_payment'].some((kind) => has(request, kind as Kind)) &&
        '还没有登记过收款或付款',
    ),
  ],
  manager: [
    // A small workshop has people, but no teams.
    lesson(
      'team-ready',
      'team.exists',
      (request) =>
        !has(request, 'group') &&
        !has(request, 'account', { id: not(request.user.id), factory_role: not('boss') }) &&
        '还没有班组，也没有员工加入，请先在人员管理里建立或邀请',
    ),
    // Whether there are reports or leave requests doesn't depend on the user: if there are none, the step is
    // done.
    lesson('review-work-report', 'work_report.review'),
    lesson(
      'handle-approval',
      'approval.handle',
      (request) =>
        leaveToDecide(request).length > 0 &&
        !has(request, 'leave_request', { decided_by: request.user.id }) &&
        !has(request, 'work_report_event', { user_id: request.user.id }) &&
        '有请假在等您审批，请先处理一份',
    ),
  ],
  supplier: [
    lesson('supplier-ready', 'supplier.relation.ready'),
    lesson(
      'record-delivery',
      'supplier.delivery.create',
      ({ db, user }, relation_id) =>
        !db.count('supplier_delivery', { user_id: user.id, relation_id }) && '还没有给这位客户记过送货',
    ),
  ],
}
