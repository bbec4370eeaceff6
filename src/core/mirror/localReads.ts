import type { Id, Rows } from '../api/types'
import { monthOf } from '../format/dates'
import { copyFollower, followCopies, type OldCopy, type TellCopy } from '../http/copies'
import { errorText, isRejection } from '../http/errors'
import type { ListReply } from '../http/readList'
import type { ProductionRecord } from '../model/work/production'
import type { FactoryProduct } from '../model/products/products'
import type {
  FactoryRole,
  GroupMember,
  GroupMembers,
  OrgNode,
  SecondmentRecord,
  StaffMember,
} from '../model/people/staff'
import type {
  InventoryRow,
  Material,
  MaterialList,
  MaterialQuery,
  StockList,
  StockQuery,
  WarehouseInfo,
  WarehouseList,
} from '../model/stock/stock'
import type { PurchaseOrder, SalesOrder } from '../model/trade/trade'
import type { FactoryBudget, FactoryBudgets, SalaryStatement } from '../model/pay/wages'
import { useUserStore } from '../stores/user'
import { isNativeApp } from '@/platform/hosts/native'
import { isLocalReadEnabled, localRows, type Row } from './localDatabase'
import { holdsOwnWrites, lastWord, lookForChanges } from './changeFeed'
import { rowsIn, seederOf, type SeedOptions, type SnapshotTable } from './snapshots'

/** Asks the service; what every read here ends with when this device can't answer completely. */
type Ask<T> = () => Promise<T>

// ---- the mirrored tables

/** What this device holds of a table; null when it holds no mirror. */
export async function readLocalTable<T = Row>(table: SnapshotTable): Promise<T[] | null> {
  // Calls no seeder, in contrast to `readLocalFirst`. The reads below use it for tables that
  // merely add names, where null simply becomes an empty map in `byId`.
  return (await isLocalReadEnabled()) ? ((await rowsIn(table, localRows())) as T[]) : null
}

interface ReadOptions {
  /**
   * Handed on to the seeder. `inventory` turns it off for warehouses and materials, which only
   * describe its stock rows there.
   */
  verify?: boolean
  /** The first day that the question is about; none: all that there ever was. */
  from?: string
}

/**
 * The whole table, filled from the service when it never was: the change feed alone brings only the rows that changed.
 * Null where this device doesn't hold all that the question is about.
 */
export async function readLocalFirst<T = Row>(
  table: SnapshotTable,
  seeder: (options: SeedOptions) => Promise<{ rows?: Row[]; since?: string }> = seederOf(table),
  { verify = true, from = '' }: ReadOptions = {},
): Promise<T[] | null> {
  if (!(await isLocalReadEnabled())) return null
  const { rows = [], since = '' } = await seeder({ verify, from })
  // Days are compared as text, which works because the year comes first. Rows held since the 5th
  // answer a question from the 10th, but not one from the 1st. Without `from`, any `since` at all
  // means that older rows are lacking, and the result is null.
  return since > from ? null : (rows as T[])
}

/**
 * From this device, as long as it holds what was written here; else from the service, and from here only when that gives
 * no answer. A fault of the local copy is never shown.
 */
export async function localFirst<T>(
  read: string,
  readHere: () => Promise<NoInfer<T> | undefined>,
  ask: Ask<T>,
): Promise<T> {
  const tellCopy = copyFollower()
  // Turns a failure of the local read into undefined, so that it counts as "no answer" and leads
  // on to the service.
  const readSafely = () =>
    readHere().catch((failure) => {
      console.warn(`${read} failed, fallback API:`, errorText(failure))
      return undefined
    })
  if (!(await isLocalReadEnabled())) return followCopies(tellCopy, ask)
  // While the copy lacks something written here, a local answer could hide the user's own change,
  // so the service goes first.
  if (!(await holdsOwnWrites())) return askFirst(readSafely, ask, tellCopy)
  const answer = await readSafely()
  // Only undefined or another falsy value leads to the service. An empty list is truthy and would
  // be shown as the answer, so a read that can't vouch for an empty result must return undefined.
  if (!answer) return followCopies(tellCopy, ask)
  // Not awaited: the local answer is returned at once, and a failed look for changes doesn't spoil
  // it.
  lookForChanges(tellCopy).catch(() => undefined)
  return answer
}

