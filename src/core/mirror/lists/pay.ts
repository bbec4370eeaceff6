/*
 * Answers queries for wages, budgets and advances from mirrored tables, in the form of the
 * service's replies. Each exported function hands `localFirst` a reader that returns nothing if
 * the mirror can't answer, so that the service is asked instead. The readers for statements and
 * advances first refuse filters that they don't know, then filter, sort and cut out the page. Only
 * then do they fill in missing names from the staff table and test that page for gaps.
 */
import type { Id } from '../../api/types'
import { monthOf } from '../../format/dates'
import type { ListReply } from '../../http/readList'
import type { Advance } from '../../model/pay/advances'
import type { FactoryBudget, FactoryBudgets, SalaryStatement } from '../../model/pay/wages'
import type { StaffMember } from '../../model/people/staff'
import { isShopFloor } from '../../model/work/shopFloor'
import { useUserStore } from '../../stores/user'
import {
  type ServiceRead,
  byId,
  firstNotBlank,
  localPage,
  inChineseOrder,
  isNotBlank,
  isMine,
  hasOnlyKnownFilters,
  isSame,
  latestFirst,
  localFirst,
  pageOf,
  type Paging,
  readLocalFirst,
  readLocalTable,
  staffId,
  viewer,
} from './local'

/**
 * Salary statements, newest month first: see `localFirst`. With a `month`, the mirror by default returns all
 * of that month on one page.
 */
export const salaries = (
  query: Paging & { month?: string; user_id?: Id },
  load: ServiceRead<ListReply<SalaryStatement>>,
) =>
  localFirst(
    '[factoryApi] local salaries read',
    async () => {
      if (!hasOnlyKnownFilters(query, 'month', 'user_id')) return
      const { user_id } = query
      const month = query.month?.slice(0, 7)
      // For '2024-05-17', `month` is '2024-05' and `from` is '2024-05-01', so older rows needn't
      // be on the device. Without a month, all rows are needed.
      const from = month && `${month}-01`
      const rows = await readLocalFirst<SalaryStatement>('factory_salaries', undefined, { from })
      // `rows` is null if the device can't hold what is needed. The list is then empty, and the
      // length test at the end leaves the query to the service.
      const wanted = (rows ?? []).filter(
        (row) =>
          (!isNotBlank(user_id) || isSame(row.user_id, user_id)) &&
          (!month || row.salary_month?.slice(0, 7) === month),
      )
      latestFirst(wanted, (row) => row.salary_month)
      // An incomplete staff table is enough here, since it only fills in blank names and phones.
      // `isComplete` catches names that are still missing.
      const person = byId(await readLocalTable<StaffMember>('factory_users'), staffId)
      // A month is returned as a whole, because it is approved as a whole.
      const list = pageOf(wanted, query, month ? wanted.length : undefined).map((row) => {
        const worker = person.get(String(row.user_id))
        return {
          ...row,
          name: firstNotBlank(row.name, worker?.name),
          phone: firstNotBlank(row.phone, worker?.phone),
        }
      })
      const viewer = useUserStore().userInfo?.id
      // The user's own statement may lack a name; one of another person may not.
      const isComplete = (row: SalaryStatement) =>
        row.user_id != null &&
        isNotBlank(row.salary_month) &&
        (isSame(row.user_id, viewer) || isNotBlank(row.name))
      if (list.length && list.every(isComplete)) return localPage(list, wanted.length)
    },
    load,
  )

function budgetAmount({ amount, amount_cents }: FactoryBudget): number {
  // The blank test is needed because `Number('')` is 0, which would hide the cents. A blank amount
  // with 12550 cents gives 125.5; without usable cents the result is 0.
  if (isNotBlank(amount) && Number.isFinite(Number(amount))) return Number(amount)
  return Number(amount_cents) / 100 || 0
}

/** The factory's budget for each category in a month, by default the current one: see `localFirst`. */
export const factoryBudgets = (query: { period?: string }, load: ServiceRead<FactoryBudgets>) =>
  localFirst(
    '[factoryApi] local budgets read',
    async () => {
      const rows = await readLocalFirst<FactoryBudget>('factory_budgets')
      if (!rows?.length) return
      // An empty period also means the current month. Cutting both sides to seven characters lets
      // '2024-05-01' match '2024-05'.
      const period = (query.period || monthOf()).slice(0, 7)
      const list = rows
        .filter((row) => row.period?.slice(0, 7) === period)
        .map((row) => ({ ...row, amount: budgetAmount(row) }))
      // A month without budgets passes this test, because `every` is true for an empty list, and
      // is answered with an empty list.
      if (!list.every(({ id, category }) => id != null && isNotBlank(category))) return
      list.sort((a, b) => inChineseOrder(a.category, b.category))
      return { period, list, source: 'local' }
    },
    load,
  )

interface AdvanceQuery extends Paging {
  status?: string
}

async function advancesFromMirror(
  query: AdvanceQuery,
  isNamed: boolean,
  isVisible: (row: Advance) => boolean,
) {
  // Without a user id, `isMine` would match rows that have no `user_id` either, because `isSame`
  // treats two missing ids as equal.
  if (!hasOnlyKnownFilters(query, 'status') || viewer().id == null) return
  const rows = await readLocalFirst<Advance>('factory_borrowing_requests')
  if (!rows?.length) return
  // If names aren't needed, `byId(null)` gives an empty map, and the rows keep the names they
  // have.
  const person = byId(isNamed ? await readLocalFirst<StaffMember>('factory_users') : null, staffId)
  const { status = 'all' } = query
  const wanted = rows.filter(
    (row) => isVisible(row) && ([row.status, 'all', ''] as string[]).includes(status),
  )
  const list = pageOf(
    latestFirst(wanted, ({ created_at }) => created_at),
    query,
  ).map((row) => {
    const worker = person.get(String(row.user_id))
    return {
      ...row,
      user_name: isNotBlank(row.user_name) ? row.user_name : worker?.name,
      user_phone: isNotBlank(row.user_phone) ? row.user_phone : worker?.phone,
    }
  })
  const isComplete = (row: Advance) =>
    row.id != null && row.amount != null && isNotBlank(row.status) && (!isNamed || isNotBlank(row.user_name))
  // Only the requested page is tested, but the total counts all matching rows. Unlike in
  // `salaries`, an empty page is a valid answer.
  if (list.every(isComplete)) return localPage(list, wanted.length)
}

/**
 * All advances for managers, their own for workers: see `localFirst`. The mirror holds only those that the
 * user may see.
 */
export const advances = (query: AdvanceQuery, load: () => Promise<ListReply<Advance>>) =>
  localFirst(
    '[factory-borrowing] local list',
    () => {
      // One flag decides both which rows are visible and whether each must have a name.
      const isManaging = !isShopFloor(viewer().role)
      return advancesFromMirror(query, isManaging, (row) => isManaging || isMine(row))
    },
    load,
  )

/** The user's own advances: see `localFirst`. */
export const ownAdvances = (query: Paging, load: () => Promise<ListReply<Advance>>) =>
  localFirst('[factory-borrowing] local myList', () => advancesFromMirror(query, false, isMine), load)
