/*
 * Answers requests about a factory's people: the roster, the teams, loans between teams, and
 * leaving or coming back. Handlers keep no state between requests; they read rows through the
 * shared helpers and turn accounts into roster entries with rosterView. Edits to a person fetch
 * him through changeable or memberOf, while roleAsked, setWages and teamAsked turn the body into
 * permitted values for the write. Exit rows with status 'left' feed both the resigned part of the
 * roster and re-employment. Teams form a tree through parent_id, and the code that walks it needs
 * that tree to stay free of loops.
 */
import {
  type Account,
  type AccountFields,
  type FactoryRole,
  hashPassword,
  NEW_ACCOUNT,
  newShareCode,
  revokeSessions,
} from '../accounts'
import type { Api, Ask } from '../api'
import { now } from '../clock'
import type { Row } from '../database'
import { dayAsked, flag, mentions, pick, text } from '../fields'
import { refuse } from '../refusal'
import { paged, resource } from '../resource'
import { initialPassword } from '../settings'
import {
  byId,
  endMembership,
  enterFactory,
  type Group,
  idsOf,
  isBoss,
  memberOf,
  membersOf,
  moveMember,
  needBoss,
  note,
  own,
  ownRows,
  from0,
  readsWages,
  rosterView,
  subordinate,
  teamsInCharge,
  withSubgroups,
} from './factoryShared'

/**
 * The roles a request may assign. 'boss' is missing on purpose of the lookup in roleAsked: asking
 * for it finds nothing and is refused like an unknown role.
 */
const ROLES: FactoryRole[] = ['manager', 'director', 'admin', 'finance', 'inspector', 'warehouse', 'worker']

/** Only the boss makes anybody more than a worker; nobody makes a second boss. */
function roleAsked(ask: Ask, before?: FactoryRole | null) {
  // The role may come under either name; role wins when both are sent.
  const asked = text(ask.body.role ?? ask.body.factory_role)
  // A blank or unchanged role passes before any check of rank, so somebody who is not the boss can
  // send a whole form back with the current role in it. A person without a role becomes 'worker'.
  if (!asked || asked === before) return before ?? 'worker'
  if (before === 'boss') refuse('老板不能改变自己的职位')
  const role = ROLES.find((each) => each === asked) ?? refuse('没有这个职位')
  // Without the boss, only a newcomer asked for as 'worker' gets through. Someone who already has
  // a role cannot be changed even downwards: 'finance' to 'worker' also ends in 403.
  if (!isBoss(ask) && (role !== 'worker' || before)) refuse('仅老板可以改变职位', 403)
  return role
}

/**
 * Checks the asker's rights first and then fetches the person through subordinate, so the id is
 * not looked up for somebody without the right. Handlers use the account it returns instead of
 * fetching by id themselves.
 */
function changeable(ask: Ask, id: unknown, ...rights: string[]) {
  ask.demand(...rights)
  return subordinate(ask, id)
}

/**
 * Collects only the wage fields the request carries, so a rate left out stays as stored. Nothing
 * is checked against the member here; setWages does that.
 */
function wagesAsked(ask: Ask) {
  const { body } = ask
  const rates = ['monthly_salary', 'daily_salary', 'hourly_rate'].filter((field) => body[field] !== undefined)
  const types = ['piece', 'daily', 'monthly', 'hourly']
  // Rates are rounded to two decimals, and a result of 0 is stored as null: 25.678 gives 25.68,
  // while 0.004 rounds to 0 and so becomes null.
  const wages = Object.fromEntries(
    rates.map((field) => [field, Math.round(from0(body[field]) * 100) / 100 || null]),
  )
  const type = text(body.salary_type)
  // An unknown salary type is dropped without a refusal, and the rates sent with it still count.
  return types.includes(type) ? { ...wages, salary_type: type as Account['salary_type'] } : wages
}

/**
 * Returns the wage fields that really differ, for the caller to put into its own db.change; the
 * account is not written here. The note is written at once, though, so call this only when the
 * change is about to be made.
 */