/** The service's answer. Without one this device's own, which is an old copy then. */
async function askFirst<T>(
  readHere: () => Promise<T | undefined>,
  ask: Ask<T>,
  tellCopy: TellCopy,
  keep?: () => void,
): Promise<T> {
  // Set by the callback if `ask` delivers an old copy instead of a fresh answer. That counts as no
  // answer from the service below, but remains the last resort.
  let kept: OldCopy | undefined
  // Success and failure are both wrapped in an object, because a failure may be thrown only after
  // the local rows have been tried.
  const asked = await followCopies((copy) => void (kept = copy), ask).then(
    (answer) => ({ answer }),
    (failure: unknown) => ({ failure }),
  )
  if ('answer' in asked && !kept) {
    keep?.()
    return asked.answer
  }
  // A rejection is itself the service's reply, so it is passed on, and no local rows may cover it
  // up.
  if ('failure' in asked && isRejection(asked.failure)) throw asked.failure
  const here = await readHere()
  // The caller learns how old the data is: the time of this device's copy if its rows are used,
  // else that of the copy which `ask` delivered.
  tellCopy(here ? await lastWord() : kept)
  if (here) return here
  // Reached without local rows. A failure is thrown now; otherwise the old copy from `ask` is
  // better than nothing.
  if ('failure' in asked) throw asked.failure
  return asked.answer
}

/** The sign-in whose copy was filled, by what is read. */
const filled = new Map<string, string>()

/** A table that nobody has read would be empty once the service is gone, and lack what was written since. */
async function keepCopy(read: string, readHere: () => Promise<unknown>) {
  // The token is taken before the read. If another user signs in meanwhile, the fill is booked to
  // the old sign-in, and the new one reads again.
  const { token } = useUserStore()
  // If this fails, `filled` stays as it was, and the next answer from the service tries again.
  if (filled.get(read) !== token) await readHere()
  filled.set(read, token)
  await holdsOwnWrites()
}

/** For what a change starts from: the service answers, and the copy here stands in only when no answer comes. */
const serviceFirst = <T>(read: string, readHere: () => Promise<NoInfer<T> | undefined>, ask: Ask<T>) =>
  askFirst(
    () => readHere().catch(() => undefined),
    ask,
    copyFollower(),
    () => {
      // Runs in the background after a fresh answer, so the caller neither waits for it nor sees
      // its failure. `read` serves both as the log text and as the key in `filled`, so questions
      // with different filters share one fill.
      keepCopy(read, readHere).catch((failure) => console.warn(`${read} not kept:`, errorText(failure)))
    },
  )

// ---- what the reads have in common

export const isGiven = (value: unknown) => String(value ?? '').trim() !== ''
/**
 * Passes over blank texts too, which `??` would keep: of '', ' ' and 'A' it returns 'A'. Null if
 * nothing is left.
 */
export const firstGiven = (...texts: (string | null | undefined)[]) => texts.find(isGiven) ?? null
/**
 * Matches the number 7 with the text '7'. Two missing values also count as the same, so the
 * filters below first test whether a value was given.
 */
export const isSame = (one: unknown, other: unknown) => String(one) === String(other)
/**
 * The choice 'all' in a filter means the same as leaving it blank.
 */
const isChosen = (filter: unknown) => isGiven(filter) && filter !== 'all'
const contains = (keyword: string, ...texts: unknown[]) =>
  texts.some((text) =>
    String(text ?? '')
      .toLowerCase()
      .includes(keyword.toLowerCase()),
  )

