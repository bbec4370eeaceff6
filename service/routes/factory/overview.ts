/*
 * Answers questions that span the whole factory: today's figures, a search over several kinds of
 * record, and how complete the setup is. Each request reads the stored rows afresh and shares no
 * state with the others. The template route is the only one that writes: it adds starter products,
 * which the setup check then reports as lacking a price as long as they have none.
 */
import type { Api } from '../../api'
import { today } from '../../clock'
import type { Fields } from '../../database'
import { fenOf, mentions, sum, text, tidy } from '../../fields'
import { refuse } from '../../refusal'
import { membersOf, rosterView, tiersOn } from './members'
import type { OutputRecord } from './output'
import { NEW_PRODUCT } from './products'
import { configOf } from './settings'
import { ownRows, yuanOf } from './shared'
import { lowStock } from './stock'
import { overdueYuan } from './trade'

/**
 * The keys are the values accepted as template_id; each product is a name with its unit.
 */
const TEMPLATES: Record<string, { name: string; products: [name: string, unit: string][] }> = {
  furniture: {
    name: '家具工厂',
    products: [
      ['实木餐桌', '张'],
      ['办公椅', '把'],
      ['书柜', '个'],
      ['沙发', '套'],
    ],
  },
  clothing: {
    name: '服装工厂',
    products: [
      ['T恤', '件'],
      ['衬衫', '件'],
      ['工装裤', '条'],
      ['外套', '件'],
    ],
  },
  metal: {
    name: '五金工厂',
    products: [
      ['螺丝', '千个'],
      ['合页', '百个'],
      ['角码', '百个'],
    ],
  },
  general: {
    name: '通用工厂',
    products: [
      ['产品A', '个'],
      ['产品B', '个'],
      ['产品C', '个'],
    ],
  },
}

export function answerOverview(api: Api) {
  api.get('/factory/dashboard', (ask) => {
    ask.demand('factory.reports.view')
    const output = ownRows<OutputRecord>(ask, 'output', { work_date: today() })
    // With more than one unit today the quantity becomes null and the unit '多单位', since pieces and
    // sets can't be added. The value in yuan still covers everything.
    const units = new Set(output.map(({ unit }) => unit))
    const members = membersOf(ask)
    // A set, so that a person with several punches counts once.
    const punched = new Set(ownRows(ask, 'attendance', { punch_date: today() }).map(({ user_id }) => user_id))
    const config = configOf(ask).values
    // Missing punches are counted only for members in the worker role and only while attendance is
    // enabled; otherwise the figure is 0. The salary count covers statements of all months that
    // aren't marked paid.
    return {
      factory_name: ask.db.get<{ name: string }>('factory', ask.factoryId)?.name,
      today_workers: new Set(output.map(({ user_id }) => user_id)).size,
      total_staff: members.length,
      today_quantity: units.size > 1 ? null : tidy(sum(output, ({ quantity }) => quantity)),
      today_unit: units.size > 1 ? '多单位' : ([...units][0] ?? '件'),
      today_value: yuanOf(sum(output, ({ amount }) => fenOf(amount))),
      unchecked_attendance_count:
        config.attendance_enabled === '1'
          ? members.filter(({ id, factory_role }) => factory_role === 'worker' && !punched.has(id)).length
          : 0,
      unpaid_salary_count: ownRows(ask, 'salary').filter(({ status }) => status !== 'paid').length,
      low_stock_items: lowStock(ask),
      overdue_receivable: overdueYuan(ask, 'sale'),
      overdue_payable: overdueYuan(ask, 'purchase'),
      meta: { state: 'ready', domains: {} },
    }
  })
  api.get('/factory/search', (ask) => {
    const { q = '' } = ask.query
    // A blank query ends here, before any rows are read.
    if (!q.trim()) return { results: [] }
    // The rows arrive as a function, so a kind the asker has no right to is never loaded and
    // simply adds no hits. Each kind gives at most ten, which keeps one from crowding out the
    // others. `more` names the field shown as subtitle.
    const hits = (right: string, type: string, url: string, rows: () => Fields[], more = 'unit') =>
      ask.may(right)
        ? rows()
            .filter(({ name }) => mentions(q, name))
            .slice(0, 10)
            .map((row) => ({ type, id: row.id, title: row.name, subtitle: row[more] ?? '', url }))
        : []
    const all = (kind: string) => () => ownRows(ask, kind)
    // People are searched through the roster view, so the phone in the subtitle is the one that
    // view gives this asker.
    const people = () => membersOf(ask).map(rosterView(ask))
    return {
      results: [
        ...hits('member.read', 'staff', '/factory/staff/employees', people, 'phone'),
        ...hits('product.read', 'product', '/factory/products', all('product')),
        ...hits('warehouse.read', 'material', '/factory/warehouse', all('material')),
        ...hits('customer.read', 'customer', '/factory/customers', all('customer'), 'contact'),
        ...hits('supplier.read', 'supplier', '/factory/suppliers', all('supplier'), 'contact'),
      ],
    }
  })
  api.get('/factory/setup-health', (ask) => {
    ask.demand('payroll.review')
    const products = ownRows<{ name: string; unit_price: number }>(ask, 'product', { status: 'active' })
    // A product with a tier price counts as priced even if its own unit_price is 0.
    const priced = new Set(ownRows(ask, 'tier_price').map(({ product_id }) => product_id))
    const tierOf = tiersOn(ask)
    // Only workers paid by the piece are checked for a tier, so other staff without one aren't
    // reported as gaps.
    const paidByPiece = membersOf(ask).filter(
      ({ salary_type, factory_role }) => factory_role === 'worker' && salary_type === 'piece',
    )
    // Staff counts as present from the second member on, so a factory with a single member doesn't
    // pass.
    const checks = {
      enterprise_profile: { ok: Boolean(ask.db.get('factory', ask.factoryId)?.name) },
      has_products: { ok: products.length > 0 },
      has_tiers: { ok: ownRows(ask, 'tier').length > 0 },
      has_staff: { ok: membersOf(ask).length > 1 },
      products_without_price: products
        .filter(({ id, unit_price }) => !unit_price && !priced.has(id))
        .map(({ id, name }) => ({ id, name })),
      staff_without_tier: paidByPiece
        .filter(({ id }) => !tierOf.has(id))
        .map(({ id, nickname }) => ({ id, name: nickname })),
    }
    const gaps = checks.products_without_price.length + checks.staff_without_tier.length
    // Complete needs products, tiers, staff and no gaps. A factory with neither products nor tiers
    // is empty even if it has staff, and anything between is partial: one unpriced product is
    // enough.
    const complete = checks.has_products.ok && checks.has_tiers.ok && checks.has_staff.ok && !gaps
    const empty = !checks.has_products.ok && !checks.has_tiers.ok
    return { overall_status: complete ? 'complete' : empty ? 'empty' : 'partial', checks }
  })
  api.post('/apply-template', (ask) => {
    ask.demand('product.manage')
    const id = text(ask.body.template_id)
    // The own-property check keeps inherited names such as 'constructor' from being taken for a
    // template.
    const template = (Object.hasOwn(TEMPLATES, id) && TEMPLATES[id]) || refuse('请先选择一个行业')
    // Products whose name exists already are skipped, so applying a template twice adds nothing
    // the second time and leaves edited products alone.
    const names = new Set(ownRows(ask, 'product').map(({ name }) => name))
    for (const [name, unit] of template.products)
      if (!names.has(name))
        ask.db.insert('product', { ...NEW_PRODUCT, factory_id: ask.factoryId, name, unit })
    return { template: template.name }
  })
}
