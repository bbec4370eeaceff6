/*
 * Lets devices keep a copy of the factory's data that their user may see. `TABLES` maps each table
 * name to a kind of row and a view that shapes or hides its rows. A device first loads snapshots
 * page by page, then asks for changes after its cursor, and can have its row counts verified. All
 * three go through the same views, so a rule about visibility belongs there. `permissionVersion`
 * tells the device when its copy no longer fits the user's rights.
 */
import { createHash } from 'node:crypto'
import type { AccountFields } from '../accounts'
import type { Api, ApiRequest } from '../api'
import { addDays, monthAfter, now } from '../clock'
import { since } from '../conditions'
import { anyKind, type Fields, type Kind, type Row } from '../database'
import { isDay } from '../fields'
import { permissionsOf, type Right, rights } from '../permissions'
import { refuse } from '../refusal'
import { visiblePeople, managedTeams, peopleWithVisibleWages } from './factory/base/managedPeople'
import type { OutputRecord } from './factory/base/output'
import type { Advance } from './factory/base/rows'
import type { Product } from './factory/base/products'
import { rosterView, teamsOnRoster } from './factory/base/roster'
import type { Group, Secondment } from './factory/base/teams'
import { showTrade, type Trade } from './factory/base/trades'
import { type Announcement, announcementFilter, announcementView } from './factory/office/announcements'
import { advanceView } from './factory/pay/advances'
import { type Salary, statementView } from './factory/pay/statements'
import { groupView } from './factory/people/groups'
import { visibleSecondmentView } from './factory/people/secondments'
import { productView } from './factory/products/products'
import { type Stock, warehousesWithin } from './factory/stock/stock'
import { stockView } from './factory/stock/inventory'
import { peopleWithVisibleOutput, outputView } from './factory/work/output'

/** The part of a row that the user's device may store; undefined if the user may not see the row. */
type View = (row: Row<Fields>) => object | undefined
interface Table {
  layer: string
  kind: Kind
  /**
   * Called once per request; the function it returns runs for each row. Costly lookups of people
   * or teams belong in the outer part.
   */
  view: (request: ApiRequest) => View
  /** Set for tables that grow daily: the people whose rows the user may see, and the field with the date. */
  history?: { people: (request: ApiRequest) => ReturnType<typeof visiblePeople>; day: string }
}

/** Adapts a view of one kind of row to the general type. */
const asView = <T>(view: (row: Row<T>) => object | undefined): View => view as unknown as View
const ifPermitted = (right: Right) => (request: ApiRequest) => (row: Row<Fields>) =>
  request.may(right) ? row : undefined
const trades = (right: Right) => (request: ApiRequest) =>
  asView<Trade>((row) => (request.may(right) ? showTrade(row) : undefined))
/**
 * Everyone in the factory, that is: the queries already restrict rows to `factoryId`.
 */
const everyone = () => (row: Row<Fields>) => row
/**
 * Covers the rows of all people whom the right lets the user see, not just the user's own.
 */
const own = (right: Right) => (request: ApiRequest) => {
  const people = visiblePeople(request, right)
  return (row: Row<Fields>) => (people.has(Number(row.user_id)) ? row : undefined)
}

/**
 * Two tables can share a kind: an account appears in both `factory_users` and `group_members`, so
 * one changed account can produce two entries in the changes.
 */