/** Some tables hold an id as a number, others as text. */
export const byId = <T>(rows: T[] | null, idOf: (row: T) => unknown) =>
  new Map(rows?.map((row) => [String(idOf(row)), row]))

/**
 * Other tables refer to a person by `user_id`, so that wins over the row's own `id` wherever staff
 * are looked up.
 */
export const staffId = ({ user_id, id }: StaffMember) => user_id ?? id
const idOf = ({ id }: { id: unknown }) => id

/** Of the same moment, the later id first: the service does so too, or a row would show on two pages, another on none. */
export function latestFirst<T extends { id?: unknown }>(rows: T[], momentOf: (row: T) => unknown): T[] {
  // Sorts the given array itself, so callers may ignore the result. Moments are compared as text,
  // and rows without one come last. Ids are compared as numbers, which puts 10 before 9; ids that
  // aren't numbers leave the order as it was.
  return rows.sort((one, other) => {
    const [a, b] = [String(momentOf(one) ?? ''), String(momentOf(other) ?? '')]
    if (a !== b) return a < b ? 1 : -1
    return Number(other.id) - Number(one.id) || 0
  })
}

/**
 * The values may arrive as numbers or as text; `pageOf` converts them.
 */
export interface Paging {
  page?: unknown
  pageSize?: unknown
}

/** A filter or an order that is unknown here would be passed over: those questions are the service's. */
export const isOnly = (query: object, ...known: string[]) =>
  Object.entries(query).every(
    ([name, value]) => !isGiven(value) || ['page', 'pageSize', ...known].includes(name),
  )

/** The page that was asked for; whoever names no size gets the usual one. */
export function pageOf<T>(rows: T[], { page, pageSize }: Paging, usual = 20): T[] {
  // With the usual 20, a size of '50' gives 50, 0 or nonsense gives 20, -5 gives 1 and 5000 gives
  // 1000. A larger `usual` raises the upper limit, so that a caller can pass the length of its
  // list to get everything on one page.
  const size = Math.min(Math.max(Math.trunc(Number(pageSize)) || usual, 1), Math.max(usual, 1000))
  // Pages count from 1: page 3 of size 20 starts at index 40. A missing, zero or negative page is
  // taken as the first.
  const start = (Math.max(Math.trunc(Number(page)) || 1, 1) - 1) * size
  return rows.slice(start, start + size)
}

/**
 * `total` counts the matches before paging, so a caller that cut out a page has to pass it.
 */
export const fromHere = <T>(list: T[], total = list.length) => ({ list, total, source: 'local' })

// ---- staff and organisation

interface StaffQuery extends Paging {
  /**
   * Neither this nor `ungrouped` is answered here: once given, they send the question to the
   * service.
   */
  keyword?: string
  ungrouped?: unknown
  status?: string
}

/**
 * Names each column that leaves the mirror, so a new one appears in the roster only if it is added
 * here. Both id fields get the same value, whichever of them the stored row had.
 */
const rosterRow = (row: StaffMember): StaffMember => ({
  id: staffId(row),
  user_id: staffId(row),
  permanent_id: row.permanent_id,
  name: row.name,
  phone: row.phone ?? null,
  salary_type: row.salary_type ?? null,
  monthly_salary: row.monthly_salary ?? null,
  daily_salary: row.daily_salary ?? null,
  hourly_rate: row.hourly_rate ?? null,
  group_id: row.group_id ?? null,
  trade_id: row.trade_id ?? null,
  skill_level: row.skill_level ?? null,
  factory_role: row.factory_role ?? row.role ?? null,
  status: row.status,
  joined_at: row.joined_at,
})

