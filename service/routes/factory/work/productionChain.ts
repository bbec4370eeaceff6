/*
 * Reports how far a factory is from being able to make and sell one product. Five functions each
 * look at one area and return checks, which hold facts and lists of gaps sorted by severity.
 * nodeOf turns each check into a node whose status is its worst gap, and chainStatus takes the
 * worst node as the status of the whole chain and its first gap as the next step. The code shown
 * here only reads data, so the result is worked out anew on each request.
 */
import type {
  ChainStage,
  ChainState,
  ProductionChainNode,
  ProductionChainStatus,
} from '../../../../src/core/model/work/productionChain'
import { isShopFloor } from '../../../../src/core/model/work/shopFloor'
import type { Api, ApiRequest } from '../../../api'
import { lastMonths } from '../../../clock'
import { oneOf, since } from '../../../conditions'
import type { Row } from '../../../database'
import { sum } from '../../../fields'
import { roundStock, unitsIn } from '../base/measures'
import { configOf } from '../base/config'
import { groupBy, needBoss, ownRows } from '../base/shared'
import { membersOf, tiersOn } from '../base/members'
import { findItem } from '../stock/stock'
import { ownProduct, type Product } from '../base/products'

const STAGES: Record<ChainStage, string> = {
  organization: '组织',
  material: '原料',
  product: '产品',
  production: '生产',
  business: '经营',
}
/** From worst to best. */
const STATES: ChainState[] = ['blocked', 'pending', 'needs_review', 'verified']

/**
 * Lets a check be written as a condition followed by && and a text. The false or undefined that
 * remains when the condition doesn't hold is dropped in nodeOf.
 */
type Gap = string | false | undefined
/**
 * The three lists set the status, so a check has no status of its own. One without any gap text
 * counts as verified.
 */
interface Check extends Pick<ProductionChainNode, 'key' | 'stage' | 'title' | 'facts' | 'source_records'> {
  /** Problems that make production impossible. */
  blocked?: Gap[]
  /** Steps that haven't been done yet. */
  pending?: Gap[]
  /** Steps that were done, but look wrong. */
  needs_review?: Gap[]
  /** The page on which the problems can be fixed, and the label of the link to it. */
  repair: [route: string, name: string]
}

/**
 * Derives the status and the list of gaps from the same order of states. With one pending and one
 * needs_review gap, the status is pending and missing lists the pending gap first, which
 * chainStatus relies on when it shows missing[0].
 */
function nodeOf({ stage, repair, blocked, pending, needs_review, ...check }: Check): ProductionChainNode {
  // The empty verified list gives every state an entry, so the lookups below can run over all of
  // STATES.
  const gaps = { blocked, pending, needs_review, verified: [] }
  const gapsIn = (state: ChainState) => (gaps[state] ?? []).filter((gap) => typeof gap === 'string')
  const [repair_route, next_step] = repair
  return {
    ...check,
    stage,
    stage_label: STAGES[stage],
    status: STATES.find((state) => gapsIn(state).length) ?? 'verified',
    missing: STATES.flatMap(gapsIn),
    repair_route,
    next_step,
  }
}

/**
 * Staff and warehouses belong to the whole factory, so these nodes don't depend on the product.
 */
function organization(request: ApiRequest): Check[] {
  const workers = membersOf(request).filter(({ factory_role }) => isShopFloor(factory_role))
  const tiers = tiersOn(request)
  // Counts from the shop floor workers, so a tier held by someone in another role doesn't add to
  // it. One binding is enough to clear the pending gap: with 5 workers and 1 bound, the node is
  // verified.
  const bindings = workers.filter(({ id }) => tiers.has(id)).length
  const warehouses = ownRows(request, 'warehouse', { status: 'active' }).length
  return [
    {
      key: 'staff',
      stage: 'organization',
      title: '员工与班组',
      facts: { workers: workers.length, groups: ownRows(request, 'group').length, bindings },
      blocked: [!workers.length && '还没有员工'],
      pending: [workers.length > 0 && !bindings && '还没有员工绑定工资等级'],
      repair: workers.length
        ? ['/factory/salary-center', '去绑定']
        : ['/factory/staff/employees', '去添加员工'],
    },
    {
      key: 'warehouse',
      stage: 'organization',
      title: '仓库',
      facts: { warehouses },
      blocked: [!warehouses && '还没有启用的仓库'],
      repair: ['/factory/warehouse', '去建仓库'],
    },
  ]
}

/** The active batch template that produces the product, if there is one. */
const templateOf = (request: ApiRequest, { id }: Row<Product>) =>
  ownRows(request, 'bom_template', { status: 'active' }).find(({ items }) =>
    items.some((item) => item.product_id === id),
  )