const TABLES: Record<string, Table> = {
  factory_users: {
    layer: 'L1',
    kind: 'account',
    view(request) {
      const teams = teamsOnRoster(request)
      const show = rosterView(request)
      // Without `teams` there is no limit. A person without a team is looked up as team 0.
      return asView<AccountFields>((row) => (!teams || teams.has(row.group_id ?? 0) ? show(row) : undefined))
    },
  },
  work_groups: { layer: 'L1', kind: 'group', view: (request) => asView<Group>(groupView(request)) },
  group_members: {
    layer: 'L1',
    kind: 'account',
    // Membership isn't stored separately but derived from the account, whose id serves as the id
    // of the entry. Someone without a team keeps an entry with a null `group_id`.
    view: () => (member) => ({ id: member.id, user_id: member.id, group_id: member.group_id ?? null }),
  },
  factory_roles: { layer: 'L1', kind: 'role', view: everyone },
  factory_products: {
    layer: 'L2',
    kind: 'product',
    view: (request) => asView<Product>(productView(request)),
  },
  warehouses: {
    layer: 'L2',
    kind: 'warehouse',
    view: (request) => {
      const reach = warehousesWithin(request)
      return (row) => (!reach || reach.has(row.id) ? row : undefined)
    },
  },
  materials: { layer: 'L2', kind: 'material', view: ifPermitted('warehouse.read') },
  inventory: { layer: 'L3', kind: 'inventory', view: (request) => asView<Stock>(stockView(request)) },
  factory_records: {
    layer: 'L3',
    kind: 'output',
    history: { people: peopleWithVisibleOutput, day: 'created_at' },
    view(request) {
      // `history` already narrows the snapshot's query to these people, but `/sync/changes`
      // fetches a row by its id alone, so the view has to check again.
      const people = peopleWithVisibleOutput(request)
      const show = outputView(request)
      return asView<OutputRecord>((row) => (people.has(row.user_id) ? show(row) : undefined))
    },
  },
  attendance_records: {
    layer: 'L3',
    kind: 'attendance',
    history: { people: (request) => visiblePeople(request, 'attendance.read'), day: 'punch_date' },
    view: own('attendance.read'),
  },
  factory_sales: { layer: 'L4', kind: 'sale', view: trades('sales.read') },
  factory_purchases: { layer: 'L4', kind: 'purchase', view: trades('purchase.read') },
  factory_salaries: {
    layer: 'L4',
    kind: 'salary',
    history: { people: peopleWithVisibleWages, day: 'salary_month' },
    view(request) {
      const people = peopleWithVisibleWages(request)
      const show = statementView(request)
      return asView<Salary>((row) => (people.has(row.user_id) ? show(row) : undefined))
    },
  },
  factory_budgets: { layer: 'L4', kind: 'budget', view: ifPermitted('finance.report.view') },
  factory_borrowing_requests: {
    layer: 'L4',
    kind: 'advance',
    view(request) {
      // Without `history`, nothing narrows the query by person, and this check alone hides other
      // people's rows.
      const people = visiblePeople(request, 'payroll.review')
      const show = advanceView(request)
      return asView<Advance>((row) => (people.has(row.user_id) ? show(row) : undefined))
    },
  },
  secondment_records: {
    layer: 'L5',
    kind: 'secondment',
    view: (request) => asView<Secondment>(visibleSecondmentView(request)),
  },
  announcements: {
    layer: 'L5',
    kind: 'announcement',
    view(request) {
      const visible = announcementFilter(request)
      const show = announcementView(request)
      return asView<Announcement>((row) => (visible(row) ? show(row) : undefined))
    },
  },
  announcement_groups: { layer: 'L5', kind: 'announcement_group', view: everyone },
  announcement_reads: { layer: 'L5', kind: 'announcement_read', view: everyone },
}
const SCHEMA = 1

/** Rights that decide which people's rows a device stores. */
const RIGHTS_OVER_PEOPLE = rights(
  'payroll.review factory.reports.view production.report.view attendance.read member.read',
)

/** Changes when the user may see other people or data than before. The device then loads everything again. */
function permissionVersion(request: ApiRequest) {
  const { user, db } = request
  // People without a restriction yield no `user_id` condition and are recorded as `all`, which
  // differs from any list.
  const people = RIGHTS_OVER_PEOPLE.map((right) => visiblePeople(request, right).rows().user_id ?? 'all')
  const teams = [...(managedTeams(request) ?? ['all'])]
  // The order and content of this list go into the hash. Changing either gives new versions, and
  // devices load everything again.
  const visibility = [
    user.factory_role,
    user.group_id,
    user.permissions,
    permissionsOf(db, user),
    teams,
    people,
  ]
  // Twelve hex digits are 48 bits, which a JavaScript number holds exactly; beyond 53 bits,
  // different hashes could become equal.
  return parseInt(createHash('sha256').update(JSON.stringify(visibility)).digest('hex').slice(0, 12), 16)
}

/**
 * A plain lookup would also find inherited names such as `constructor`.
 */
const tableOf = (name: string) => (Object.hasOwn(TABLES, name) ? TABLES[name] : undefined)

/**
 * Tables without `history` are limited by factory only; spreading `undefined` adds no condition.
 */
const whereVisible = (request: ApiRequest, { history }: Table) => ({
  factory_id: request.factoryId,
  ...history?.people(request).rows(),
})

/** The condition for rows from a day or month on. */
const from = (field: string, day: string) => ({
  [field]: since(field.endsWith('_month') ? day.slice(0, 7) : day),
})
/** The first day after a day, timestamp or month. */
const dayAfter = (value: string) =>
  value.length === 7 ? `${monthAfter(value)}-01` : addDays(value.slice(0, 10), 1)

/** The maximum number of rows of a table that a device stores. */
const MAX_HELD_ROWS = 10_000

/**
 * The first day of a table's history to load: the requested day, or a later one if there would be too many
 * rows. Empty if all rows are loaded.
 */
function firstDayOf(request: ApiRequest, table: Table, requestedDay = '') {
  const day = table.history?.day
  // Tables without a history, and requests without a valid day, load everything, however many rows
  // there are.
  if (!day || !isDay(requestedDay)) return ''
  const [kind, where] = [anyKind(table.kind), whereVisible(request, table)]
  // Counting from the newest, skips 10,000 rows and takes the next one. If it exists, its whole
  // day is left out, so that no day is loaded in part and the limit holds.
  const [beyond] = request.db.page(kind, where, { newest: day, start: MAX_HELD_ROWS, size: 1 }).list
  // Takes the later of the two days. Dates in this form sort as text, and an empty string comes
  // first.
  const first = [requestedDay, beyond ? dayAfter(String(beyond[day])) : ''].sort()[1]!
  // If the limit would leave out no row, the day is dropped and the history counts as complete.
  return request.db.count(kind, { ...where, ...from(day, first) }) < request.db.count(kind, where)
    ? first
    : ''
}