export const staff = (query: StaffQuery, ask: Ask<Rows<StaffMember>>) =>
  localFirst(
    '[factory] local staff read',
    async () => {
      // An `ungrouped` of false would count as a given filter, because its text isn't blank; as
      // undefined it is passed over.
      if (!isOnly({ ...query, ungrouped: query.ungrouped || undefined }, 'status')) return
      if (query.status && query.status !== 'active') return
      const rows = await readLocalFirst<StaffMember>('factory_users')
      // A single person without a name leaves the whole roster to the service.
      if (!rows?.length || !rows.every(({ name }) => isGiven(name))) return
      const group = byId(await readLocalFirst<OrgNode>('work_groups'), idOf)
      // Without a page size, the whole staff is on one page. The group's current name wins over
      // the one stored with the person.
      const list = pageOf(rows, query, rows.length).map((row) => ({
        ...rosterRow(row),
        group_name: group.get(String(row.group_id))?.name ?? row.group_name ?? null,
      }))
      return fromHere(list, rows.length)
    },
    ask,
  )

export const groups = (ask: Ask<Rows<OrgNode>>) =>
  localFirst(
    '[factoryApi] local groups read',
    async () => {
      const rows = await readLocalFirst<OrgNode>('work_groups')
      // Reverses the stored order. An empty table gives undefined, so the service is asked instead
      // of showing no groups.
      if (rows?.length) return rows.reverse()
    },
    ask,
  )

export const getGroups = (ask: Ask<Rows<OrgNode>>) =>
  localFirst(
    '[staffApi] local groups',
    async () => {
      const rows = await readLocalFirst<OrgNode>('work_groups')
      // Unlike `groups`, this drops rows without an id or a name and answers with the rest.
      const named = rows?.filter(({ id, name }) => id != null && name != null)
      if (named?.length) return fromHere(named.reverse())
    },
    ask,
  )

/** Permissions are stored as a list or as its JSON text. */
function readTexts(value: unknown): string[] {
  try {
    // Null, or JSON text that isn't a list, becomes an empty list below, as does text that can't
    // be parsed.
    const list = typeof value === 'string' ? JSON.parse(value) : value
    return Array.isArray(list) ? list : []
  } catch {
    return []
  }
}

export const getRoles = (ask: Ask<Rows<FactoryRole>>) =>
  localFirst(
    '[staffApi] local roles',
    async () => {
      const rows = await readLocalFirst<FactoryRole>('factory_roles')
      const roles = rows?.map((role) => ({
        ...role,
        permissions: readTexts(role.permissions),
        tarvik_permissions: readTexts(role.tarvik_permissions),
        is_system: Number(role.is_system) || 0,
      }))
      if (!roles?.length || !roles.every(({ id, name }) => id != null && isGiven(name))) return
      // System roles come first, then lower ids. The subtraction relies on `is_system` having been
      // made a number above.
      return roles.sort((a, b) => b.is_system - a.is_system || Number(a.id) - Number(b.id))
    },
    ask,
  )

/**
 * `employment_status` counts only where `status` is null or undefined; a blank `status` already
 * means employed. So do two missing values and the text 'null'.
 */
export const isEmployed = ({ status, employment_status }: StaffMember) =>
  ['active', '', 'null'].includes(String(status ?? employment_status ?? 'active').toLowerCase())

/**
 * Sorts names by the rules of the Chinese locale; a plain comparison would go by character codes.
 */
const inChineseOrder = new Intl.Collator('zh-CN').compare

