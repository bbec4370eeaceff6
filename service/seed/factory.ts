/*
 * Builds a complete demonstration factory by running the seeding steps in order of dependency. One
 * `history` object is shared by nearly all steps, and what a step returns, such as teams, tiers,
 * warehouses or output, is handed to the later ones that refer to it. The factory and its staff
 * accounts must exist already. The steps defined here add settings, ledger vouchers, notices and
 * finally an audit log derived from rows stored before.
 */
import { type Account, changeAccount, type FactoryRole } from '../accounts'
import type { Database, Kind, Where } from '../database'
import { type Books, groupBy } from '../routes/factory/base/shared'
import { openAccounts, openYear } from '../routes/factory/books/ledger'
import { writeVoucher } from '../routes/factory/base/posting'
import { addDays, today } from '../clock'
import { scoreMonth } from '../routes/factory/people/reputation'
import { type Chronicle, chronicle } from './chronicle'
import { seedBossBook } from './cash'
import { seedMachines } from './machines'
import { seedMaterials, seedProducts, seedTemplates, seedWarehouses } from './goods'
import { seedExtras, seedOutput, seedWages } from './output'
import { seedContracts, seedWorkReports } from './staffPapers'
import { seedOrders, seedTickets } from './orders'
import { seedSalaries, seedRoles, seedTeams, seedTiers, seedWorkers } from './people'
import { seedPresence } from './presence'
import { seedQuality } from './quality'
import { seedNotedDebts, seedTrade } from './trade'

/** Fills the demonstration factory with two months of work, up to today. */
export function seedFactory(db: Database, factoryId: number, staff: Account[], password: string) {
  const history = chronicle(db, factoryId)
  // Returns the first account with the role. The staff must include a worker, a warehouse keeper,
  // a boss and a manager, as the result is used unchecked.
  const byRole = (role: FactoryRole) => staff.find(({ factory_role }) => factory_role === role)!
  seedSettings(history, factoryId)

  // Teams and tiers come first because the workers are created with them.
  const teams = seedTeams(history)
  const tiers = seedTiers(history)
  const workers = seedWorkers(history, byRole('worker'), password, teams, tiers)
  seedSalaries(history, staff)
  seedRoles(history, workers)

  const warehouses = seedWarehouses(history)
  // The warehouse keeper gets one permission per warehouse, so the warehouses must already have
  // their ids.
  changeAccount(db, byRole('warehouse').id, {
    permissions: Object.values(warehouses).map(({ id }) => ({
      key: 'warehouse.read',
      scope_type: 'warehouse',
      scope_id: id,
    })),
  })

  const materials = seedMaterials(history, warehouses)
  const products = seedProducts(history, tiers, materials, warehouses)
  seedTemplates(history, materials, products)
  teams.forEach((team, index) => {
    // The two conditions make the teams' product lists overlap. With four teams and twelve
    // products, the team at index 1 gets places 1, 5 and 9 by the first, and 1, 4, 7 and 10 by the
    // second.
    const own = products.filter((_, place) => place % teams.length === index || place % 3 === index % 3)
    // The first worker found in a team becomes its leader, so a team must have at least one
    // worker.
    db.change('group', team.id, {
      product_ids: own.map(({ id }) => id),
      leader_id: workers.find(({ group_id }) => group_id === team.id)!.id,
    })
  })

  // Orders, tickets, presence and trade below build on this result, so they have to follow it.
  const made = seedOutput(history, workers, products)
  seedOrders(history, workers, products, made.output)
  seedTickets(history, made.output)
  seedExtras(history, workers, byRole('boss'))
  seedPresence(history, workers, made.attendance, teams, byRole('boss'))
  seedWages(history)
  seedContracts(history, workers)
  seedWorkReports(history, workers, byRole('manager'))
  // The day before the first of this month is the last day of the previous one, whatever its
  // length: 2027-02-28 gives 2027-01-31.
  const endOfMonth = addDays(`${today().slice(0, 7)}-01`, -1)
  scoreMonth(history, history.lastMonth, history.at(endOfMonth, 1100))
  seedTrade(history, made.output, materials, products, warehouses.goods)
  seedQuality(history, products)
  seedNotedDebts(history)
  seedMachines(history)
  seedAccounts({ db, factoryId })
  seedBossBook(db, byRole('boss'))
  seedNotices(history, byRole('boss'), teams[0]!)
  seedAudit(history, byRole('boss'))
}