export function setWages(ask: Ask, member: Account) {
  // A field the account lacks counts as null, so clearing a rate that was never set is no change.
  const asked = Object.entries(wagesAsked(ask)).filter(
    ([field, value]) => value !== (member[field as keyof Account] ?? null),
  )
  // Leaving before the demand lets an editor without the wage right save a form that repeats the
  // present wages.
  if (!asked.length) return {}
  ask.demand('salary.rate.manage')
  note(ask, '工资', `修改${member.nickname}的工资标准`)
  return Object.fromEntries(asked) as Partial<AccountFields>
}

/** The team a person is to be put into; none takes him out of his own. */
function teamAsked(ask: Ask, groupId: unknown) {
  // A missing, null or zero id means no team, and the function then returns null.
  const group = groupId ? own<Group>(ask, 'group', groupId, '班组不存在') : undefined
  const teams = teamsInCharge(ask)
  // When teamsInCharge gives nothing, the asker is not limited to certain teams; otherwise the
  // target must be one of his.
  if (group && teams && !teams.has(group.id)) refuse('目标班组不在您的管理范围内', 403)
  return group?.id ?? null
}

/**
 * A departure as stored. It carries its own name, phone and role, so the roster can show the
 * person without reading his account.
 */
interface Exit {
  [field: string]: unknown
  user_id: number
  worker_name: string
  phone: string | null
  factory_role: FactoryRole
  group_id: number | null
  status: string
}

/** People who left and were not taken back, as rows of the roster. */
function resigned(ask: Ask) {
  // Gives an empty list instead of refusing, so an asker without this right still gets the rest of
  // the roster.
  if (!ask.may('member.read')) return []
  // The id is that of the person, not of the exit row, to match the active entries. The team is
  // blanked even if the exit row holds one, so a filter by team never finds these people, while
  // the filter for ungrouped people does.
  return ownRows<Exit>(ask, 'exit', { status: 'left' }).map((exit) => ({
    id: exit.user_id,
    user_id: exit.user_id,
    permanent_id: String(exit.user_id),
    name: exit.worker_name,
    phone: exit.phone,
    factory_role: exit.factory_role,
    role: exit.factory_role,
    group_id: null,
    group_name: null,
    status: 'resigned',
    employment_status: 'resigned',
  }))
}

function roster(ask: Ask) {
  const { keyword = '', group_id, ungrouped } = ask.query
  // Either query name works, and leaving both out means 'active'.
  const status = ask.query.status || ask.query.employment_status || 'active'
  const teams = teamsInCharge(ask)
  // A leader limited to certain teams sees their members and also himself, even when he belongs to
  // none of them.
  const active = membersOf(ask)
    .filter((member) => !teams || teams.has(member.group_id ?? 0) || member.id === ask.user.id)
    .map(rosterView(ask))
  // 'resigned' gives only those who left, 'all' gives both lists, and a value such as 'ungrouped'
  // or the default 'active' gives present members only.
  const people = [
    ...(status === 'resigned' ? [] : active),
    ...(/all|resigned/.test(status) ? resigned(ask) : []),
  ]
  // The filters add up: a person must pass the ungrouped, team and keyword tests together. Query
  // values are text, hence the Number around group_id before the strict comparison.
  return people
    .filter(
      (person) => !(flag(ungrouped) || ungrouped === 'true' || status === 'ungrouped') || !person.group_id,
    )
    .filter((person) => !group_id || person.group_id === Number(group_id))
    .filter((person) => mentions(keyword, person.name, person.phone, person.id))
}