export const groupMembers = (groupId: Id, ask: Ask<GroupMembers>) =>
  localFirst(
    '[factoryApi] local groupMembers',
    async () => {
      const [nodes, people, memberships] = await Promise.all([
        readLocalFirst<OrgNode>('work_groups'),
        readLocalFirst<StaffMember>('factory_users'),
        readLocalFirst<{ group_id: Id; user_id: Id }>('group_members'),
      ])
      const group = nodes?.find(({ id }) => isSame(id, groupId))
      if (!group || !people?.length) return

      let found = people.filter((person) => isSame(person.group_id, group.id) && isEmployed(person))
      // The membership table is consulted only if no employed person's own row names this group.
      if (!found.length) {
        const listed = memberships?.filter((each) => isSame(each.group_id, group.id)) ?? []
        const person = byId(people, staffId)
        // The set drops repeated memberships, and `flatMap` drops ids that the staff table doesn't
        // know.
        found = [...new Set(listed.map(({ user_id }) => String(user_id)))].flatMap(
          (id) => person.get(id) ?? [],
        )
      }
      const members = found.map((person): GroupMember => ({
        id: staffId(person),
        name: person.name,
        phone: person.phone,
        salary_type: person.salary_type,
        base_salary: person.monthly_salary ?? person.base_salary,
        is_leader: isSame(staffId(person), group.leader_id) ? 1 : 0,
      }))
      // Checked before sorting, because the comparison by name needs a name in each row.
      if (!members.every(({ id, name }) => id != null && isGiven(name))) return
      members.sort((a, b) => b.is_leader - a.is_leader || inChineseOrder(a.name, b.name))
      // A group that doesn't state its count takes the number found and so passes the check below.
      // One that states 12 where 9 are found here goes to the service.
      const { id, name, leader_id, member_count = members.length } = group
      // Of other teams, this person's device may hold nobody.
      if (member_count !== members.length) return
      return { group: { id, name, leader_id }, members, source: 'local' }
    },
    ask,
  )

export const secondments = (query: Paging & { status?: string }, ask: Ask<ListReply<SecondmentRecord>>) =>
  localFirst(
    '[factoryApi] local secondments',
    async () => {
      if (!isOnly(query, 'status')) return
      const [rows, people, nodes] = await Promise.all([
        readLocalFirst<SecondmentRecord>('secondment_records'),
        readLocalFirst<StaffMember>('factory_users'),
        readLocalFirst<OrgNode>('work_groups'),
      ])
      if (!rows?.length) return
      const [person, group] = [byId(people, staffId), byId(nodes, idOf)]
      // Has to come before paging, or pages would be short and the total would count rows of other
      // states.
      const wanted = rows.filter(({ status }) => !isChosen(query.status) || isSame(status, query.status))
      latestFirst(wanted, (row) => row.created_at)
      const list = pageOf(wanted, query).map((row) => {
        // The current name from the staff table wins over the one that was stored with the record.
        const worker = person.get(String(row.user_id))?.name ?? row.worker_name ?? row.user_name
        const target = group.get(String(row.to_group_id))?.name ?? row.to_group_name
        // Either field may be the one that is filled. If only `wage_bearer` is set, `cost_bearer`
        // takes its value, and the other way round.
        const bearer = row.cost_bearer ?? row.wage_bearer
        return {
          ...row,
          worker_name: worker,
          user_name: worker,
          from_group_name: group.get(String(row.from_group_id))?.name ?? row.from_group_name,
          to_group_name: target,
          target_group_name: target,
          cost_bearer: bearer,
          wage_bearer: row.wage_bearer ?? bearer,
        }
      })
      // Checks just the rows of the requested page; a flaw on another page doesn't matter yet.
      if (list.every(({ id, start_date }) => id != null && isGiven(start_date)))
        return fromHere(list, wanted.length)
    },
    ask,
  )

// ---- products and output

export const products = (ask: Ask<Rows<FactoryProduct>>) =>
  localFirst(
    '[factory] local products read',
    async () => {
      const rows = await readLocalFirst<FactoryProduct>('factory_products')
      if (rows?.length) return fromHere(rows)
    },
    ask,
  )

interface RecordQuery extends Paging {
  /**
   * Dropped by `records` when falsy; any other value leaves the question to the service.
   */
  summary?: unknown
  user_id?: Id
  work_date?: string
  [filter: string]: unknown
}

