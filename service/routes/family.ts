/*
 * Serves groups whose members see parts of each other's ledgers, and keeps their memberships,
 * invitation codes and profiles of people without accounts. Routes that act on an existing group
 * first look up the caller's membership; accepting an invitation goes by the code instead. No
 * figures are stored here: sharedEntries reads the member's own ledger at each request and drops
 * what the switches or the type of group hide, and the totals and daily rows are built from what
 * is left. Memberships must end through leave, which also voids the codes and hands on ownership.
 */
import { randomBytes } from 'node:crypto'
import type {
  FamilyDaily,
  FamilyGroup,
  FamilyManagedProfile,
  FamilyMemberRow,
  FamilyOverview,
  FamilySwitches,
  FamilyTotals,
} from '../../src/core/model/family'
import type { Account } from '../accounts'
import type { Api, ApiRequest } from '../api'
import { type BookItem, ledgerEntriesOf, figuresOf } from './book'
import { monthOf, monthsOfYear, today } from '../clock'
import type { Database, StoredForm, Row, AllFields } from '../database'
import { requestedDay, flag, requestedMonth, number, text } from '../fields'
import { refuse } from '../refusal'
import { isMonthSettled } from './factory/pay/payMonths'

/**
 * Adds these kinds of records to the database's own list, so that calls such as
 * db.find('family_member', ...) are typed.
 */
declare module '../database' {
  interface Kinds {
    family_group: StoredForm<Omit<FamilyGroup, 'id'>, GroupFields>
    family_member: StoredForm<FamilySwitches, MemberFields>
    family_invite: { group_id: number; code: string }
    family_managed: ManagedFields
  }
}

/** A family, or people travelling together. These share expenses, but never wages. */
interface GroupFields {
  name: string
  type: 'family' | 'event'
  tier: 'family' | 'event_free'
}

/** What a member shares with the others. */
interface Switches {
  /**
   * Covers income from every source, entered by hand or not, as well as deductions from wages.
   */
  wage_visible: 0 | 1
  /**
   * Fines need this switch as well as wage_visible, since they are expenses that come from wages.
   */
  expense_visible: 0 | 1
  /**
   * While this is 0, others get totals but no single days. What the member sees of the own ledger
   * isn't affected.
   */
  detail_visible: 0 | 1
}
interface MemberFields extends Switches {
  group_id: number
  user_id: number
  role: 'owner' | 'member'
}
type Member = Row<MemberFields>

/** A family member without an account, such as a child, who may get one later. */
interface ManagedFields {
  group_id: number
  name: string
  status: 'active' | 'promoted'
  /**
   * The user id of the account, not the id of its family_member row; null until the promotion.
   */
  member_id: number | null
}

const requestedName = (value: unknown, demand: string) => {
  // Spreading counts code points instead of UTF-16 units, so a simple emoji counts as 1 and not as
  // 2.
  const name = text(value)
  return name && [...name].length <= 20 ? name : refuse(demand)
}

const membersOf = (db: Database, groupId: number) => db.find('family_member', { group_id: groupId })

/** The user's membership in a group. Without one, the request is refused. */
function membership({ db, user }: ApiRequest, groupId: unknown) {
  // A group that doesn't exist and one the user isn't in get the same answer, so the reply doesn't
  // tell which ids are in use.
  const member = db.first('family_member', { group_id: number(groupId) || 0, user_id: user.id })
  return member ?? refuse('你不在这个组里', 403)
}

/**
 * Goes through membership first, so outsiders get its refusal and members who aren't the owner get
 * this one. Returns the membership row, not the group.
 */
function ownership(request: ApiRequest, groupId: unknown) {
  const member = membership(request, groupId)
  return member.role === 'owner' ? member : refuse('只有组长可以这样做', 403)
}

