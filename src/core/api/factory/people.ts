/*
 * Turns calls about staff, teams, roles, attendance, contracts, reputation and work reports into
 * requests to the service. Reads either go straight to `http` or are handed to `mirror` as a
 * function, together with the query, so that the mirror can work with the copy on this device.
 * Writes go to `http` directly or to the outbox, where each carries a domain name such as
 * `staff.delete`. `peopleApi` borrows members of `staffApi` and `contractApi` while it is being
 * built, so those two must stay above it. Apart from what the mirror, cache and outbox keep, no
 * state is held here; replies are at most reshaped before they are returned.
 */
import { httpClient as http, path, type WriteOptions } from '../../http/client'
import { cachedRead } from '../../http/getCache'
import { type ListReply, readList, withNames } from '../../http/readList'
import * as mirror from '../../mirror/reads'
import type { Decision } from '../../model/decision'
import type {
  EffectivePack,
  ExitRecord,
  ExitType,
  FactoryInviteCode,
  FactoryRole,
  GroupMembers,
  JoinedFactory,
  NewExit,
  NewSecondment,
  OrgNode,
  OrgNodeFields,
  OrgNodeSettings,
  RoleFields,
  RolePack,
  ScopedGrant,
  SecondmentRecord,
  StaffMember,
  StaffQuery,
} from '../../model/people/staff'
import type { CapabilityGrant, CapabilitySnapshot, NewFactoryAccount, SignInReply } from '../../model/user'
import type { TierEmployee } from '../../model/pay/wages'
import { outbox, outboxSeries } from '../../outbox/outbox'
import {
  putStaff,
  transferStaff,
  assignToGroup,
  batchTransfer,
  postStaff,
  putStaffAndTier,
  unassignFromGroup,
  updateUserScopes,
} from './peopleUpdate'
import type { Id, PageQuery, Rows } from '../types'
import type { FactoryProduct } from '../../model/products/products'
import type { CatalogueEntry, ScopeOptions } from '../../model/people/rights'
import { factoryToday } from '../../format/dates'
import type {
  AttendanceRecord,
  AttendanceRules,
  AttendanceToday,
  LeaveRequest,
  LeaveStats,
  NewLeaveRequest,
  NewOvertime,
} from '../../model/people/attendance'
import type {
  ContractSignature,
  ContractStatus,
  ExpiringContract,
  LabourContract,
  NewContract,
} from '../../model/people/contracts'
import type { ReputationLog, ReputationRow } from '../../model/people/reputation'
import type {
  NewWorkReport,
  WorkReport,
  WorkReportEvent,
  WorkReportHandling,
  WorkReportPeriod,
  WorkReportStep,
  WorkReportSummary,
  WorkReportView,
} from '../../model/people/workReports'

/**
 * The object form of a product reply; `productsOf` also accepts a bare array.
 */
interface GroupProducts {
  list?: FactoryProduct[]
}

/**
 * Reduces three possible replies to one array: an array is returned as it is, an object gives its
 * `list`, and null or an object without `list` gives `[]`. Callers can therefore loop over the
 * result without a check. A failed request still rejects and isn't turned into an empty list.
 */
async function productsOf(url: string): Promise<FactoryProduct[]> {
  const response = await http.get<GroupProducts | FactoryProduct[] | null>(url)
  return Array.isArray(response) ? response : (response?.list ?? [])
}

/**
 * Shared by `staffApi.getGroups` and `peopleApi.groups`, which pass it to two different mirror
 * functions. A change to this URL or reply type affects both.
 */
const loadGroups = () => http.get<Rows<OrgNode>>('/factory/groups')