/** The device holds what the service has chosen for this person: no role sees less of it. */
export const records = (query: RecordQuery, ask: Ask<Rows<ProductionRecord>>) =>
  localFirst(
    '[factory] local records read',
    async () => {
      const { summary, user_id, work_date } = query
      // A month or a product, say: the service looks for those.
      if (!isOnly({ ...query, summary: summary || undefined }, 'user_id', 'work_date')) return
      // With a day, the copy need only reach back to that day. Without one, `from` stays
      // undefined, and the copy must hold the whole history.
      const from = work_date?.slice(0, 10)
      const rows = await readLocalFirst<ProductionRecord>('factory_records', undefined, { from })
      const wanted = (rows ?? []).filter(
        (row) =>
          (!isGiven(user_id) || isSame(row.user_id, user_id)) &&
          (!work_date || row.work_date?.slice(0, 10) === work_date.slice(0, 10)),
      )
      // Also reached when the device holds too little, since null became an empty list above.
      if (!wanted.length) return
      latestFirst(wanted, (row) => row.created_at ?? row.work_date)
      const [goods, people] = await Promise.all([
        readLocalTable<FactoryProduct>('factory_products'),
        readLocalTable<StaffMember>('factory_users'),
      ])
      const [product, person] = [byId(goods, idOf), byId(people, staffId)]
      const list = pageOf(wanted, query).map((row) => {
        const made = product.get(String(row.product_id))
        // The name stored with the record wins, and today's product table only fills a gap, so
        // renaming a product doesn't change old records that have a name.
        return {
          ...row,
          product_name: firstGiven(row.product_name, made?.name, made?.product_name),
          user_name: firstGiven(row.user_name, person.get(String(row.user_id))?.name),
        }
      })
      if (list.every((row) => row.product_name)) return fromHere(list, wanted.length)
    },
    ask,
  )

// ---- wages and budgets

export const salaries = (
  query: Paging & { month?: string; user_id?: Id },
  ask: Ask<ListReply<SalaryStatement>>,
) =>
  localFirst(
    '[factoryApi] local salaries read',
    async () => {
      if (!isOnly(query, 'month', 'user_id')) return
      const { user_id } = query
      const month = query.month?.slice(0, 7)
      // The copy must reach back to the first of the month, or a statement from its early days
      // could be missing unnoticed. Without a month it must be complete.
      const from = month && `${month}-01`
      const rows = await readLocalFirst<SalaryStatement>('factory_salaries', undefined, { from })
      const wanted = (rows ?? []).filter(
        (row) =>
          (!isGiven(user_id) || isSame(row.user_id, user_id)) &&
          (!month || row.salary_month?.slice(0, 7) === month),
      )
      latestFirst(wanted, (row) => row.salary_month)
      const person = byId(await readLocalTable<StaffMember>('factory_users'), staffId)
      // Whoever approves a month needs all of it.
      const list = pageOf(wanted, query, month ? wanted.length : undefined).map((row) => {
        const worker = person.get(String(row.user_id))
        return {
          ...row,
          name: firstGiven(row.name, worker?.name),
          phone: firstGiven(row.phone, worker?.phone),
        }
      })
      const viewer = useUserStore().userInfo?.id
      // Viewers may see their own statement without a name, but another person's needs one to tell
      // whose it is.
      const isComplete = (row: SalaryStatement) =>
        row.user_id != null && isGiven(row.salary_month) && (isSame(row.user_id, viewer) || isGiven(row.name))
      // `every` is true for an empty list, hence the test of its length: no statements here means
      // asking the service.
      if (list.length && list.every(isComplete)) return fromHere(list, wanted.length)
    },
    ask,
  )

function budgetAmount({ amount, amount_cents }: FactoryBudget): number {
  // A blank amount would become 0 as a number, so it is ruled out first, and the cents are used:
  // 12345 becomes 123.45. If they are no number either, the result is 0.
  if (isGiven(amount) && Number.isFinite(Number(amount))) return Number(amount)
  return Number(amount_cents) / 100 || 0
}