/** Adds a member, who at first shares only totals. In travel groups, wages are never shared. */
export function joinFamily(
  db: Database,
  { id, type }: Row<GroupFields>,
  user: Account,
  role: MemberFields['role'],
) {
  // Callers must make sure that the user isn't in the group yet, as the invitation route does; a
  // second row would list the person twice.
  return db.insert('family_member', {
    group_id: id,
    user_id: user.id,
    role,
    wage_visible: type === 'family' ? 1 : 0,
    expense_visible: 1,
    detail_visible: 0,
  })
}

/**
 * Removes a member, and the group if he was the last one. If he was the owner, another member becomes it.
 * Deletes the invitation codes, so that he can't return uninvited.
 */
function leave(db: Database, { id, group_id, role }: Member) {
  // Removed first, so that membersOf below can't pick the leaving member as the successor.
  db.remove('family_member', id)
  for (const invite of db.find('family_invite', { group_id })) db.remove('family_invite', invite.id)
  const [next] = membersOf(db, group_id)
  // role is 'owner' here, so the successor simply takes over the value of the one who left.
  if (next && role === 'owner') db.change('family_member', next.id, { role })
  if (next) return
  // Reached when nobody is left. The profiles go with the group, since no member could open them
  // any more.
  for (const managed of db.find('family_managed', { group_id })) db.remove('family_managed', managed.id)
  db.remove('family_group', group_id)
}

/** Removes a person from all groups before the account is deleted. */
export function leaveFamilies(db: Database, userId: number) {
  // Overviews read the nickname from each member's account, so a membership must not outlive it.
  for (const member of db.find('family_member', { user_id: userId })) leave(db, member)
}

/**
 * The entries that a member shares with the group, as on the member's own pages. Travel groups only see
 * expenses entered for that trip.
 */
function sharedEntries(db: Database, { id, type }: Row<GroupFields>, member: Member, period: string) {
  const isJourney = type === 'event'
  const showsWages = member.wage_visible && !isJourney
  // period may be a month such as '2025-03' or a year such as '2025'.
  return ledgerEntriesOf(db, db.get('account', member.user_id)!, period).filter((item) => {
    if (isJourney && item.journey_id !== id) return false
    // An expense that wasn't entered by hand is a deduction from wages, so it needs both switches.
    // With wages hidden and expenses shared, a manual expense of 30 stays, while a fine of 20 and
    // a manual income of 50 drop out.
    const isOfWages = item.type === 'income' || item.source !== 'manual'
    return (!isOfWages || showsWages) && (item.type === 'income' || member.expense_visible)
  })
}

/** Whether a month with wages from several factories waits for one of them to settle it. */
function awaitsFactories(db: Database, userId: number, month: string, items: BookItem[]) {
  // Entries without a factory add nothing: ids 4, 4, null and 7 give the set of 4 and 7. A single
  // factory doesn't hold a month back, settled or not.
  const factories = new Set(items.flatMap(({ factory_id }) => factory_id ?? []))
  return (
    factories.size > 1 &&
    [...factories].some((factoryId) => !isMonthSettled({ db, factoryId }, userId, month))
  )
}

/**
 * Gives the amounts even while the status says that a factory has yet to settle. The items must
 * already be cut down to this month and to what the member shares.
 */
function monthTotals(
  db: Database,
  { user_id: userId }: Member,
  month: string,
  items: BookItem[],
): AllFields<FamilyTotals> {
  const { total, expense, balance } = figuresOf(items)
  const status = awaitsFactories(db, userId, month, items) ? 'pending_multi_factory' : 'ok'
  return { income: total, expense, balance, status }
}

