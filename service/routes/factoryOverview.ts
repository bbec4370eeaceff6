/*
 * Answers the questions that span a whole factory: the day's dashboard, a search over several
 * kinds of records, the setup check, the starter products of a trade, and the announcements.
 * Handlers read rows of the asker's factory through ownRows and membersOf and work out their
 * figures on the spot; nothing is kept between requests. Announcements pass through two closures
 * built per request: announcementFilter decides which rows the asker gets, then announcementView
 * adds names, targets and counts. Who has read what stands in announcement_read, which the read
 * route writes and the counts rely on.
 */
import type { Api, Ask } from '../api'
import { now, today } from '../clock'
import type { Fields, Row } from '../database'
import { fenOf, flag, mentions, sum, text, tidy } from '../fields'
import { refuse } from '../refusal'
import { paged } from '../resource'
import { type Group, membersOf, rosterView, tiersOn } from './factoryMembers'
import type { OutputRecord } from './factoryOutput'
import { NEW_PRODUCT } from './factoryProducts'
import { byId, configOf, groupBy, idsOf, own, ownRows, yuanOf } from './factoryShared'
import { lowStock } from './factoryStock'
import { overdueYuan } from './factoryTrade'

/**
 * Keyed by the template_id that the client sends. A product is a pair of name and counting unit.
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
  answerAnnouncements(api)
  api.get('/factory/dashboard', (ask) => {
    ask.demand('factory.reports.view')
    // One reading of today's output feeds the worker count, quantity, unit and value, so these
    // figures agree with one another.
    const output = ownRows<OutputRecord>(ask, 'output', { work_date: today() })
    // Quantities add up only within one unit. With 30 件 and 2 套 the set holds two units, so
    // today_quantity is null and today_unit reads 多单位; without any output the unit falls back to
    // 件.
    const units = new Set(output.map(({ unit }) => unit))
    const members = membersOf(ask)
    const punched = new Set(ownRows(ask, 'attendance', { punch_date: today() }).map(({ user_id }) => user_id))
    // Unless attendance_enabled is the text '1', the unchecked count stays 0; otherwise a factory
    // that does not punch in would see every worker reported.
    const config = configOf(ask).values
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
    if (!q.trim()) return { results: [] }
    // A kind the asker has no right to adds nothing instead of refusing the whole search, and rows
    // is a function so that it is read only after that check. Ten hits a kind are kept, so the
    // five kinds below give at most 50. The field named by more becomes the subtitle.
    const hits = (right: string, type: string, url: string, rows: () => Fields[], more = 'unit') =>
      ask.may(right)
        ? rows()
            .filter(({ name }) => mentions(q, name))
            .slice(0, 10)
            .map((row) => ({ type, id: row.id, title: row.name, subtitle: row[more] ?? '', url }))
        : []
    const all = (kind: string) => () => ownRows(ask, kind)
    // rosterView supplies the name field that hits filters on, and blanks the phone where the
    // asker may not see it; the subtitle is then empty.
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
    // A price row in a single tier is enough to count the product as priced.
    const priced = new Set(ownRows(ask, 'tier_price').map(({ product_id }) => product_id))
    const tierOf = tiersOn(ask)
    // Only workers on piece wages are expected to have a tier, so people paid by day or month
    // never show up as a gap.
    const paidByPiece = membersOf(ask).filter(
      ({ salary_type, factory_role }) => factory_role === 'worker' && salary_type === 'piece',
    )
    // has_staff wants more than one member, so a factory with a single account does not pass. A
    // product is listed only if it has neither a unit_price of its own nor a tier price.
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
    // A missing factory name shows in checks but does not keep the status from being complete.
    const complete = checks.has_products.ok && checks.has_tiers.ok && checks.has_staff.ok && !gaps
    // Staff plays no part here: five members with neither products nor tiers still give empty,
    // while three products without a tier give partial.
    const empty = !checks.has_products.ok && !checks.has_tiers.ok
    return { overall_status: complete ? 'complete' : empty ? 'empty' : 'partial', checks }
  })
  api.post('/apply-template', (ask) => {
    ask.demand('product.manage')
    const id = text(ask.body.template_id)
    // Object.hasOwn keeps inherited keys such as 'constructor' from passing as a template; a plain
    // lookup would find a function without products.
    const template = (Object.hasOwn(TEMPLATES, id) && TEMPLATES[id]) || refuse('请先选择一个行业')
    // Names are compared whatever the product's status, so applying a template again inserts
    // nothing. If 沙发 exists already, furniture adds the other three and leaves that one as it is.
    const names = new Set(ownRows(ask, 'product').map(({ name }) => name))
    for (const [name, unit] of template.products)
      if (!names.has(name))
        ask.db.insert('product', { ...NEW_PRODUCT, factory_id: ask.factoryId, name, unit })
    return { template: template.name }
  })
}

/**
 * target_all is 1 for the whole factory; with 0 the teams stand in announcement_group rows.
 */
export interface Announcement extends Fields {
  title: string
  target_all: number
  sender_id: number
}