function answerRoster(api: Api) {
  api.get('/factory/staff', (ask) => paged(roster(ask), ask.query))
  // Ids that match no member are left out silently, so the list can be shorter than the request,
  // and it follows the order of membersOf, not that of the ids.
  api.post('/factory/staff/batch-get', (ask) => {
    const ids = idsOf(ask.body.ids)
    const list = membersOf(ask)
      .filter(({ id }) => ids.includes(id))
      .map(rosterView(ask))
    return { list, total: list.length }
  })
  // Builds a handler from a test on the account. The same list goes out as both list and managers,
  // whichever of the routes below uses it.
  const few = (choose: (member: Account) => boolean) => (ask: Ask) => {
    const list = membersOf(ask).filter(choose).map(rosterView(ask))
    return { list, managers: list, total: list.length }
  }
  // The test is only 'not a worker', so the boss is in this list too.
  api.get(
    '/factory/staff/managers',
    few(({ factory_role }) => factory_role !== 'worker'),
  )
  api.get(
    '/factory/staff/workers',
    few(({ factory_role }) => factory_role === 'worker'),
  )
  // Leaves out only the boss, so managers appear both here and in the list of managers.
  api.get(
    '/factory/staff/employees',
    few(({ factory_role }) => factory_role !== 'boss'),
  )
  // Offers the teams teamAsked would accept as a target, because both go by teamsInCharge.
  api.get('/factory/staff/transfer-targets', (ask) => {
    ask.demand('member_mgmt', 'staff.transfer')
    const teams = teamsInCharge(ask)
    const list = ownRows<Group>(ask, 'group')
      .filter(({ id }) => !teams || teams.has(id))
      .map(({ id, name }) => ({ id, name }))
    return { list, total: list.length }
  })
  api.get('/factory/retro-permissions', (ask) => {
    ask.demand('member.read')
    return {
      user_ids: membersOf(ask)
        .filter(({ can_retro_record }) => can_retro_record)
        .map(({ id }) => id),
    }
  })

  api.post('/factory/staff', (ask) => {
    ask.demand('staff.add', 'member_mgmt')
    const { body, db } = ask
    const name = text(body.name, 30) || refuse('请填写姓名')
    const phone = text(body.phone) || null
    if (phone && !/^1\d{10}$/.test(phone)) refuse('请填写正确的手机号')
    // The search covers accounts everywhere, not just in this factory: a phone belongs to one
    // account, and its holder has to join by invitation instead of being created twice.
    if (phone && db.first('account', { phone })) refuse('该手机号已注册，请让对方用邀请码加入')
    // The password is optional. A typed one needs 8 characters; without one the account gets
    // initialPassword(), and either way need_change_password is set.
    const typed = text(body.password)
    if (typed && typed.length < 8) refuse('密码至少 8 位')
    const account = db.insert<AccountFields>('account', {
      ...NEW_ACCOUNT,
      username: name,
      nickname: name,
      phone,
      password: hashPassword(typed || initialPassword()),
      need_change_password: true,
      share_code: newShareCode(),
    })
    const member = enterFactory(ask, account.id, ask.factoryId, { factory_role: roleAsked(ask) })
    note(ask, '人员', `新增员工${name}`)
    return rosterView(ask)(member)
  })
  // Shared by the delete route, the leave route and an edit that sets the status to 'resigned', so
  // each of them demands 'staff.delete' and leaves the same note.
  const leave = (ask: Ask) => {
    const member = changeable(ask, ask.id, 'staff.delete')
    note(ask, '人员', `${member.nickname}移出工厂`)
    return endMembership(ask, member, { reason: text(ask.body.reason) })
  }
  api.put('/factory/staff/:id', (ask) => {
    const { body, db } = ask
    // Has to come before the edit rights are demanded, because leaving needs a different right
    // from editing.
    if (text(body.status) === 'resigned') return leave(ask)
    const member = changeable(ask, ask.id, 'staff.edit', 'member_mgmt')
    // A field left out keeps its stored value. A name that is sent but blank is refused, whereas a
    // blank phone clears the number.
    const name = body.name === undefined ? member.nickname : text(body.name, 30) || refuse('请填写姓名')
    const phone = body.phone === undefined ? member.phone : text(body.phone) || null
    // Only a real change of phone needs the boss, so others can send the old number back. As the
    // number differs from the member's own, any account found with it below belongs to somebody
    // else.
    if (phone !== member.phone) {
      needBoss(ask)
      if (phone && !/^1\d{10}$/.test(phone)) refuse('请填写正确的手机号')
      if (phone && db.first('account', { phone })) refuse('该手机号已被使用')
    }
    const password = text(body.password)
    if (password) needBoss(ask)
    if (password && password.length < 8) refuse('密码至少 8 位')
    if (password) revokeSessions(db, member.id, ask.session?.id)
    // roleAsked and setWages run while the fields are being put together, so a refusal from either
    // stops the account from being written. The role comes first, so no wage note is left when the
    // role is refused.
    const changed = db.change<AccountFields>('account', member.id, {
      nickname: name,
      phone,
      factory_role: roleAsked(ask, member.factory_role),
      ...setWages(ask, member),
      ...(password ? { password: hashPassword(password), need_change_password: true } : {}),
    })
    // Left out, the team stays as it is; sent as null, the person is taken out of his team.
    const { groupId } = body
    return rosterView(ask)(
      groupId === undefined ? changed : moveMember(ask, changed, teamAsked(ask, groupId)),
    )
  })
  api.delete('/factory/staff/:id', leave)
  api.post('/factory/staff/:id/leave', leave)
  api.post('/factory/staff/:id/transfer', (ask) => {
    const member = changeable(ask, ask.id, 'staff.transfer', 'member_mgmt')
    return rosterView(ask)(moveMember(ask, member, teamAsked(ask, ask.body.toGroupId)))
  })
  api.put('/factory/staff/:id/retro-permission', (ask) => {
    const member = changeable(ask, ask.id, 'permission.manage')
    // Holding the right is not enough to switch this on or off for oneself; that takes the boss.
    if (member.id === ask.user.id) needBoss(ask)
    const can_retro_record = flag(ask.body.enabled)
    ask.db.change<AccountFields>('account', member.id, { can_retro_record })
    return { id: member.id, can_retro_record: Number(can_retro_record) }
  })
  // When the wages sent match the stored ones, setWages gives no fields and leaves no note.
  api.put('/factory/wages/:id', (ask) => {
    const member = changeable(ask, ask.id, 'salary.rate.manage')
    return rosterView(ask)(ask.db.change<AccountFields>('account', member.id, setWages(ask, member)))
  })
}