/** A member's totals for a year, and for each of its months so far. */
function yearTotals(
  db: Database,
  member: Member,
  year: string,
  items: BookItem[],
): AllFields<FamilyTotals & Pick<FamilyMemberRow, 'months'>> {
  // Months are 'YYYY-MM' strings, so comparing them as text compares them in time. Seen in March
  // 2025, the year 2025 lists January to March, and a later month only if it has entries;
  // otherwise such entries would count in the year but appear in no month.
  const months = monthsOfYear(year)
  const { total, expense, balance } = figuresOf(items)
  // The year's own status stays 'ok'; a month that waits for a factory says so in its own entry.
  return {
    income: total,
    expense,
    balance,
    status: 'ok',
    months: months
      .filter((month) => month <= monthOf(today()) || items.some(({ date }) => date.startsWith(month)))
      .map((month) => ({
        month: number(month.slice(5)),
        ...monthTotals(
          db,
          member,
          month,
          items.filter(({ date }) => date.startsWith(month)),
        ),
      })),
  }
}

function overview(request: ApiRequest): FamilyOverview {
  const { db, query } = request
  const group = db.get('family_group', membership(request, query.groupId).group_id)!
  // Without a month in the query, January just completes the date. Only the year is used then, and
  // the members get yearly totals.
  const month = requestedMonth({ year: query.year ?? today().slice(0, 4), month: query.month ?? '1' })
  const year = month.slice(0, 4)
  const members = membersOf(db, group.id).map((member) => ({
    ...describe(db, member),
    ...(query.month
      ? monthTotals(db, member, month, sharedEntries(db, group, member, month))
      : yearTotals(db, member, year, sharedEntries(db, group, member, year))),
  }))
  return { group, members }
}

/**
 * Picks the fields one by one, so the membership row's own id and group_id don't go out with the
 * answer.
 */
const describe = (db: Database, member: Member) =>
  ({
    user_id: member.user_id,
    name: db.get('account', member.user_id)!.nickname,
    role: member.role,
    wage_visible: member.wage_visible,
    expense_visible: member.expense_visible,
    detail_visible: member.detail_visible,
  }) satisfies FamilyMemberRow

function memberDay(request: ApiRequest): FamilyDaily {
  const { db, user, query, id: userId } = request
  const { group_id } = membership(request, query.groupId)
  // Searched within the group just checked, so being in one group with someone is the condition
  // for seeing that person's day.
  const member = db.first('family_member', { group_id, user_id: userId }) ?? refuse('成员不存在', 404)
  if (!member.detail_visible && member.user_id !== user.id) refuse('该成员仅开放汇总，明细未放开', 403)
  const day = requestedDay(query.date)
  // The month is read and then cut to the day, so the same switches apply as for the totals. A
  // fine of 2,000 fen becomes -20, and an entry without a note shows its category.
  const rows = sharedEntries(db, db.get('family_group', group_id)!, member, monthOf(day))
    .filter(({ date }) => date === day)
    .map(({ id, type, source, note, category_name, fen }) => ({
      id,
      type,
      isWage: source !== 'manual',
      note: note || category_name,
      // Fines are listed with the wages, as negative amounts.
      amount: (source !== 'manual' && type === 'expense' ? -fen : fen) / 100,
    }))
  const rowsOf = (isWage: boolean) =>
    rows
      .filter((row) => row.isWage === isWage)
      .map(({ id, type, note, amount }) => ({ id, type, note, amount }))
  return { wageRows: rowsOf(true), bookRows: rowsOf(false) }
}

/**
 * Changes the caller's own row, found through membership, so nobody can open another member's
 * ledger. In a travel group wage_visible can be set but has no effect, as sharedEntries ignores it
 * there.
 */
function setVisibility(request: ApiRequest) {
  const { db, body } = request
  const member = membership(request, body.groupId)
  const changes: Partial<Switches> = {}
  // Switches left out of the body keep their value.
  for (const name of ['wage_visible', 'expense_visible', 'detail_visible'] as const)
    if (body[name] !== undefined) changes[name] = flag(body[name]) ? 1 : 0
  const { user_id, ...switches } = describe(db, db.change('family_member', member.id, changes))
  return { userId: user_id, ...switches }
}

