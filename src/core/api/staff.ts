/*
 * Covers the roster, the organisation tree, roles, permissions and invitation codes. Group and
 * role lists are read through the local mirror, which is given the HTTP request as a callback; the
 * other reads ask the service directly. Many writes go through the outbox under a domain of their
 * own, but some are sent directly, so check which way a method takes before relying on a queued
 * write. Several staff changes are shared functions from `peopleUpdate`.
 */
import { httpClient as http, path, type WriteOptions } from '../http/client'
import * as mirror from '../mirror/localReads'
import { outbox, outboxSeries } from '../outbox/outbox'
import type { FactoryInviteCode } from '../model/office/factory'
import type { FactoryProduct } from '../model/work/production'
import type { FactoryRole, OrgNode, StaffMember } from '../model/people/staff'
import {
  assignToGroup,
  batchTransfer,
  postStaff,
  putStaff,
  putStaffAndTier,
  transferStaff,
  unassignFromGroup,
} from './factory/peopleUpdate'
import type { Id, Rows } from './types'

interface GroupProducts {
  list?: FactoryProduct[]
}

/**
 * Brings the possible replies to one array: an array is returned as it is, `{ list: [a] }` gives
 * `[a]`, and null or an object without a list gives `[]`. A failed request still rejects.
 */
async function productsOf(url: string): Promise<FactoryProduct[]> {
  const answer = await http.get<GroupProducts | FactoryProduct[] | null>(url)
  return Array.isArray(answer) ? answer : (answer?.list ?? [])
}

/**
 * Deletes one person directly, whereas `batchDelete` hands its deletions to the outbox.
 */
const remove = (id: Id, options?: WriteOptions) => http.delete(path`/factory/staff/${id}`, options)

/** The roster, the organisation tree, the roles and their rights. */
export const staffApi = {
  // Staff
  getManagers: () => http.get<{ managers?: StaffMember[] } | StaffMember[]>('/factory/staff/managers'),
  getStaff: (query?: object) => http.get<Rows<StaffMember>>('/factory/staff', { params: query }),
  addStaff: postStaff,
  updateStaff: putStaff,
  updateStaffAndTier: putStaffAndTier,
  deleteStaff: remove,
  // The body comes before the options; pass undefined for it to send `{}` and still give options.
  leaveStaff: (id: Id, body: object = {}, options?: WriteOptions) =>
    outbox.post('staff.leave', path`/factory/staff/${id}/leave`, body, options),
  transferStaff,
  getTransferTargets: () =>
    http.get<{ list: Array<{ id: number; name: string }> }>('/factory/staff/transfer-targets'),
  batchTransfer,
  // Makes one deletion for each person: ids 4 and 9 become two writes with their own URLs. The id
  // serves as `part` to tell the writes of the series apart.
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
  getGroups: () => mirror.getGroups(() => http.get<Rows<OrgNode>>('/factory/groups')),
  // An empty keyword counts as none, so the parameter is left out and the request carries no
  // filter.
  getGroupTree: (keyword?: string) =>
    http.get<Rows<OrgNode>>('/factory/groups/tree', { params: keyword ? { keyword } : undefined }),
  getNodeChildren: (id: Id) =>
    http.get<{ current: OrgNode; departments: OrgNode[]; personnel: StaffMember[] }>(
      path`/factory/groups/${id}/children`,
    ),
  createGroup: (body: object, options?: WriteOptions) =>
    outbox.post<OrgNode>('groups.create', '/factory/groups', body, options),
  updateGroup: (id: Id, body: object, options?: WriteOptions) =>
    outbox.put('groups.update', path`/factory/groups/${id}`, body, options),
  deleteGroup: (id: Id, options?: WriteOptions) =>
    outbox.delete('groups.delete', path`/factory/groups/${id}`, undefined, options),
  // Settings have their own address and outbox domain, apart from the group's other fields in
  // `updateGroup`.
  updateGroupSettings: (id: Id, body: object, options?: WriteOptions) =>
    outbox.put('groups.settings', path`/factory/groups/${id}/settings`, body, options),
  assignToGroup,
  unassignFromGroup,
  getGroupBoundProducts: (id: Id) => productsOf(path`/factory/groups/${id}/bound-products`),
  getGroupProducts: (id: Id) => productsOf(path`/factory/groups/${id}/products`),
  // Sends the list of product ids directly, without the outbox.
  setGroupProducts: (id: Id, productIds: Id[], options?: WriteOptions) =>
    http.put(path`/factory/groups/${id}/products`, { product_ids: productIds }, options),

  // Roles, scopes and permissions
  getRoles: () => mirror.getRoles(() => http.get<Rows<FactoryRole>>('/factory/roles')),
  createRole: (body: object, options?: WriteOptions) =>
    outbox.post<FactoryRole>('roles.create', '/factory/roles', body, options),
  updateRole: (id: Id, body: object, options?: WriteOptions) =>
    outbox.put('roles.update', path`/factory/roles/${id}`, body, options),
  deleteRole: (id: Id, options?: WriteOptions) =>
    outbox.delete('roles.delete', path`/factory/roles/${id}`, undefined, options),
  // A null role stays in the body as `role_id: null`, so the service can tell it from a missing
  // field.
  updateUserRole: (userId: Id, roleId: Id | null, options?: WriteOptions) =>
    outbox.put('roles.assign-user', path`/factory/roles/users/${userId}`, { role_id: roleId }, options),
  // `T` is the caller's claim about the reply; nothing checks it at run time.
  getUserScopes: <T = unknown>(userId: Id) => http.get<T>(path`/factory/roles/users/${userId}/scopes`),
  updateUserScopes: (userId: Id, groupIds: Id[], options?: WriteOptions) =>
    http.put(path`/factory/roles/users/${userId}/scopes`, { group_ids: groupIds }, options),
  getPermissions: () => http.get<{ matrix: Record<string, string[]> }>('/permissions'),
  updatePermission: (role: Id, body: object, options?: WriteOptions) =>
    http.put(path`/permissions/${role}`, body, options),

  // Invitation codes
  getInviteCode: () => http.get<FactoryInviteCode>('/factory/invite-code'),
  // Without a count one code is asked for, yet the reply still holds a `codes` array.
  generateInviteCode: (count = 1, options?: WriteOptions) =>
    outbox.post<{ codes: FactoryInviteCode[] }>(
      'invite.generate',
      '/factory/invite-codes/generate',
      { count },
      options,
    ),
}