/** Vouchers without a sale or purchase: age in days, text, account, amount and state. */
const MANUAL_VOUCHERS = [
  [9, '支付厂房租金', '6602', 18_000_00, 'posted'],
  [6, '购入冲床模具', '1601', 26_800_00, 'reviewed'],
  [3, '支付车间电费', '6602', 6_432_50, 'submitted'],
  [1, '办公用纸和墨盒', '6602', 386_00, 'draft'],
] as const

/** Opens the ledger accounts, with some vouchers. Last year is closed from April on. */
function seedAccounts(books: Books) {
  // Vouchers refer to accounts by id, while the table above names them by code.
  const ids = new Map(openAccounts(books).map(({ code, id }) => [code, id]))
  // On 2027-02-28, 90 days back is in 2026, so 2025 is closed and both 2026 and 2027 are opened.
  // On 2027-06-20 it is in 2027, so 2026 is closed.
  const year = Number(addDays(today(), -90).slice(0, 4))
  for (const { id } of openYear(books, year - 1)) books.db.change('ledger_month', id, { status: 'closed' })
  // The set keeps a year from being opened twice when both dates fall in the same one.
  for (const open of new Set([year, Number(today().slice(0, 4))])) openYear(books, open)
  for (const [daysAgo, description, code, fen, status] of MANUAL_VOUCHERS)
    writeVoucher(books, {
      business_date: addDays(today(), -daysAgo),
      description,
      status,
      lines: [
        { account_id: ids.get(code)!, debit: fen, credit: 0 },
        { account_id: ids.get('1002')!, debit: 0, credit: fen },
      ],
    })
}

function seedSettings({ db, add }: Chronicle, factoryId: number) {
  db.change('factory', factoryId, {
    industry: '五金加工',
    scale: '10-50人',
    address: '佛山市顺德区乐从镇工业大道 18 号',
    phone: '0757-28330000',
    contact_person: '周建国',
  })
  // Switches are stored as the strings "1" and "0", not as booleans or numbers.
  add('config', {
    revision: 1,
    values: {
      production_mode: 'active',
      dispatch_enabled: '0',
      attendance_enabled: '1',
      quality_enabled: '1',
      batch_enabled: '1',
      salary_piece: '1',
      salary_monthly: '1',
      salary_role_diff: '1',
      bom_enabled: '1',
      borrowing_enabled: '1',
      supplier_enabled: '1',
      account_period: '1',
      inventory_multi_warehouse: '1',
      backfill_enabled: '0',
      salary_daily: '1',
    },
  })
}

function seedNotices({ add, days, at }: Chronicle, boss: Account, team: { id: number }) {
  const notice = (day: string, title: string, content: string) =>
    add('announcement', { title, content, sender_id: boss.id, target_all: 1, created_at: at(day, 540) })
  notice(
    days.at(-9)!,
    '高温天气作息调整',
    '中午 12:00 至 14:30 休息，下午下班顺延半小时。车间备有凉茶，请大家多喝水。',
  )
  // This notice bypasses the helper, which addresses everyone. With `target_all` at 0, its
  // audience is given by the `announcement_group` row added below, which needs the new id.
  const toTeam = add('announcement', {
    title: '冲床周六保养',
    content: '周六上午 8:00 至 10:00 保养 2 号、3 号冲床，冲压一组十点到岗。',
    sender_id: boss.id,
    target_all: 0,
    created_at: at(days.at(-4)!, 960),
  })
  add('announcement_group', { announcement_id: toTeam.id, group_id: team.id })
  notice(days.at(-2)!, '上月工资单已生成', '请在「我的工资」核对上月产量和工资，有出入请在三天内找郑敏核实。')
}

/** The audit log of the boss's actions, with the same texts as the service writes. */
function seedAudit({ db, factoryId, add }: Chronicle, boss: Account) {
  const rows = <K extends Kind>(kind: K) => [...db.each(kind, { factory_id: factoryId } as Where<K>)]
  // Salaries are grouped so that a month yields a single entry with the number of statements,
  // dated like the first of them.
  const done = [
    ...rows('announcement').map((row) => ({ ...row, module: '公告', action: `发布公告：${row.title}` })),
    ...rows('dispatch_order').map((row) => ({
      ...row,
      module: '派工',
      action: `下发工单：${row.product_name}`,
    })),
    ...[...groupBy(rows('salary'), (row) => row.salary_month)].map(([month, statements]) => ({
      ...statements[0]!,
      module: '工资',
      action: `生成${month}工资单 ${statements.length} 条`,
    })),
  ].sort((one, other) => one.created_at.localeCompare(other.created_at))
  // The entries from the three sources were merged by time, so they are inserted from the oldest
  // to the newest.
  for (const { module, action, created_at } of done)
    add('audit', { module, action, created_at, user_id: boss.id, user_name: boss.nickname })
}