export const factoryBudgets = (query: { period?: string }, ask: Ask<FactoryBudgets>) =>
  localFirst(
    '[factoryApi] local budgets read',
    async () => {
      const rows = await readLocalFirst<FactoryBudget>('factory_budgets')
      if (!rows?.length) return
      const period = (query.period || monthOf()).slice(0, 7)
      const list = rows
        .filter((row) => row.period?.slice(0, 7) === period)
        .map((row) => ({ ...row, amount: budgetAmount(row) }))
      // An empty list passes and is returned: the table has rows and was read without a starting
      // day, so this period really has no budgets in it.
      if (!list.every(({ id, category }) => id != null && isGiven(category))) return
      list.sort((a, b) => inChineseOrder(a.category, b.category))
      return { period, list, source: 'local' }
    },
    ask,
  )

// ---- stock

const INACTIVE: unknown[] = ['inactive', '0', 0, false]
/**
 * A missing status counts as active. The list is matched exactly, which is why zero stands in it
 * both as text and as a number.
 */
const isActive = ({ status }: { status?: unknown }) =>
  !INACTIVE.includes(status) && String(status).toLowerCase() !== 'deleted'

/**
 * With `forceApi` the service comes first, but this device still answers if the service can't be
 * reached.
 */
export const inventory = (query: StockQuery, ask: Ask<StockList>) =>
  (query.forceApi ? serviceFirst : localFirst)(
    '[factoryApi] local inventory read',
    async () => {
      const stock = await readLocalFirst<InventoryRow>('inventory')
      if (!stock?.length) return
      const [stores, stuff, goods] = await Promise.all([
        readLocalFirst<WarehouseInfo>('warehouses', undefined, { verify: false }),
        readLocalFirst<Material>('materials', undefined, { verify: false }),
        readLocalTable<FactoryProduct>('factory_products'),
      ])
      const [warehouse, material, product] = [byId(stores, idOf), byId(stuff, idOf), byId(goods, idOf)]
      // Materials and products are looked up with the same id, and a material wins. If neither is
      // known, the id itself becomes part of a substitute name, so such a row doesn't send the
      // question to the service.
      const rows = stock.map((row): InventoryRow => {
        const key = String(row.material_id)
        const [made, bought] = [product.get(key), material.get(key)]
        return {
          ...row,
          warehouse_name: warehouse.get(String(row.warehouse_id))?.name ?? null,
          item_name: bought?.name ?? made?.name ?? (row.material_id == null ? null : `物料#${key}`),
          item_spec: bought?.spec ?? bought?.specification ?? made?.specification ?? null,
          item_unit: bought?.unit ?? made?.unit ?? null,
          item_type: made && !bought ? 'product' : 'material',
        }
      })
      // Runs before the filters, because they compare these names: a row without one might be
      // wrongly left out. Thus one unknown warehouse is enough to ask the service.
      if (!rows.every((row) => isGiven(row.item_name) && isGiven(row.warehouse_name))) return

      const { warehouse_id, type, keyword } = query
      const found = rows.filter(
        (row) =>
          (!isChosen(warehouse_id) || isSame(row.warehouse_id, warehouse_id)) &&
          (!isChosen(type) || row.item_type === type) &&
          (!keyword || contains(keyword, row.item_name, row.item_spec)) &&
          // The places in closed warehouses are empty for good.
          (Number(row.quantity) !== 0 || isActive(warehouse.get(String(row.warehouse_id)) ?? {})),
      )
      // Without a page size, everything found is on one page.
      const list = pageOf(found, query, found.length)
      return { inventory: list, list, total: found.length }
    },
    ask,
  )