/** Staff, the organisation tree, roles, permissions and invitation codes. */
export const staffApi = {
  // Staff
  getManagers: () => http.get<{ managers?: StaffMember[] } | StaffMember[]>('/factory/staff/managers'),
  // The rows may carry these three values under either of two field names, so `withNames` gets the
  // candidates for each and callers can rely on `id`, `status` and `factory_role`. For `id`, `_id`
  // is listed first; for the other two, the target name itself comes first.
  getStaff: async (query?: StaffQuery) =>
    withNames(await http.get<Rows<StaffMember>>('/factory/staff', { params: query }), {
      id: ['_id', 'id'],
      status: ['status', 'employment_status'],
      factory_role: ['factory_role', 'role'],
    }),
  addStaff: postStaff,
  updateStaff: putStaff,
  updateStaffAndTier: putStaffAndTier,
  // `batchDelete` uses the same domain and URL for each person, so keep the two in step. The
  // `undefined` fills the place of the body, which comes before the options.
  deleteStaff: (id: Id, options?: WriteOptions) =>
    outbox.delete('staff.delete', path`/factory/staff/${id}`, undefined, options),
  /** The same as `deleteStaff`, but with a reason. */
  leaveStaff: (id: Id, body: { reason?: string } = {}, options?: WriteOptions) =>
    outbox.post('staff.leave', path`/factory/staff/${id}/leave`, body, options),
  transferStaff,
  getTransferTargets: () =>
    http.get<{ list: Array<{ id: number; name: string }> }>('/factory/staff/transfer-targets'),
  batchTransfer,
  // Queues one deletion for each person instead of one request for the whole list: `[4, 9]`
  // becomes a delete of `/factory/staff/4` and one of `/factory/staff/9`. `part` is the person's
  // id and tells the writes of the series apart.
  batchDelete: (ids: Id[], options?: WriteOptions) =>
    outboxSeries(
      ids.map((id) => ({
        domain: 'staff.delete',
        method: 'delete',
        url: path`/factory/staff/${id}`,
        part: id,
      })),
      options,
    ),

  // Organisation
  getGroups: () => mirror.getGroups(loadGroups),
  // An empty search text counts as no search: for `''` as for undefined, the `keyword` parameter
  // is left out instead of being sent empty.
  getGroupTree: (keyword?: string) =>
    http.get<Rows<OrgNode>>('/factory/groups/tree', { params: keyword ? { keyword } : undefined }),
  /** The departments and people directly in a group; empty lists if the service leaves them out. */
  async getNodeChildren(id: Id) {
    // The type admits null as well as a missing list, and `??` below covers both.
    const view = await http.get<{
      current: OrgNode
      departments?: OrgNode[] | null
      personnel?: StaffMember[] | null
    }>(path`/factory/groups/${id}/children`)
    // The spread has to come first. If it came last, a null list from the service would overwrite
    // the empty one.
    return { ...view, departments: view.departments ?? [], personnel: view.personnel ?? [] }
  },
  createGroup: (body: OrgNodeFields, options?: WriteOptions) =>
    outbox.post<OrgNode>('groups.create', '/factory/groups', body, options),
  updateGroup: (id: Id, body: Partial<OrgNodeFields>, options?: WriteOptions) =>
    outbox.put('groups.update', path`/factory/groups/${id}`, body, options),
  /** Also deletes the groups below. Their members stay in the factory, without a team. */
  deleteGroup: (id: Id, options?: WriteOptions) =>
    outbox.delete('groups.delete', path`/factory/groups/${id}`, undefined, options),
  updateGroupSettings: (id: Id, body: OrgNodeSettings, options?: WriteOptions) =>
    outbox.put('groups.settings', path`/factory/groups/${id}/settings`, body, options),
  assignToGroup,
  unassignFromGroup,
  /** The same as `getGroupProducts`. */
  getGroupBoundProducts: (id: Id) => productsOf(path`/factory/groups/${id}/bound-products`),
  // Reads from the same URL that `setGroupProducts` writes to, and returns a plain array whichever
  // form the reply has.
  getGroupProducts: (id: Id) => productsOf(path`/factory/groups/${id}/products`),
  // Goes directly to the service, unlike creating, updating or deleting a group and changing its
  // settings, which pass through the outbox.
  setGroupProducts: (id: Id, productIds: Id[], options?: WriteOptions) =>
    http.put(path`/factory/groups/${id}/products`, { product_ids: productIds }, options),

  // Roles, scopes and permissions
  getRoles: () => mirror.getRoles(() => http.get<Rows<FactoryRole>>('/factory/roles')),
  createRole: (body: RoleFields, options?: WriteOptions) =>
    outbox.post<FactoryRole>('roles.create', '/factory/roles', body, options),
  updateRole: (id: Id, body: Partial<RoleFields>, options?: WriteOptions) =>
    outbox.put('roles.update', path`/factory/roles/${id}`, body, options),
  deleteRole: (id: Id, options?: WriteOptions) =>
    outbox.delete('roles.delete', path`/factory/roles/${id}`, undefined, options),
  // Null is a valid value here and is sent as `{ role_id: null }`. Don't replace it with
  // undefined, because JSON drops undefined fields and the body would then be empty.
  updateUserRole: (userId: Id, roleId: Id | null, options?: WriteOptions) =>
    outbox.put('roles.assign-user', path`/factory/roles/users/${userId}`, { role_id: roleId }, options),
  getUserScopes: (userId: Id) =>
    http.get<{ group_ids: number[] }>(path`/factory/roles/users/${userId}/scopes`),
  updateUserScopes,
  getPermissions: () => http.get<{ matrix: Record<string, string[]> }>('/permissions'),
  updatePermission: (role: Id, body: { perm_keys: string[] }, options?: WriteOptions) =>
    http.put(path`/permissions/${role}`, body, options),

  // Invitation codes
  getInviteCode: () => http.get<FactoryInviteCode>('/factory/invite-code'),
  // To give options but keep the default count, pass undefined first. `peopleApi.genInviteCode`
  // relies on the codes arriving as an array, even for a count of 1.
  generateInviteCode: (count = 1, options?: WriteOptions) =>
    outbox.post<{ codes: FactoryInviteCode[] }>(
      'invite.generate',
      '/factory/invite-codes/generate',
      { count },
      options,
    ),
}