/** Teams with what their cards show. */
export function groupView(ask: Ask) {
  // The lists and indexes are read once here and shared by the returned function, so showing many
  // teams does not read the tables again for each. Use a fresh view after a write, since the
  // counts come from this snapshot.
  const groups = ownRows<Group>(ask, 'group')
  const members = membersOf(ask)
  const known = byId(groups)
  const names = byId(members)
  const roles = byId(ownRows<{ name: string }>(ask, 'role'))
  // A top team is level 1, its child 2, its grandchild 3; a team whose parent is not found counts
  // as a top team. The recursion ends only if parents form no loop, which the check on saving a
  // team upholds.
  const levelOf = (group: Row<Group>): number => {
    const parent = known.get(group.parent_id ?? 0)
    return parent ? levelOf(parent) + 1 : 1
  }
  // The counts cover direct members and direct children only, not those further down.
  return (group: Row<Group>) => {
    const role = roles.get(group.default_role_id ?? 0)
    return {
      ...group,
      level: levelOf(group),
      default_role: role ? { id: role.id, name: role.name } : null,
      leader_name: names.get(group.leader_id ?? 0)?.nickname ?? null,
      member_count: members.filter(({ group_id }) => group_id === group.id).length,
      child_count: groups.filter(({ parent_id }) => parent_id === group.id).length,
      product_count: group.product_ids.length,
    }
  }
}

