/*
 * Serves the tree of teams in a factory and changes their settings, members and products. Teams
 * point to their parent and people to their team; levels, counts and the tree itself are computed
 * from these links on each request. Changes first check that the user manages the teams involved,
 * and that he holds the rights of any role that a person or team gains through them. Views for
 * teams and people turn the stored rows into the answers.
 */
import type {
  GroupMember,
  GroupMembers,
  OrgNode,
  OrgNodeSettings,
} from '../../../../src/core/model/people/staff'
import type { Account } from '../../../accounts'
import type { Api, ApiRequest } from '../../../api'
import type { Row, AllFields } from '../../../database'
import { pick, text } from '../../../fields'
import { needGrantableRights, grantsOf } from '../../../permissions'
import { refuse } from '../../../refusal'
import { resource } from '../../../resource'
import { type Group, leads, withSubgroups } from '../base/teams'
import { memberOf, membersOf } from '../base/members'
import { endSecondments } from './secondments'
import { moveMember, placeMember } from './membership'
import { needManagedTeam, managedMember, visibleTeam, managedTeams } from '../base/managedPeople'
import { rosterView } from '../base/roster'
import { auditChanges, byId, idsOf, ownRow, ownRows } from '../base/shared'

/**
 * Returns the id of the team to which a person is to be moved, or null for none. The user must manage the
 * team and hold all rights that the person gets from the team's default role.
 */
export function targetTeamId(request: ApiRequest, groupId: unknown, member: Account) {
  const group = groupId ? ownRow(request, 'group', groupId, '班组不存在') : undefined
  // Without a set of teams the user isn't limited to some of them. Taking a person out of his team
  // passes as well, because there is no target to check.
  const teams = managedTeams(request)
  if (group && teams && !teams.has(group.id)) refuse('目标班组不在您的管理范围内', 403)
  // A person with a role of his own skips this check, as the team's default role doesn't apply to
  // him.
  const role = !member.custom_role_id && request.db.get('role', group?.default_role_id ?? 0)
  if (role) needGrantableRights(request, role.permissions, grantsOf(request.db, member))
  return group?.id ?? null
}

