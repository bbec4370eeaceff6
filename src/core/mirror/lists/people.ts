/*
 * Answers queries for staff, groups, roles, team members and secondments from mirrored tables.
 * Each reader runs inside `localFirst` and returns nothing if the mirror has no usable answer,
 * which sends the query to the service. Tables are joined through `byId` and `isSame`, because an
 * id may be a number in one table and text in another. Where a row carries a copy of a worker's or
 * group's name, the name in the staff or group table takes precedence.
 */
import type { Id, Rows } from '../../api/types'
import type { ListReply } from '../../http/readList'
import type {
  FactoryRole,
  GroupMember,
  GroupMembers,
  OrgNode,
  SecondmentRecord,
  StaffMember,
  StaffQuery,
} from '../../model/people/staff'
import {
  type ServiceRead,
  byId,
  localPage,
  idOf,
  inChineseOrder,
  isChosen,
  isNotBlank,
  hasOnlyKnownFilters,
  isSame,
  latestFirst,
  localFirst,
  pageOf,
  type Paging,
  readLocalFirst,
  staffId,
} from './local'

/**
 * Builds the row field by field, so that other columns of the stored row don't reach the caller.
 * Both `id` and `user_id` get the result of `staffId`, whichever of the two the stored row has.
 * Most missing values become null, and `factory_role` falls back to `role`.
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

/** The staff list: see `localFirst`. Searches and filters are left to the service. */
export const staff = (query: StaffQuery, load: ServiceRead<Rows<StaffMember>>) =>
  localFirst(
    '[factory] local staff read',
    async () => {
      // `hasOnlyKnownFilters` would take `ungrouped: false` for a filter that is set, since its
      // text 'false' isn't blank. Turning it into undefined keeps such queries local, while `true`
      // still goes to the service.
      if (!hasOnlyKnownFilters({ ...query, ungrouped: query.ungrouped || undefined }, 'status')) return
      if (query.status && query.status !== 'active') return
      const rows = await readLocalFirst<StaffMember>('factory_users')
      // A single person without a name sends the whole query to the service, whichever page was
      // requested.
      if (!rows?.length || !rows.every(({ name }) => isNotBlank(name))) return
      const group = byId(await readLocalFirst<OrgNode>('work_groups'), idOf)
      // Without a page size, all rows are on page 1. With 120 rows, `pageSize` 50 and `page` 3,
      // the result is the last 20, and the total stays 120.
      const list = pageOf(rows, query, rows.length).map((row) => ({
        ...rosterRow(row),
        group_name: group.get(String(row.group_id))?.name ?? row.group_name ?? null,
      }))
      return localPage(list, rows.length)
    },
    load,
  )

/**
 * All departments, workshops and teams, newest first: see `localFirst`. The service returns them with a total,
 * the mirror as a plain array.
 */
export const groups = (load: ServiceRead<Rows<OrgNode>>) =>
  localFirst(
    '[factoryApi] local groups read',
    async () => {
      const rows = await readLocalFirst<OrgNode>('work_groups')
      // Nothing is compared here: the result is newest first only as long as the table's rows come
      // oldest first. The same holds for `getGroups`.
      if (rows?.length) return rows.reverse()
    },
    load,
  )

/** The same as `groups`, but the mirror also returns a total. */
export const getGroups = (load: ServiceRead<Rows<OrgNode>>) =>
  localFirst(
    '[staffApi] local groups',
    async () => {
      const rows = await readLocalFirst<OrgNode>('work_groups')
      // Nodes without an id or name are left out and not counted in the total. The service is
      // asked only if none remain.
      const named = rows?.filter(({ id, name }) => id != null && name != null)
      if (named?.length) return localPage(named.reverse())
    },
    load,
  )

/** Permissions are stored as a list or as its JSON text. */
function readTexts(value: unknown): string[] {
  try {
    const list = typeof value === 'string' ? JSON.parse(value) : value
    // Malformed JSON, null and JSON that isn't a list, such as '{}', all give an empty list, so
    // callers can rely on an array. The entries themselves aren't checked.
    return Array.isArray(list) ? list : []
  } catch {
    return []
  }
}