/** Teams within teams, each with its people; a keyword leaves what it names, and the way there. */
function groupTree(ask: Ask) {
  const groups = ownRows<Group>(ask, 'group').map(groupView(ask))
  const people = membersOf(ask).map(rosterView(ask))
  const word = (ask.query.keyword ?? '').trim()
  // Builds one level and calls itself for the next. named says that a team higher up already
  // matched, in which case everything beneath is kept. People without a team appear nowhere in the
  // tree.
  const below = (parent: number | null, named: boolean): object[] =>
    groups
      .filter(({ parent_id }) => (parent_id ?? null) === parent)
      .flatMap((group) => {
        // Without a keyword, includes matches every name, so the whole tree comes back.
        const whole = named || group.name.includes(word)
        const children = [
          ...below(group.id, whole),
          ...people
            .filter(({ group_id, name }) => group_id === group.id && (whole || name.includes(word)))
            .map((person) => ({ ...person, isWorker: true })),
        ]
        // A team that does not match stays if something beneath it does. If C lies in B and B in
        // A, a keyword naming one worker of C gives A, B and C with only that worker.
        return whole || children.length ? [{ ...group, children }] : []
      })
  return below(null, false)
}

/**
 * product_ids has to start as a list, because groupView reads its length and productsOf searches
 * it without checking.
 */
const NEW_GROUP = {
  parent_id: null,
  icon: '📁',
  icon_color: 'c-blue',
  leader_id: null,
  default_role_id: null,
  scope_enabled: 0,
  product_ids: [],
}