export const inventoryMaterials = (query: MaterialQuery, ask: Ask<MaterialList>) =>
  localFirst(
    '[factoryApi] local inventoryMaterials',
    async () => {
      const { status = 'active', category, keyword, warehouse_id } = query
      // Materials out of use are rare to look for, and the service tells their states apart.
      if (!['active', 'all'].includes(status)) return
      const rows = await readLocalFirst<Material>('materials')
      if (!rows?.length) return
      const stock = isGiven(warehouse_id) ? await readLocalFirst<InventoryRow>('inventory') : undefined
      const held = stock?.filter((row) => isSame(row.warehouse_id, warehouse_id))
      // Stays undefined if no warehouse was asked for, which lets all materials pass below. An
      // empty set, in contrast, lets none pass.
      const heldIds = held && new Set(held.map(({ material_id }) => String(material_id)))
      const list = rows.filter(
        (row) =>
          isActive(row) &&
          (!isChosen(category) || row.category === category) &&
          (!keyword || contains(keyword, row.name, row.spec ?? row.specification, row.code)) &&
          (!heldIds || heldIds.has(String(row.id))),
      )
      return { list, materials: list, total: list.length }
    },
    ask,
  )

async function activeWarehouses(warehouseId?: Id): Promise<WarehouseList | undefined> {
  const rows = await readLocalFirst<WarehouseInfo>('warehouses')
  if (!rows?.length) return
  // If no warehouse fits, the empty list is still an answer; only an empty table leads to the
  // service.
  const list = rows.filter((row) => isActive(row) && (!isGiven(warehouseId) || isSame(row.id, warehouseId)))
  return { list, warehouses: list }
}

export const inventoryWarehouses = (query: { warehouse_id?: Id }, ask: Ask<WarehouseList>) =>
  localFirst('[factoryApi] local inventoryWarehouses', () => activeWarehouses(query.warehouse_id), ask)

export const warehouses = (ask: Ask<WarehouseList>) =>
  localFirst('[factoryApi] local warehouses read', () => activeWarehouses(), ask)

// ---- purchases and sales

interface TradeQuery extends Paging {
  /** Past the copy on this device. */
  forceApi?: boolean
  /**
   * Like the three filters below, not applied here: any given value leaves the question to the
   * service.
   */
  keyword?: string
  status?: string
  supplier?: string
  customer?: string
}

async function activeOrders<T extends PurchaseOrder | SalesOrder>(
  table: 'factory_purchases' | 'factory_sales',
  query: TradeQuery,
  dayOf: (row: T) => string | undefined,
): Promise<T[] | undefined> {
  const { forceApi } = query
  // Returning undefined makes `localFirst` ask the service. `forceApi` is listed as known because
  // even false would count as a given filter.
  if (forceApi === true || !isNativeApp() || !isOnly(query, 'forceApi')) return
  const rows = await readLocalFirst<T>(table)
  const active = rows?.filter((row) => !row.status || row.status === 'active')
  // Sorted by the day of the trade, or by the time of entry where no day is stored. Without active
  // orders the result is undefined, and the service decides.
  if (active?.length) return latestFirst(active, (row) => dayOf(row) ?? row.created_at)
}

export const purchases = (query: TradeQuery, ask: Ask<ListReply<PurchaseOrder>>) =>
  localFirst(
    '[factory] local purchases read',
    async () => {
      const orders = await activeOrders<PurchaseOrder>(
        'factory_purchases',
        query,
        (order) => order.purchase_date,
      )
      // Looks at all active orders, not just the requested page, so one nameless product on any
      // page leaves the question to the service.
      if (orders?.every((order) => isGiven(order.product_name)))
        return fromHere(pageOf(orders, query), orders.length)
    },
    ask,
  )

export const sales = (query: TradeQuery, ask: Ask<ListReply<SalesOrder>>) =>
  localFirst(
    '[factory] local sales read',
    async () => {
      const orders = await activeOrders<SalesOrder>('factory_sales', query, (order) => order.sale_date)
      // Needs no product names, unlike `purchases`: any active sales on this device are enough to
      // answer.
      if (orders) return fromHere(pageOf(orders, query), orders.length)
    },
    ask,
  )