/**
 * `setGrants` sends both fields just as the caller filled them. The comparison needs a snapshot
 * taken from an earlier reply; without one, the request contains nothing to compare against.
 */
interface Grants {
  permissions: ScopedGrant[]
  /** The permissions as last loaded; the service rejects the change if they differ by now. */
  expected_snapshot?: { records: (string | CapabilityGrant)[] }
}

/** Lists all permissions, and reads and changes those that each person was granted individually. */
export const permissionApi = {
  getCatalogue: () => http.get<{ capabilities: CatalogueEntry[] }>('/factory/permissions/catalog'),
  // The reply can be null, so callers must check it before they read any options.
  getScopeOptions: () => http.get<ScopeOptions | null>('/factory/permissions/scope-options'),
  getGrants: (userId: Id) =>
    http.get<{ capability_snapshot: CapabilitySnapshot }>(path`/factory/permissions/${userId}`),
  // The reply has the same shape as that of `getGrants`, so it also brings a snapshot after the
  // change.
  setGrants: (userId: Id, body: Grants, options?: WriteOptions) =>
    http.post<{ capability_snapshot: CapabilitySnapshot }>(
      path`/factory/permissions/${userId}`,
      body,
      options,
    ),
  /** Gives all members of a team rights within this team, or takes them back. */
  coverGroup: (groupId: Id, enabled: boolean, options?: WriteOptions) =>
    http.put(path`/factory/roles/groups/${groupId}/scope-members`, { enabled }, options),
}

/**
 * Clocking in and out, leave, overtime, and the factory's attendance rules. The body of a punch contains no
 * time: if it was queued, the outbox sends the time when it was made.
 */
export const attendanceApi = {
  punchIn: (options?: WriteOptions) =>
    outbox.post<{ message?: string }>('attendance.punch-in', '/attendance/punch-in', {}, options),
  punchOut: (options?: WriteOptions) =>
    outbox.post<{ message?: string }>('attendance.punch-out', '/attendance/punch-out', {}, options),
  // The date is worked out on each call, not once when the module loads, so a page left open
  // overnight asks for the new day.
  today: () => http.get<AttendanceToday>('/attendance/today', { params: { today: factoryToday() } }),
  records: (month?: string) =>
    mirror.ownAttendance(month, () =>
      http.get<ListReply<AttendanceRecord>>('/attendance/records', { params: { month } }),
    ),
  // The query is passed twice on purpose: the mirror can't see the one inside the function, which
  // serves only the request.
  allRecords: (query: PageQuery & { month?: string }) =>
    mirror.allAttendance(query, () =>
      http.get<mirror.AttendanceMonth>('/attendance/all-records', { params: query }),
    ),

  // A numeric 12345 becomes `"12345"`, so callers can treat the weekdays as text. The `&&` lets a
  // missing value through unchanged; without it, `String(undefined)` would produce the text
  // "undefined".
  async getRules() {
    const rules = await http.get<AttendanceRules>('/attendance/rules')
    // The weekdays "12345" look like a number.
    return { ...rules, work_days: rules.work_days && String(rules.work_days) }
  },
  updateRules: (rules: AttendanceRules, options?: WriteOptions) =>
    http.put<AttendanceRules>('/attendance/rules', rules, options),
  getEnabled: () => http.get<{ enabled?: boolean }>('/attendance/settings/enabled'),
  setEnabled: (enabled: boolean, options?: WriteOptions) =>
    http.put('/attendance/settings/enabled', { enabled }, options),

  createLeave: (body: NewLeaveRequest = {}, options?: WriteOptions) =>
    outbox.post('attendance.leave', '/attendance/leave', body, options),
  /** Reports overtime, which needs no approval. */
  createOvertime: (body: NewOvertime = {}, options?: WriteOptions) =>
    outbox.post('attendance.overtime', '/attendance/overtime', body, options),
  /** The requests that the user may decide. */
  leaveList: (query: PageQuery & { status?: string }) =>
    http.get<ListReply<LeaveRequest> & { stats?: LeaveStats }>('/attendance/leave/list', { params: query }),
  /** Approves or refuses leave. */
  approveLeave: (id: Id, body: Decision, options?: WriteOptions) =>
    outbox.post(
      body.status === 'approved' ? 'attendance.leave.approve' : 'attendance.leave.reject',
      path`/attendance/leave/${id}/approve`,
      body,
      options,
    ),
}