/** Checks the stock of everything that the recipes contain. */
function materialChecks(request: ApiRequest, product: Row<Product>): Check[] {
  // A set, because the template may use a material that the product's own recipe lists too, which
  // would otherwise be reported twice. Without a template, 0 is added, and ids that findItem has
  // no item for are left out below.
  const materialIds = new Set([
    ...ownRows(request, 'bom_item', { product_id: product.id }).map(({ material_id }) => material_id),
    templateOf(request, product)?.material_id ?? 0,
  ])
  const items = [...materialIds].flatMap((material_id) => {
    const item = findItem(request, material_id)
    // An item can have several inventory rows, so their sum decides: rows of 2 and 4 make 6.
    const held = sum(ownRows(request, 'inventory', { material_id }), ({ quantity }) => quantity)
    // A recipe can contain products as well as raw materials. The presence of product_type tells
    // them apart, which later decides between buying and making.
    return item ? [{ ...item, held: roundStock(held), isMade: 'product_type' in item }] : []
  })
  // Splits the items in the order true, false, so made comes first. The cast is needed because map
  // returns an array of unknown length, not a pair.
  const [made, bought] = [true, false].map((isMade) => items.filter((item) => item.isMade === isMade)) as [
    typeof items,
    typeof items,
  ]
  // Negative stock is lacking too. The amount needed isn't compared, so any stock above zero
  // passes.
  const lacking = (some: typeof items) => some.filter(({ held }) => held <= 0)
  const gapsOf = (some: typeof items) => lacking(some).map(({ name }) => `「${name}」没有库存`)
  // The list holds the 3 newest purchases to show as sources, while total counts all that match
  // and goes into the facts.
  const purchases = request.db.page(
    'purchase',
    { factory_id: request.factoryId, material_id: oneOf(bought.map((item) => item.id)), status: 'active' },
    { newest: 'purchase_date', size: 3 },
  )
  // The first item without stock sets the repair link. If none is lacking, toBuy is undefined and
  // the link leads to the recipe instead.
  const [toBuy] = lacking(bought)
  const [toMake] = lacking(made)
  const checks: Check[] = [
    {
      key: 'materials',
      stage: 'material',
      title: '原料库存',
      facts: { items: bought.length, purchases: purchases.total },
      blocked: gapsOf(bought),
      pending: [!items.length && '配方还没有用料，不知道要备什么'],
      source_records: purchases.list.map((row) => ({
        type: 'purchase',
        id: row.id,
        label: `${String(row.purchase_date)} ${row.product_name}`,
        route: '/factory/purchases',
      })),
      repair: toBuy
        ? [`/factory/purchases?material=${encodeURIComponent(toBuy.name)}&material_id=${toBuy.id}`, '去采购']
        : ['/factory/products', '去填配方'],
    },
  ]
  // Added only if the recipe contains products, so the chain has 9 nodes or 10 and the progress
  // total varies with it.
  if (made.length)
    checks.push({
      key: 'semi_products',
      stage: 'material',
      title: '半成品',
      facts: { semi_products: made.length, semi_stock: roundStock(sum(made, ({ held }) => held)) },
      blocked: gapsOf(made),
      repair: [`/factory/production-card?product_id=${toMake?.id ?? ''}`, '查看它的生产卡'],
    })
  return checks
}

/**
 * Covers the product's own data and its recipe. A batch template counts as a recipe, so a product
 * without lines of its own isn't pending if a template makes it.
 */
function productChecks(request: ApiRequest, product: Row<Product>): Check[] {
  const { id, product_type, unit, unit_price, status } = product
  // Either a default price or a single tier price above zero is enough.
  const isPriced =
    unit_price > 0 || ownRows(request, 'tier_price', { product_id: id }).some((tier) => tier.unit_price > 0)
  const lines = ownRows(request, 'bom_item', { product_id: id })
  const template = templateOf(request, product)
  // Gives at most one gap per line. A missing or inactive item returns early, so its units aren't
  // compared, and a missing one gets a general name in the text.
  const odd = lines.map((line): Gap => {
    const item = findItem(request, line.material_id)
    if (!item || item.status !== 'active') return `「${item?.name ?? '一种用料'}」已停用`
    return !unitsIn(line.unit, item.unit) && `「${item.name}」的用量单位和库存单位不能换算`
  })
  return [
    {
      key: 'product',
      stage: 'product',
      title: '产品资料',
      facts: { product_type, unit, default_price: unit_price || null },
      blocked: [status !== 'active' && '产品已停用'],
      pending: [!isPriced && '还没有工价'],
      repair: ['/factory/products', '去完善'],
    },
    {
      key: 'recipe',
      stage: 'product',
      title: '配方',
      facts: { items: lines.length, bom_id: template?.id, mode: template?.bom_mode },
      pending: [!lines.length && !template && '还没有配方'],
      needs_review: odd,
      repair: ['/factory/products', '去填配方'],
    },
  ]
}