/** The factory's roles, built-in ones first: see `localFirst`. */
export const getRoles = (load: ServiceRead<Rows<FactoryRole>>) =>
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
      if (!roles?.length || !roles.every(({ id, name }) => id != null && isNotBlank(name))) return
      // `is_system` was turned into a number above, so a stored '1' sorts like 1. Within the
      // built-in and the other roles, the lower id comes first.
      return roles.sort((a, b) => b.is_system - a.is_system || Number(a.id) - Number(b.id))
    },
    load,
  )

/** Whether a person works in the factory now; true if the row has no status. */
export const isEmployed = ({ status, employment_status }: StaffMember) =>
  ['active', '', 'null'].includes(String(status ?? employment_status ?? 'active').toLowerCase())

/** A team and its members, the leader first: see `localFirst`. */
export const groupMembers = (groupId: Id, load: ServiceRead<GroupMembers>) =>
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

      // The `group_id` in the staff row decides first. The membership table is used only if this
      // finds nobody.
      let found = people.filter((person) => isSame(person.group_id, group.id) && isEmployed(person))
      if (!found.length) {
        const listed = memberships?.filter((each) => isSame(each.group_id, group.id)) ?? []
        const person = byId(people, staffId)
        // The set removes repeated memberships, also when the same id occurs as 7 and '7'. A
        // member without a staff row becomes an empty array, which `flatMap` drops; the comparison
        // with `member_count` below can then notice the gap.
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
      // This also covers the leader flag: a missing person id would equal a missing `leader_id`,
      // but such a row never gets returned.
      if (!members.every(({ id, name }) => id != null && isNotBlank(name))) return
      members.sort((a, b) => b.is_leader - a.is_leader || inChineseOrder(a.name, b.name))
      // The default applies only if `member_count` is undefined, and then the comparison below
      // always passes. With a stored count of 5 and 4 members found, the service is asked.
      const { id, name, leader_id, member_count = members.length } = group
      // The device may lack members of teams that the user doesn't manage.
      if (member_count !== members.length) return
      return { group: { id, name, leader_id }, members, source: 'local' }
    },
    load,
  )

/** Secondments, newest first, with current names: see `localFirst`. */
export const secondments = (
  query: Paging & { status?: string },
  load: ServiceRead<ListReply<SecondmentRecord>>,
) =>
  localFirst(
    '[factoryApi] local secondments',
    async () => {
      if (!hasOnlyKnownFilters(query, 'status')) return
      const [rows, people, nodes] = await Promise.all([
        readLocalFirst<SecondmentRecord>('secondment_records'),
        readLocalFirst<StaffMember>('factory_users'),
        readLocalFirst<OrgNode>('work_groups'),
      ])
      if (!rows?.length) return
      // If staff or groups can't be read, `byId` gives an empty map, and the names stored in the
      // record are used.
      const [person, group] = [byId(people, staffId), byId(nodes, idOf)]
      const wanted = rows.filter(({ status }) => !isChosen(query.status) || isSame(status, query.status))
      latestFirst(wanted, (row) => row.created_at)
      const list = pageOf(wanted, query).map((row) => {
        // The same name is returned as `worker_name` and `user_name`, and the target group's
        // likewise under two keys, so a caller may read either.
        const worker = person.get(String(row.user_id))?.name ?? row.worker_name ?? row.user_name
        const target = group.get(String(row.to_group_id))?.name ?? row.to_group_name
        // Each of the two bearer fields stands in for the other if that one is missing. If both
        // are set, each keeps its own value.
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
      // Tests only the requested page. An empty one passes, so a status without records gives an
      // empty list with total 0.
      if (list.every(({ id, start_date }) => id != null && isNotBlank(start_date)))
        return localPage(list, wanted.length)
    },
    load,
  )