interface ContractQuery extends PageQuery {
  status?: ContractStatus
  keyword?: string
}
/** Labour contracts and their signatures. */
export const contractApi = {
  list: (query: ContractQuery) =>
    http.get<ListReply<LabourContract>>('/factory/contracts', { params: query }),
  expiring: (query: PageQuery = {}) =>
    http.get<ListReply<ExpiringContract>>('/factory/contracts/expiring', { params: query }),
  detail: (id: Id) => http.get<LabourContract>(path`/factory/contracts/${id}`),
  create: (contract: NewContract, options?: WriteOptions) =>
    outbox.post<LabourContract>('contracts.create', '/factory/contracts', contract, options),
  // Ends a contract through its own URL with an empty body. Other changes to a contract go through
  // `peopleApi.updateContract`, under a different domain.
  terminate: (id: Id, options?: WriteOptions) =>
    outbox.put<LabourContract>('contracts.terminate', path`/factory/contracts/${id}/terminate`, {}, options),
  /** Adds a picture of a signature or fingerprint, as a data URL. */
  sign: (id: Id, signature: Pick<ContractSignature, 'sign_type' | 'image_url'>, options?: WriteOptions) =>
    outbox.post('contracts.sign', path`/factory/contracts/${id}/signature`, signature, options),
}

/** Reliability scores, based on attendance, quality and output. */
export const reputationApi = {
  summary: () =>
    http.get<Pick<ReputationRow, 'reputation_score' | 'reputation_level'>>('/factory/reputation'),
  list: (query: PageQuery) =>
    http.get<ListReply<ReputationRow>>('/factory/reputation/list', { params: query }),
  /** Without `targetUserId`, the user's own log. */
  logs: (query: { targetUserId?: Id; p: number; ps: number }) =>
    http.get<ListReply<ReputationLog>>('/factory/reputation/logs', { params: query }),
  // The body is empty and there is no parameter for a person or period, so callers can't narrow
  // the calculation.
  calculate: (options?: WriteOptions) =>
    http.post<{ message?: string }>('/factory/reputation/calculate', {}, options),
}

/**
 * Used for listing (GET) and submitting (POST). The other methods below spell out the whole
 * address, so a change of this base path must be made there too.
 */
const REPORTS = '/factory/work-reports'

/** Reports by staff on a period of their work. Managers assign them to a person, escalate or close them. */
export const workReportApi = {
  listWorkReports: (query: PageQuery & { view: WorkReportView }) =>
    http.get<ListReply<WorkReport>>(REPORTS, { params: query }),
  submitWorkReport: (report: NewWorkReport, options?: WriteOptions) => http.post(REPORTS, report, options),
  // The step becomes the last segment of the URL, so the values of `WorkReportStep` must be names
  // that the service accepts as addresses. A new step needs no new method.
  mutateWorkReport: (id: Id, action: WorkReportStep, body: WorkReportHandling, options?: WriteOptions) =>
    http.post(path`/factory/work-reports/${id}/${action}`, body, options),
  workReportHistory: (id: Id) =>
    http.get<{ list: WorkReportEvent[] }>(path`/factory/work-reports/${id}/history`),
  // Takes the same `view` as `listWorkReports`, so a page can request the figures and the rows for
  // one view.
  workReportSummary: (query: { view: WorkReportView }) =>
    http.get<WorkReportSummary>('/factory/work-reports/summary', { params: query }),
  // `periods` may be missing, so callers need a default before they edit the list and pass it to
  // `setPeriodConfig`, which sends the array it is given.
  getPeriodConfig: () => http.get<{ periods?: WorkReportPeriod[] }>('/factory/work-reports/period-config'),
  setPeriodConfig: (periods: WorkReportPeriod[], options?: WriteOptions) =>
    http.put('/factory/work-reports/period-config', { periods }, options),
}