/**
 * Looks at reported work and at stock separately, since a product can have one without the other.
 */
function production(request: ApiRequest, { id, unit }: Row<Product>): Check[] {
  const made = request.db.page(
    'output',
    { factory_id: request.factoryId, product_id: id },
    { newest: 'work_date', size: 3 },
  )
  // Inventory keeps products under material_id as well. The stock check asks whether a row exists,
  // not how much it holds, so a product with a row at 0 still passes.
  const held = ownRows(request, 'inventory', { material_id: id })
  const isDispatched = configOf(request).values.production_mode === 'dispatch'
  return [
    {
      key: 'output',
      stage: 'production',
      title: '报工',
      facts: { records: made.total },
      pending: [!made.total && '还没有人报过这个产品'],
      source_records: made.list.map((row) => ({
        type: 'output',
        id: row.id,
        label: `${row.work_date} ${row.user_name}`,
        route: '/factory/worker-records',
      })),
      repair: isDispatched
        ? ['/factory/dispatch', '去派工']
        : [`/factory/worker-home?product_id=${id}`, '去报工'],
    },
    {
      key: 'stock',
      stage: 'production',
      title: '成品入库',
      facts: { stock: roundStock(sum(held, ({ quantity }) => quantity)), unit },
      pending: [!held.length && '还没有入过库'],
      repair: [`/factory/inventory?product_id=${id}`, '去入库'],
    },
  ]
}

function business(request: ApiRequest, { id }: Row<Product>): Check[] {
  const { db, factoryId: factory_id } = request
  const ofProduct = { factory_id, material_id: id, sale_date: since('2000'), status: 'active' }
  const sold = db.page('sale', ofProduct, { newest: 'sale_date', size: 3 })
  // Reuses the filter of the sales above, so unpaid credit sales are a subset of them. That keeps
  // receipts from going negative: 10 sales with 3 unpaid leave 7.
  const receivables = db.count('sale', { ...ofProduct, payment_mode: 'credit', settled_at: null })
  // Payroll is counted for the factory as a whole, from the first of the last two months on.
  const payrolls = db.count('salary', { factory_id, salary_month: since(lastMonths(2)[0]!) })
  return [
    {
      key: 'sales',
      stage: 'business',
      title: '销售与收款',
      facts: { sales: sold.total, receivables, receipts: sold.total - receivables },
      pending: [!sold.total && '还没有卖出过'],
      source_records: sold.list.map((row) => ({
        type: 'sale',
        id: row.id,
        label: `${String(row.sale_date)} ${String(row.customer || '散客')}`,
        route: '/factory/sales',
      })),
      repair: ['/factory/sales', '去录销售'],
    },
    {
      key: 'payroll',
      stage: 'business',
      title: '工资',
      facts: { payrolls },
      pending: [!payrolls && '这两个月还没有工资单'],
      repair: ['/factory/salary-center', '去生成工资单'],
    },
  ]
}

/** Checks whether everything needed to make and sell a product is in place. */
function chainStatus(request: ApiRequest): ProductionChainStatus {
  // Must come first, so that anyone else is turned away before data is read.
  needBoss(request)
  const product = ownProduct(request, request.query.product_id)
  // The order matters: among nodes with the same status, the first one becomes the next step.
  // Staff and warehouse therefore come before materials, and sales and payroll come last.
  const nodes = [
    ...organization(request),
    ...materialChecks(request, product),
    ...productChecks(request, product),
    ...production(request, product),
    ...business(request, product),
  ].map(nodeOf)
  const byState = groupBy(nodes, ({ status }) => status)
  // There are always nodes, and nodeOf gives each a state from STATES, so a match is certain.
  const status = STATES.find((state) => byState.has(state))!
  // With the warehouse blocked and the output pending, the chain is blocked and the next step is
  // the warehouse. A node that isn't verified has at least one gap, so missing[0] exists below.
  const [next] = status === 'verified' ? [] : byState.get(status)!
  return {
    status,
    product: { name: product.name },
    progress: { verified: byState.get('verified')?.length ?? 0, total: nodes.length },
    next_step: next
      ? { title: `${next.title}：${next.missing![0]}`, action: next.next_step, route: next.repair_route! }
      : null,
    nodes,
  }
}

/** Endpoint that checks whether a product can be made and sold. */
export function addProductionChainRoutes(api: Api) {
  api.get('/factory/production-chain/status', chainStatus)
}