/** Returns a function that adds the leader's name, the default role and counts to a team. */
export function groupView(request: ApiRequest) {
  // These lists are read once and shared by all calls of the returned function. A view created
  // before a change therefore goes on showing the old counts and names.
  const groups = ownRows(request, 'group')
  const members = membersOf(request)
  const known = byId(groups)
  const names = byId(members)
  const roles = byId(ownRows(request, 'role'))
  // A team without a known parent has level 1, its subteam 2, and a team below that 3. The
  // recursion ends only because the check of a team refuses to move it below itself.
  const levelOf = (group: Row<Group>): number => {
    const parent = known.get(group.parent_id ?? 0)
    return parent ? levelOf(parent) + 1 : 1
  }
  return (group: Row<Group>): AllFields<Omit<OrgNode, 'children' | 'isWorker' | 'workerCount'>> => {
    const role = roles.get(group.default_role_id ?? 0)
    // The counts cover one level: a team with 3 members and one subteam of 5 people has a
    // member_count of 3 and a child_count of 1.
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

/**
 * Teams with their subteams and members. A keyword keeps matching teams and people, and the teams above them.
 */
function groupTree(request: ApiRequest) {
  const groups = ownRows(request, 'group').map(groupView(request))
  const people = membersOf(request).map(rosterView(request))
  // Every name includes the empty text, so without a keyword the whole tree is returned.
  const keyword = (request.query.keyword ?? '').trim()
  // Collects the teams directly below a parent, and null stands for the top. parentMatches is
  // handed down, so everything below a matching team is kept.
  const below = (parent: number | null, parentMatches: boolean): OrgNode[] =>
    groups
      .filter(({ parent_id }) => (parent_id ?? null) === parent)
      .flatMap((group) => {
        const matches = parentMatches || group.name.includes(keyword)
        // Subteams come before people. If only one person in a subteam matches, the subteam holds
        // just him, and the team above holds just that subteam.
        const children = [
          ...below(group.id, matches),
          ...people
            .filter(({ group_id, name }) => group_id === group.id && (matches || name.includes(keyword)))
            .map((person) => ({ ...person, isWorker: true })),
        ]
        // An empty array makes flatMap drop a team that neither matches nor contains a match.
        return matches || children.length ? [{ ...group, children }] : []
      })
  // People without a team don't appear, because people are added only below a team.
  return below(null, false)
}

/**
 * Checks a new default role for a team. The user must hold its rights, unless the team has the role already.
 */
function requestedRole(request: ApiRequest, id: unknown, before?: number | null) {
  // Replacing or removing a role takes its rights away, which requires holding them.
  if (before && before !== Number(id))
    needGrantableRights(request, request.db.get('role', before)?.permissions ?? [])
  if (!id) return null
  const role = ownRow(request, 'role', id, '角色不存在')
  // Keeping the role skips both checks, so a manager can still rename a team whose role was set by
  // the boss.
  if (role.id !== before) {
    needGrantableRights(request, role.permissions)
    // The role would let members see other teams, which the user can't see himself.
    if (managedTeams(request)) refuse('班组的角色请老板来设置', 403)
  }
  return role.id
}

/**
 * Deletes the subteams and takes all members out of their teams. They stay in the factory with their wages,
 * and people seconded to these teams return to their own.
 */
function emptyBranch(request: ApiRequest, id: number) {
  // The set includes the team itself, so its direct members are taken out too.
  const branch = withSubgroups(ownRows(request, 'group'), [id])
  endSecondments(request, ({ to_group_id }) => branch.has(to_group_id))
  for (const member of membersOf(request))
    if (branch.has(member.group_id ?? 0)) moveMember(request, member, null)
  // The team's own row is left to the deletion that this function prepares.
  branch.delete(id)
  for (const below of branch) request.db.remove('group', below)
}

const NEW_GROUP: Partial<Group> = {
  parent_id: null,
  icon: '📁',
  icon_color: 'c-blue',
  leader_id: null,
  default_role_id: null,
  scope_enabled: 0,
  product_ids: [],
}

/**
 * Looks the team up without checking whether the user manages it. Changes need managedGroup or
 * targetTeamId for that.
 */
const requestedTeam = (request: ApiRequest) => ownRow(request, 'group', request.id, '班组不存在')

/** The requested team, if the user manages it. */
function managedGroup(request: ApiRequest) {
  const found = requestedTeam(request)
  needManagedTeam(request, found.id)
  return found
}

function members(request: ApiRequest): AllFields<Omit<GroupMembers, 'source'>> {
  const { id, name, leader_id } = requestedTeam(request)
  // The leader comes first and the others follow by name. A leader who belongs to another team
  // isn't in this list, although leader_id still names him.
  const list = membersOf(request)
    .filter(({ group_id }) => group_id === id)
    .map(rosterView(request))
    .map(({ id, name, phone, salary_type, monthly_salary }): AllFields<GroupMember> => ({
      id,
      name,
      phone,
      salary_type,
      base_salary: monthly_salary,
      is_leader: id === leader_id ? 1 : 0,
    }))
    .sort((a, b) => b.is_leader - a.is_leader || a.name.localeCompare(b.name, 'zh'))
  return { group: { id, name, leader_id }, members: list }
}

function productsOf(request: ApiRequest) {
  const ids = requestedTeam(request).product_ids
  // A product that is no longer active keeps its place in product_ids but isn't listed. With 5
  // ids, one of them inactive, the total is 4 while the team's product_count is 5.
  const list = ownRows(request, 'product', { status: 'active' })
    .filter(({ id }) => ids.includes(id))
    .map((product) =>
      pick(product, 'id', 'name', 'unit', 'unit_price', 'price_mode', 'wage_mode', 'default_warehouse_id'),
    )
  return { list, total: list.length }
}

/**
 * Moves a person into a team, or out of his team if groupId is null. Both ends are checked:
 * managedMember covers the person and targetTeamId the new team.
 */
function putIntoTeam(request: ApiRequest, userId: unknown, groupId: number | null) {
  request.demand('workshop.manage', 'staff.transfer')
  const member = managedMember(request, userId)
  return rosterView(request)(placeMember(request, member, targetTeamId(request, groupId, member)))
}

function removeFromTeam(request: ApiRequest) {
  const userId = Number(request.params.userId)
  const member = memberOf(request, userId)
  // If he has already been moved elsewhere, a repeated or late request leaves him in his new team.
  if (member.group_id !== requestedTeam(request).id) return rosterView(request)(member)
  return putIntoTeam(request, userId, null)
}

function changeSettings(request: ApiRequest) {
  const before = managedGroup(request)
  request.needUnchanged(before)
  // The stored values come first, so that those picked from the request replace them.
  const { name, default_role_id, leader_id } = {
    ...before,
    ...pick(request.body, 'name', 'default_role_id', 'leader_id'),
  }
  // The previous role is passed along because requestedRole compares the two. The leader is looked
  // up among the members of the factory and needn't belong to this team.
  const settings: AllFields<OrgNodeSettings> = {
    name: text(name, 'name') || refuse('请输入名称'),
    default_role_id: requestedRole(request, default_role_id, before.default_role_id),
    leader_id: leader_id ? memberOf(request, leader_id).id : null,
  }
  return request.db.change('group', before.id, settings)
}

/** One team with its subteams and members. */
function teamContents(request: ApiRequest) {
  const show = groupView(request)
  const current = requestedTeam(request)
  // Only direct subteams and members are listed; deeper levels show up merely in the child_count
  // of a subteam.
  return {
    current: show(current),
    departments: ownRows(request, 'group', { parent_id: current.id }).map(show),
    personnel: membersOf(request)
      .filter(({ group_id }) => group_id === current.id)
      .map(rosterView(request)),
  }
}

/** Endpoints for workshops and teams: members, leaders and products. */
export function addGroupRoutes(api: Api) {
  api.get('/factory/groups/tree', groupTree)
  api.get('/groups/tree', groupTree)
  api.get('/factory/groups/leader-check', (request) => {
    // A user without a team gets null for the team and false for is_leader, not an error.
    const { group_id = null } = request.user
    const team = group_id ? ownRow(request, 'group', group_id) : undefined
    return { group_id, group_name: team?.name ?? null, is_leader: Boolean(team && leads(team, request.user)) }
  })
  api.get('/factory/groups/:id/children', teamContents)
  api.get('/factory/groups/:id/members', members)
  // Accepts the person's id under either spelling of the field.
  api.post('/factory/groups/:id/members', (request) =>
    putIntoTeam(request, request.body.user_id ?? request.body.userId, requestedTeam(request).id),
  )
  api.delete('/factory/groups/:id/members/:userId', removeFromTeam)
  api.post('/factory/groups/:id/assign', (request) =>
    putIntoTeam(request, request.body.userId, requestedTeam(request).id),
  )
  api.post('/factory/groups/:id/unassign/:userId', removeFromTeam)
  api.get('/factory/groups/:id/products', productsOf)
  api.get('/factory/groups/:id/bound-products', (request) => {
    // Called only for its refusal. A user who may read members can see the products of other teams
    // as well.
    if (!request.may('member.read')) visibleTeam(request, request.id)
    return productsOf(request)
  })
  api.put('/factory/groups/:id/products', (request) => {
    const known = new Set(ownRows(request, 'product').map(({ id }) => id))
    // Unknown ids are dropped, not refused: if 9 doesn't exist, [1, 2, 9] is stored as [1, 2].
    // Inactive products count as known here, so they can stay assigned.
    const product_ids = idsOf(request.body.product_ids).filter((id) => known.has(id))
    request.db.change('group', managedGroup(request).id, { product_ids })
    return productsOf(request)
  })
  api.put('/factory/groups/:id/settings', changeSettings)
  resource(api, '/factory/groups', 'group', {
    defaults: NEW_GROUP,
    view: groupView,
    after: auditChanges('组织'),
    // Runs for new teams and for changes; before is missing for a new one.
    check(fields, request, before) {
      const parent_id = fields.parent_id
        ? ownRow(request, 'group', fields.parent_id, '上级组织不存在').id
        : null
      // A loop of parents would make levelOf recurse without end, and groupTree would no longer
      // reach these teams from the top. The set includes the team itself, so it can't become its
      // own parent either.
      if (before && parent_id && withSubgroups(ownRows(request, 'group'), [before.id]).has(parent_id))
        refuse('不能移到自己的下级组织')
      // A move requires managing both the team and its new parent. For a new team only the parent
      // is checked, and that check receives null if there is none.
      if (before) needManagedTeam(request, before.id)
      // By moving a team below his own, the user would get to manage it.
      if (parent_id !== before?.parent_id) needManagedTeam(request, parent_id)
      const { icon, icon_color, default_role_id: role, leader_id: leader } = fields
      // scope_enabled and product_ids keep their stored values whatever the request contains.
      // Products are assigned through their own endpoint.
      return {
        name: text(fields.name, 'name') || refuse('请输入名称'),
        icon: text(icon, 'word'),
        icon_color: text(icon_color, 'word'),
        scope_enabled: before?.scope_enabled ?? 0,
        parent_id,
        leader_id: leader ? memberOf(request, leader).id : null,
        default_role_id: requestedRole(request, role, before?.default_role_id),
        product_ids: before?.product_ids ?? [],
      }
    },
    // The right is checked first, because emptyBranch already moves people and deletes subteams.
    beforeDelete({ id }, request) {
      needManagedTeam(request, id)
      emptyBranch(request, id)
    },
  })
}