/** The rows that the user's device may store, after the given row id. They are read only as needed. */
function* rowsOf(request: ApiRequest, table: Table, afterId = 0, firstDay = '') {
  const { kind, view, history } = table
  // Built once for the whole run, not per row.
  const show = view(request)
  const where = { ...whereVisible(request, table), ...(history && firstDay && from(history.day, firstDay)) }
  for (const row of request.db.each(anyKind(kind), where, afterId)) {
    const shown = show(row)
    // Hidden rows are skipped here, so callers count what the user may see, not what the query
    // found.
    if (shown) yield shown as { id: number }
  }
}

/**
 * With a fallback of 500 and a maximum of 1000, `abc` and `0` give 500, `-5` gives 1 and `5000`
 * gives 1000.
 */
const clampLimit = (value: string | undefined, fallback: number, most: number) =>
  Math.min(most, Math.max(1, Math.trunc(Number(value)) || fallback))

/**
 * Endpoints from which devices copy a factory's data: snapshots, later changes, and a check for completeness.
 */
export function addSyncRoutes(api: Api) {
  api.get('/sync/changes', (request) => {
    const { db, factoryId, query } = request
    const limit = clampLimit(query.limit, 500, 1000)
    // `show` is filled in when a table's first change turns up, which saves the lookups for tables
    // without changes.
    const views = Object.entries(TABLES).map(([table, { kind, view }]) => ({
      table,
      kind,
      view,
      show: undefined as View | undefined,
    }))
    const rows: object[] = []
    // A device that starts with a new copy doesn't need earlier changes.
    let cursor = query.from === 'now' ? db.lastChange(factoryId) : Number(query.cursor) || 0
    for (const { seq, kind, row_id } of db.changesAfter(factoryId, cursor)) {
      const tables = views.filter((each) => each.kind === kind)
      // A page is only shorter than the limit if it's the last one. Devices rely on that.
      if (rows.length >= limit) break
      // Set after the check above, so the change that no longer fitted is read again next time. It
      // also moves past changes that yield no entry, or the device would receive them forever. A
      // change with two tables is sent whole: with 499 of 500 rows filled, the page ends at 501.
      cursor = seq
      // Reads the row as it is now, not as it was at the change. Several changes to one row
      // therefore all carry its latest state, and a row that is gone becomes a deletion.
      const row = tables.length ? db.first(anyKind(kind), { id: row_id, factory_id: factoryId }) : undefined
      for (const each of tables) {
        const change = { seq, table: each.table, pk: String(row_id) }
        each.show ??= each.view(request)
        const payload = row && each.show(row)
        if (!row) rows.push({ ...change, op: 'delete' })
        else if (payload)
          rows.push({ ...change, op: 'upsert', payload, updated_at: row.updated_at ?? row.created_at })
      }
    }
    return {
      rows,
      next_cursor: cursor,
      permission_version: permissionVersion(request),
      table_ready: true,
      server_time: now(),
    }
  })

  api.get('/sync/snapshot', (request) => {
    const { factoryId, query } = request
    const { layer = '', table = '', after_id = '' } = query
    const common = { layer, table, schema_version: SCHEMA, factory_id: factoryId, server_time: now() }
    const requestedTable = tableOf(table)
    // An unknown table is answered normally, with `table_ready` false and the position unchanged,
    // so the device can tell it from an empty table.
    if (!requestedTable)
      return {
        ...common,
        rows: [],
        next_after_id: after_id,
        has_more: false,
        table_ready: false,
        error: 'table_missing',
      }
    const limit = clampLimit(query.limit, 200, 1000)
    // Requests for further pages contain the first day that the first page returned.
    const since_day = after_id
      ? (query.since_day ?? '')
      : firstDayOf(request, requestedTable, query.since_day)
    const rows: { id: number }[] = []
    let has_more = false
    for (const row of rowsOf(request, requestedTable, Number(after_id) || 0, since_day)) {
      // Stops at the first visible row beyond the limit. With a limit of 200, exactly 200 rows
      // give `has_more` false, and a 201st makes it true without being sent.
      if ((has_more = rows.length === limit)) break
      rows.push(row)
    }
    return {
      ...common,
      rows,
      next_after_id: String(rows.at(-1)?.id ?? after_id),
      has_more,
      table_ready: true,
      since_day,
    }
  })

  api.post('/sync/verify', (request) => {
    const counts = request.body.table_counts
    if (!counts || typeof counts !== 'object' || Array.isArray(counts)) refuse('没有要核对的数据')
    const tables = Object.entries(counts).map(([table, count]) => {
      const requestedTable = tableOf(table)
      // Runs through the views instead of counting in the database, because views can hide rows.
      // An unknown table gives null, which equals no number.
      const expected = requestedTable ? [...rowsOf(request, requestedTable)].length : null
      return { table, expected, held: Number(count), equal: expected === Number(count) }
    })
    // An empty request must not unlock anything, though `every` is true for an empty list.
    return { settlement_unlocked: tables.length > 0 && tables.every(({ equal }) => equal), tables }
  })
}