function addGroupRoutes(api: Api) {
  api.get('/family/my-groups', ({ db, user }) => ({
    groups: db.find('family_member', { user_id: user.id }).map(({ group_id, role }) => {
      const group = db.get('family_group', group_id)!
      // Tells the client that expenses can carry this group's id as their journey_id.
      return { ...group, role, takes_journey_id: group.type === 'event' }
    }),
  }))
  api.post('/family/groups', ({ db, user, body }) => {
    const tier = body.tier === 'family' || body.tier === 'event_free' ? body.tier : refuse('请选择组类型')
    const name = requestedName(body.name, '组名必填且最多20个字')
    // 'event_free' becomes the type 'event'. What is shared depends on the type, not on the tier.
    const group = db.insert('family_group', { name, tier, type: tier === 'family' ? 'family' : 'event' })
    joinFamily(db, group, user, 'owner')
    return { groupId: group.id, name, tier, type: group.type }
  })
  api.patch('/family/groups/:id', (request) => {
    const { group_id } = ownership(request, request.id)
    return request.db.change('family_group', group_id, {
      name: requestedName(request.body.name, '组名必填且最多20个字'),
    })
  })
  api.post('/family/leave', (request) => {
    leave(request.db, membership(request, request.body.groupId))
  })

  api.post('/family/invites', (request) => {
    const { group_id } = membership(request, request.body.groupId)
    // Members who aren't the owner may invite too. 32 random bytes in hex make a code of 64
    // characters.
    const { code } = request.db.insert('family_invite', { group_id, code: randomBytes(32).toString('hex') })
    return { code }
  })
  api.post('/family/invites/accept', ({ db, user, body }) => {
    // Accepting doesn't delete the code, so one code can bring in several people until a member
    // leaves.
    const invite =
      db.first('family_invite', { code: text(body.code) }) ?? refuse('邀请码无效，请让家人重新生成')
    const { group_id } = invite
    if (db.first('family_member', { group_id, user_id: user.id })) refuse('你已经在这个组里了')
    joinFamily(db, db.get('family_group', group_id)!, user, 'member')
    return { groupId: group_id }
  })
}

function addManagedRoutes(api: Api) {
  const profileView = ({ id, name, status }: Row<ManagedFields>): AllFields<FamilyManagedProfile> => ({
    id,
    name,
    status,
  })
  api.get('/family/managed', (request) => {
    const { group_id } = membership(request, request.query.groupId)
    return { profiles: request.db.find('family_managed', { group_id }).map(profileView) }
  })
  api.post('/family/managed', (request) => {
    const { group_id } = membership(request, request.body.groupId)
    const name = requestedName(request.body.name, '姓名必填且最多20个字')
    return profileView(
      request.db.insert('family_managed', { group_id, name, status: 'active', member_id: null }),
    )
  })
  api.post('/family/managed/:id/promote', (request) => {
    const { db, body, id } = request
    const owner = ownership(request, body.groupId)
    const { group_id } = owner
    // Searching with the group's id keeps an owner from promoting a profile that belongs to
    // another group.
    const profile = db.first('family_managed', { group_id, id }) ?? refuse('被代记人不存在', 404)
    // Only people who accepted an invitation are members, so nobody is added without consent.
    const member = db.first('family_member', { group_id, user_id: number(body.user_id) || 0 })
    // Both ids are those of membership rows; comparing them keeps the owner from naming himself.
    if (!member || member.id === owner.id) return refuse('对方还没有接受本组的邀请，请先把邀请码发给TA')
    return profileView(
      db.change('family_managed', profile.id, { status: 'promoted', member_id: member.user_id }),
    )
  })
}

/** Endpoints for families and travel groups, whose members see parts of each other's ledgers. */
export function addFamilyRoutes(api: Api) {
  addGroupRoutes(api)
  api.get('/family/overview', overview)
  api.get('/family/members', (request) => {
    const { group_id } = membership(request, request.query.groupId)
    return { members: membersOf(request.db, group_id).map((member) => describe(request.db, member)) }
  })
  api.get('/family/members/:id/daily', memberDay)
  api.patch('/family/members/visibility', setVisibility)
  addManagedRoutes(api)
}