function answerGroups(api: Api) {
  const write = ['workshop.manage']
  const group = (ask: Ask) => own<Group>(ask, 'group', ask.id, '班组不存在')
  // Wage fields go out only if the asker may read wages and rosterView put them on the person. The
  // leader comes first, then the others by name in Chinese order.
  const members = (ask: Ask) => {
    const { id, name, leader_id } = group(ask)
    const seesWages = readsWages(ask)
    const list = membersOf(ask)
      .filter(({ group_id }) => group_id === id)
      .map(rosterView(ask))
      .map((person) => ({
        id: person.id,
        name: person.name,
        phone: person.phone,
        ...(seesWages && 'salary_type' in person
          ? { salary_type: person.salary_type, base_salary: person.monthly_salary }
          : {}),
        is_leader: Number(person.id === leader_id),
      }))
      .sort((a, b) => b.is_leader - a.is_leader || a.name.localeCompare(b.name, 'zh'))
    return { group: { id, name, leader_id }, members: list, list, total: list.length }
  }
  // A product that is no longer active is hidden here but stays in product_ids, so groupView's
  // product_count can be higher than this total.
  const productsOf = (ask: Ask) => {
    const ids = group(ask).product_ids
    const list = ownRows(ask, 'product')
      .filter(({ id, status }) => ids.includes(id) && status === 'active')
      .map(({ id, name, unit, price_mode }) => ({ id, name, unit, price_mode }))
    return { list, total: list.length }
  }
  // The way in and out of a team for the routes below: the person must be changeable by the asker,
  // and the target must pass teamAsked. A null target takes him out.
  const place = (ask: Ask, userId: unknown, groupId: number | null) => {
    const member = changeable(ask, userId, 'workshop.manage', 'staff.transfer')
    return rosterView(ask)(moveMember(ask, member, teamAsked(ask, groupId)))
  }
  const takeOut = (ask: Ask) => {
    const userId = Number(ask.params.userId)
    // Without this, a request naming one team could take the person out of another he has since
    // moved to.
    if (memberOf(ask, userId).group_id !== group(ask).id) refuse('该员工不在这个班组')
    return place(ask, userId, null)
  }

  api.get('/factory/groups/tree', groupTree)
  api.get('/groups/tree', groupTree)
  api.get('/factory/groups/leader-check', (ask) => {
    const { group_id = null, id } = ask.user
    const team = group_id ? own<Group>(ask, 'group', group_id) : undefined
    return { group_id, group_name: team?.name ?? null, is_leader: team?.leader_id === id }
  })
  api.get('/factory/groups/:id/children', (ask) => {
    const show = groupView(ask)
    const current = group(ask)
    return {
      current: show(current),
      departments: ownRows<Group>(ask, 'group', { parent_id: current.id }).map(show),
      personnel: membersOf(ask)
        .filter(({ group_id }) => group_id === current.id)
        .map(rosterView(ask)),
    }
  })
  api.get('/factory/groups/:id/members', members)
  api.post('/factory/groups/:id/members', (ask) =>
    place(ask, ask.body.user_id ?? ask.body.userId, group(ask).id),
  )
  api.delete('/factory/groups/:id/members/:userId', takeOut)
  api.post('/factory/groups/:id/assign', (ask) => place(ask, ask.body.userId, group(ask).id))
  api.post('/factory/groups/:id/unassign/:userId', takeOut)
  api.get('/factory/groups/:id/products', productsOf)
  api.get('/factory/groups/:id/bound-products', productsOf)
  api.put('/factory/groups/:id/products', (ask) => {
    ask.demand(...write)
    // Repeated ids and ids of no known product are dropped without a refusal: 3, 3 and 99 with
    // only 3 known are stored as 3.
    const known = new Set(ownRows(ask, 'product').map(({ id }) => id))
    const product_ids = [...new Set(idsOf(ask.body.product_ids))].filter((id) => known.has(id))
    ask.db.change<Group>('group', group(ask).id, { product_ids })
    return productsOf(ask)
  })
  api.put('/factory/groups/:id/settings', (ask) => {
    ask.demand(...write)
    // The body is laid over the stored row, and the checks below work on the merged values. An
    // empty default role clears it.
    const { id, name, default_role_id } = { ...group(ask), ...pick(ask.body, 'name', 'default_role_id') }
    return ask.db.change<Group>('group', id, {
      name: text(name, 30) || refuse('请输入名称'),
      default_role_id: default_role_id ? own(ask, 'role', default_role_id, '角色不存在').id : null,
    })
  })
  resource(api, '/factory/groups', 'group', {
    write,
    defaults: NEW_GROUP,
    view: groupView,
    check(fields, ask, before) {
      const parent_id = fields.parent_id ? own(ask, 'group', fields.parent_id, '上级组织不存在').id : null
      // Only an edit can close a loop, since a new team has no children yet. With team 2 under
      // team 1, moving 1 under 2 is refused; otherwise levelOf would never finish.
      if (before && parent_id && withSubgroups(ownRows<Group>(ask, 'group'), [before.id]).has(parent_id))
        refuse('不能移到自己的下级组织')
      const { icon, icon_color, scope_enabled, default_role_id: role, leader_id: leader } = fields
      // The product list is carried over from the stored row whatever the body says; only the
      // products route changes it. The leader must be a member of the factory but need not belong
      // to this team.
      return {
        name: text(fields.name, 30) || refuse('请输入名称'),
        icon: text(icon, 20),
        icon_color: text(icon_color, 20),
        scope_enabled: Number(flag(scope_enabled)),
        parent_id,
        leader_id: leader ? memberOf(ask, leader).id : null,
        default_role_id: role ? own(ask, 'role', role, '角色不存在').id : null,
        product_ids: before?.product_ids ?? [],
      }
    },
    // A team must be empty before it goes, so that no child team or member is left pointing at a
    // deleted row.
    beforeDelete(row, ask) {
      if (ownRows(ask, 'group', { parent_id: row.id }).length) refuse('请先删除下级组织')
      if (membersOf(ask).some(({ group_id }) => group_id === row.id)) refuse('请先移出组内人员')
    },
  })
}