/**
 * Creating, joining and leaving a factory, and its members, teams, permissions, secondments, exits and
 * contracts.
 */
export const peopleApi = {
  // Membership and invitations
  register: (body: NewFactoryAccount, options?: WriteOptions) =>
    http.post<SignInReply>('/factory/register', body, options),
  // The reply describes the factory joined, whereas `register` returns a sign-in reply.
  createFactory: (body: { factory_name: string }, options?: WriteOptions) =>
    http.post<JoinedFactory>('/factory/create', body, options),
  /** Creates a code that is valid for one day. */
  invite: (options?: WriteOptions) =>
    outbox.post<FactoryInviteCode>('invite.create', '/factory/invite', {}, options),
  join: (code: string, options?: WriteOptions) =>
    outbox.post<JoinedFactory>('factory.invite-redeem', '/factory/invite-codes/redeem', { code }, options),
  // Sent directly, while `join` goes through the outbox. Neither the URL nor the body names a
  // factory or a person.
  leave: (options?: WriteOptions) => http.post('/factory/leave', {}, options),
  /** Creates a code that is valid for a week. */
  async genInviteCode(options?: WriteOptions) {
    // Asks for exactly one code, since only the first entry of the reply is used.
    const response = await staffApi.generateInviteCode(1, options)
    // With no reply, no `codes` or an empty array, the `{}` lets the defaults apply, and the
    // result is `{ code: '', expires_at: '' }` instead of an exception. Callers should therefore
    // check for an empty code. The service's `expiresAt` is renamed to `expires_at` on return.
    const { code = '', expiresAt = '' } = response?.codes?.[0] ?? {}
    return { code, expires_at: expiresAt }
  },

  // Staff, organisation, permissions and role packs
  staff: (query: StaffQuery = {}) =>
    cachedRead('staff', JSON.stringify(query), () => staffApi.getStaff(query)),
  // A read sent as a POST, so that the ids travel in the body and a long list doesn't lengthen the
  // URL. Unlike `staff`, it doesn't use `cachedRead`, and an empty list still causes a request.
  staffBatchGet: (ids: Id[] = []) => http.post<Rows<StaffMember>>('/factory/staff/batch-get', { ids }),
  addStaff: postStaff,
  updateStaff: putStaff,
  deleteStaff: staffApi.deleteStaff,
  updateStaffSalaryType: putStaff,
  transferStaff,
  // Changes the right for one person; `workers` reads the list of people who have it from
  // `/factory/retro-permissions`.
  staffRetroPermission: (id: Id, enabled: boolean, options?: WriteOptions) =>
    http.put(path`/factory/staff/${id}/retro-permission`, { enabled }, options),
  /**
   * The workers, each with whether they may record output for past days (`can_retro_record`). If these rights
   * fail to load, nobody has them, and `rightsError` holds the reason.
   */
  async workers() {
    // Declared outside the requests so that the `catch` below can set it. It stays undefined if
    // the rights load.
    let rightsError: unknown
    // Both requests run at the same time. Only the second has its own `catch`: if the workers fail
    // to load, the whole method rejects, but if the rights fail, the list is still returned.
    const [workers, allowed] = await Promise.all([
      http.get<Rows<StaffMember>>('/factory/staff/workers'),
      http.get<{ user_ids?: Id[] }>('/factory/retro-permissions').catch((failure: unknown) => {
        // The handler returns nothing, so `allowed` is undefined after a failure and the set of
        // ids below ends up empty.
        rightsError = failure
      }),
    ])
    // Ids can be numbers or text, and a `Set` treats 7 and "7" as different, so both sides are
    // converted. With `user_ids` of `["7", 9]`, worker 7 gets 1 and worker 8 gets 0.
    const allowedIds = new Set((allowed?.user_ids ?? []).map(Number))
    // The flag is set after the spread, so it replaces any `can_retro_record` that the worker's
    // row already had.
    const list = readList<StaffMember>(workers).map((worker): StaffMember => ({
      ...worker,
      can_retro_record: allowedIds.has(Number(worker.id)) ? 1 : 0,
    }))
    // A 0 in the list means "not allowed" only if `rightsError` is undefined; otherwise the right
    // is simply unknown. Callers should look at the error before they show or change these flags.
    return { list, rightsError }
  },
  factoryEmployees: () => http.get<Rows<TierEmployee>>('/factory/staff/employees'),
  /** All departments, workshops and teams. If they come from the copy on this device, there is no total. */
  groups: () => mirror.groups(loadGroups),
  createGroup: staffApi.createGroup,
  updateGroup: staffApi.updateGroup,
  deleteGroup: staffApi.deleteGroup,
  groupMembers: (groupId: Id) =>
    mirror.groupMembers(groupId, () => http.get<GroupMembers>(path`/factory/groups/${groupId}/members`)),
  // Has to be a function that looks up `peopleApi` when called. A direct reference to
  // `peopleApi.groupMembers` would throw here, because the constant isn't initialised until the
  // whole object has been built.
  groupMembersV1: (groupId: Id) => peopleApi.groupMembers(groupId),
  addGroupMember: (groupId: Id, body: { user_id: Id }, options?: WriteOptions) =>
    outbox.post('groups.add-member', path`/factory/groups/${groupId}/members`, body, options),
  // The person is part of the URL here, whereas `addGroupMember` sends the id in the body.
  removeGroupMember: (groupId: Id, userId: Id, options?: WriteOptions) =>
    outbox.delete(
      'groups.remove-member',
      path`/factory/groups/${groupId}/members/${userId}`,
      undefined,
      options,
    ),
  // Uses `/groups/tree`, not the `/factory/groups/tree` of `staffApi.getGroupTree`, so the two
  // aren't interchangeable. An empty keyword is left out in both.
  groupsTree: (keyword?: string) =>
    http.get<Rows<OrgNode>>('/groups/tree', { params: keyword ? { keyword } : undefined }),
  leaderCheck: () =>
    http.get<{ is_leader: boolean; group_id?: number | null; group_name?: string | null }>(
      '/factory/groups/leader-check',
    ),
  permissions: staffApi.getPermissions,
  updatePermission: staffApi.updatePermission,
  getRolePacks: () => http.get<{ packs: RolePack[] }>('/factory/role-packs'),
  getRolePackEffective: (staffId: Id) =>
    http.get<EffectivePack>(path`/factory/role-packs/effective/${staffId}`),
  // `added` and `removed` have the types that `getRolePackEffective` returns, so a caller can load
  // them, edit them and send them back. The optional snapshot is passed on unchanged.
  updateRolePackIndividual: (
    staffId: Id,
    body: Pick<EffectivePack, 'added' | 'removed'> & { expected_snapshot?: object },
    options?: WriteOptions,
  ) => http.put<{ message?: string }>(path`/factory/role-packs/individual/${staffId}`, body, options),

  // Secondments, exits and contracts
  secondments: (query: PageQuery & { status?: string } = {}) =>
    mirror.secondments(query, () => http.get<ListReply<SecondmentRecord>>('/secondments', { params: query })),
  createSecondment: (body: NewSecondment, options?: WriteOptions) =>
    outbox.post<SecondmentRecord>('secondments.create', '/secondments', body, options),
  // The body is empty, so no end date or reason can be given with this call.
  endSecondment: (id: Id, options?: WriteOptions) =>
    outbox.put('secondments.end', path`/secondments/${id}/end`, {}, options),
  exits: (query: PageQuery & { type?: ExitType } = {}) =>
    http.get<ListReply<ExitRecord>>('/exits', { params: query }),
  createExit: (body: NewExit, options?: WriteOptions) => outbox.post('exits.create', '/exits', body, options),
  // Expects the id of the person, not of the exit record, although the address begins with
  // `/exits`.
  reemploy: (userId: Id, options?: WriteOptions) =>
    outbox.put<{ invited?: boolean }>('exits.reemploy', path`/exits/${userId}/reemploy`, {}, options),
  contracts: contractApi.list,
  addContract: contractApi.create,
  // Defined here and not in `contractApi`, from which the other three contract methods of this
  // object are taken.
  updateContract: (id: Id, body: Partial<NewContract>, options?: WriteOptions) =>
    outbox.put('contracts.update', path`/factory/contracts/${id}`, body, options),
  terminateContract: contractApi.terminate,
}