/** Whoever works in a team sees what is meant for all or for that team; other roles see everything. */
export function announcementFilter(ask: Ask) {
  const { factory_role, group_id = null } = ask.user
  // Looked up once, before the filter goes through the rows. A worker without a team searches with
  // null, and since links are written with ids of existing teams, he sees only what is meant for
  // all.
  const ofTeam = new Set(ownRows(ask, 'announcement_group', { group_id }).map((link) => link.announcement_id))
  return ({ id, target_all }: Row<Announcement>) =>
    factory_role !== 'worker' || Boolean(target_all) || ofTeam.has(id)
}

/**
 * Reads members, teams, links and readings once and returns a function for single rows, so a page
 * of 20 does not repeat these lookups 20 times. Build it anew for each request: is_read depends on
 * the asker, and the maps do not follow later changes.
 */
export function announcementView(ask: Ask) {
  const members = membersOf(ask)
  const names = byId(members)
  const groups = byId(ownRows<Group>(ask, 'group'))
  const links = groupBy(ownRows(ask, 'announcement_group'), (link) => link.announcement_id)
  const reads = groupBy(ownRows(ask, 'announcement_read'), (read) => read.announcement_id)
  return (row: Row<Announcement>) => {
    const teams = (links.get(row.id) ?? []).map((link) => Number(link.group_id))
    // A set, so a person with two reading rows still counts once.
    const readers = new Set((reads.get(row.id) ?? []).map((read) => read.user_id))
    // The total goes by present membership, so someone who joins a team later raises it for older
    // announcements too. creator_name is null once the sender has left the factory.
    return {
      ...row,
      creator_name: names.get(row.sender_id)?.nickname ?? null,
      target_type: row.target_all ? 'all' : 'group',
      target_name: row.target_all ? '全体员工' : teams.map((id) => groups.get(id)?.name).join('、'),
      target_groups: teams,
      read_count: readers.size,
      total_target_count: members.filter(({ group_id }) => row.target_all || teams.includes(group_id ?? 0))
        .length,
      is_read: readers.has(ask.user.id),
    }
  }
}

function answerAnnouncements(api: Api) {
  const visible = (ask: Ask) => ownRows<Announcement>(ask, 'announcement').filter(announcementFilter(ask))
  // An announcement hidden from the asker is refused exactly like one that does not exist.
  const one = (ask: Ask) => visible(ask).find(({ id }) => id === ask.id) ?? refuse('公告不存在', 404)
  api.get('/factory/announce/unread-count', (ask) => {
    const own = ownRows(ask, 'announcement_read', { user_id: ask.user.id })
    const read = new Set(own.map((each) => each.announcement_id))
    // What the asker sent himself never counts as unread, although sending writes no reading row.
    return {
      count: visible(ask).filter(({ id, sender_id }) => !read.has(id) && sender_id !== ask.user.id).length,
    }
  })
  api.get('/factory/announce', (ask) => {
    // Reversing comes before paging, so the rows found last fill the first page. It works in
    // place, but on the fresh array that filter made.
    const { list, total } = paged(visible(ask).reverse(), ask.query, 20)
    return { list: list.map(announcementView(ask)), total }
  })
  api.get('/factory/announce/:id', (ask) => {
    const announcement = one(ask)
    const names = byId(membersOf(ask))
    // Without member_mgmt the list shrinks to the asker's own reading, while read_count in the
    // view still covers everybody's.
    const read_users = ownRows(ask, 'announcement_read', { announcement_id: announcement.id })
      .filter(({ user_id }) => user_id === ask.user.id || ask.may('member_mgmt'))
      .map((read) => {
        // The name is null for a reader who has since left the factory.
        const name = names.get(Number(read.user_id))?.nickname ?? null
        return { user_id: read.user_id, name, user_name: name, avatar: null, read_at: read.read_at }
      })
    return { ...announcementView(ask)(announcement), read_users }
  })
  api.post('/factory/announce/:id/read', (ask) => {
    const read = { announcement_id: one(ask).id, user_id: ask.user.id }
    // The same two fields serve as search and as new row, so opening an announcement again keeps
    // the first read_at.
    if (!ownRows(ask, 'announcement_read', read).length)
      ask.db.insert('announcement_read', { factory_id: ask.factoryId, ...read, read_at: now() })
    return read
  })
  api.post('/factory/announce', (ask) => {
    ask.demand('member_mgmt')
    const { body, db, factoryId } = ask
    // One team id unknown in this factory refuses the request before anything is written.
    const teams = idsOf(body.target_group_ids).map((id) => own(ask, 'group', id, '班组不存在').id)
    if (!flag(body.target_all) && !teams.length) refuse('请选择发送对象')
    // Title and content are checked while the row is put together, so their refusals also come
    // before the insert.
    const announcement = db.insert('announcement', {
      factory_id: factoryId,
      title: text(body.title, 60) || refuse('请输入标题'),
      content: text(body.content, 2000) || refuse('请输入内容'),
      sender_id: ask.user.id,
      target_all: Number(flag(body.target_all)),
    })
    // Team ids sent along with target_all are dropped, so an announcement to all has no links.
    if (!announcement.target_all)
      for (const group_id of teams)
        db.insert('announcement_group', { factory_id: factoryId, announcement_id: announcement.id, group_id })
    return announcement
  })
}