/** A worker lent to another team for a time, and people who left or came back. */
function answerMoves(api: Api) {
  // Names are looked up afresh so that renamed people and teams show correctly; the stored
  // worker_name serves once the person is no longer a member. The target team's name goes out
  // under two field names.
  const lent = (ask: Ask) => {
    const people = byId(membersOf(ask))
    const groups = byId(ownRows<Group>(ask, 'group'))
    return (row: Row) => ({
      ...row,
      worker_name: people.get(Number(row.user_id))?.nickname ?? row.worker_name,
      from_group_name: groups.get(Number(row.from_group_id))?.name ?? null,
      to_group_name: groups.get(Number(row.to_group_id))?.name ?? null,
      target_group_name: groups.get(Number(row.to_group_id))?.name ?? null,
    })
  }
  api.get('/secondments', (ask) => {
    ask.demand('member.read')
    const { status = 'all' } = ask.query
    // filter makes a new array, so the reverse below turns only that copy around and puts the last
    // stored row first.
    const rows = ownRows(ask, 'secondment').filter((row) => status === 'all' || row.status === status)
    return paged(rows.reverse().map(lent(ask)), ask.query, 20)
  })
  api.post('/secondments', (ask) => {
    needBoss(ask)
    const { body, db, factoryId } = ask
    const worker = memberOf(ask, body.user_id)
    const target = own<Group>(ask, 'group', body.target_group_id, '请选择目标班组')
    const start_date = dayAsked(body.start_date, '') || refuse('请输入开始日期')
    const end_date = dayAsked(body.end_date, '') || refuse('请输入结束日期')
    // The days are compared as text, which follows the calendar only while they are written year
    // first with padded months and days.
    if (end_date < start_date) refuse('结束日期不能早于开始日期')
    if (worker.group_id === target.id) refuse('该员工已在这个班组')
    // One person has at most one active loan; it must be ended before the next begins.
    if (ownRows(ask, 'secondment', { user_id: worker.id, status: 'active' }).length)
      refuse('该员工已在借调中')
    // Only the loan is recorded; the worker's own group_id is not changed here. Any cost bearer
    // other than 'target' or 'shared' is stored as 'original'.
    const row = db.insert('secondment', {
      factory_id: factoryId,
      user_id: worker.id,
      worker_name: worker.nickname,
      from_group_id: worker.group_id ?? null,
      to_group_id: target.id,
      start_date,
      end_date,
      cost_bearer: ['target', 'shared'].includes(text(body.cost_bearer))
        ? text(body.cost_bearer)
        : 'original',
      reason: text(body.reason),
      status: 'active',
    })
    return lent(ask)(row)
  })
  api.put('/secondments/:id/end', (ask) => {
    needBoss(ask)
    const { id } = own(ask, 'secondment', ask.id)
    return lent(ask)(ask.db.change('secondment', id, { status: 'ended', ended_at: now() }))
  })

  api.get('/exits', (ask) => {
    needBoss(ask)
    const { type = 'all' } = ask.query
    const rows = ownRows(ask, 'exit').filter((row) => type === 'all' || row.type === type)
    return paged(rows.reverse(), ask.query, 20)
  })
  api.post('/exits', (ask) => {
    needBoss(ask)
    const { body } = ask
    const member = memberOf(ask, body.user_id)
    // Anything but 'fire' counts as an ordinary departure.
    const type = text(body.type) === 'fire' ? 'fire' : 'exit'
    note(ask, '人员', `${member.nickname}${type === 'fire' ? '被开除' : '离职'}`)
    return endMembership(ask, member, { type, date: dayAsked(body.date), reason: text(body.reason) })
  })
  api.put('/exits/:id/reemploy', (ask) => {
    needBoss(ask)
    // The id in this path is the person's, not the exit row's. He may have left more than once, so
    // the last of his open exits decides which role he gets back.
    const exits = ownRows<Exit>(ask, 'exit', { user_id: ask.id, status: 'left' })
    const last = exits.at(-1) ?? refuse('没有找到离职记录', 404)
    // Membership of any factory blocks this, so a person who has since joined another one cannot
    // be pulled out of it.
    if (ask.db.get<AccountFields>('account', ask.id)?.factory_id) refuse('该员工已加入工厂')
    const role = last.factory_role ?? 'worker'
    return rosterView(ask)(enterFactory(ask, ask.id, ask.factoryId, { factory_role: role }))
  })
}

export function answerStaff(api: Api) {
  answerRoster(api)
  answerGroups(api)
  answerMoves(api)
}
