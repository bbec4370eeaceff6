import { httpClient as http, path, type WriteOptions } from '@/core/http/client'
import { cachedRead } from '@/core/http/getCache'
import type { ListReply } from '@/core/http/readList'
import * as mirror from '@/core/mirror/localReads'
import type {
  FactoryInviteCode,
  SupplierInviteCode,
  JoinedFactory,
  PayEquityGroup,
} from '@/core/model/office/factory'
import type {
  EffectivePack,
  ExitRecord,
  GroupMembers,
  OrgNode,
  RolePack,
  SecondmentRecord,
  StaffMember,
} from '@/core/model/people/staff'
import type { SignInReply } from '@/core/model/user'
import type { TierEmployee } from '@/core/model/pay/wages'
import { outbox } from '@/core/outbox/outbox'
import { putStaff, transferStaff } from './peopleUpdate'
import type { Body, Id, PageAsked, Query, ReadOptions, Rows } from '../types'

/** Who belongs to a factory, and what each may do. */
export const peopleApi = {
  // Membership and invitations
  register: (body: Body, options?: WriteOptions) =>
    http.post<SignInReply>('/factory/register', body, options),
  createFactory: (body: { factory_name: string }, options?: WriteOptions) =>
    http.post<JoinedFactory>('/factory/create', body, options),
  invite: (options?: WriteOptions) =>
    outbox.post<FactoryInviteCode>('invite.create', '/factory/invite', {}, options),
  join: (code: string, options?: WriteOptions) =>
    outbox.post<JoinedFactory>('factory.invite-redeem', '/factory/invite-codes/redeem', { code }, options),
  leave: (options?: WriteOptions) => http.post('/factory/leave', {}, options),
  async genInviteCode(options?: WriteOptions) {
    const url = '/factory/invite-codes/generate'
    const answer = await outbox.post<{ codes?: FactoryInviteCode[] }>(
      'invite.generate',
      url,
      { count: 1 },
      options,
    )
    const { code = '', expiresAt = '' } = answer?.codes?.[0] ?? {}
    return { code, expires_at: expiresAt }
  },
  supplierInviteCodes: () => http.get<{ list?: SupplierInviteCode[] }>('/factory/supplier-invite-codes'),
  generateSupplierInviteCode: (body: Body, options?: WriteOptions) =>
    outbox.post<{ codes?: Pick<SupplierInviteCode, 'code'>[] }>(
      'invite.supplier-generate',
      '/factory/supplier-invite-codes/generate',
      body,
      options,
    ),
  deleteSupplierInviteCode: (code: string, options?: WriteOptions) =>
    outbox.delete('invite.supplier-delete', path`/factory/supplier-invite-codes/${code}`, undefined, options),

  // Staff, organisation, permissions and role packs
  staff: (query: Query = {}, options?: ReadOptions) =>
    cachedRead('staff', JSON.stringify(query), () =>
      http.get<Rows<StaffMember>>('/factory/staff', { ...options, params: query }),
    ),
  staffBatchGet: (ids: Id[] = []) => http.post<Rows<StaffMember>>('/factory/staff/batch-get', { ids }),
  addStaff: (body: Body, options?: WriteOptions) => http.post<StaffMember>('/factory/staff', body, options),
  updateStaff: (id: Id, body: Body, options?: WriteOptions) => putStaff(id, body, options),
  deleteStaff: (id: Id, options?: WriteOptions) =>
    outbox.delete('staff.delete', path`/factory/staff/${id}`, {}, options),
  updateStaffSalaryType: (id: Id, body: Body, options?: WriteOptions) =>
    http.put(path`/factory/staff/${id}`, body, options),
  transferStaff,
  staffRetroPermission: (id: Id, enabled: boolean, options?: WriteOptions) =>
    http.put(path`/factory/staff/${id}/retro-permission`, { enabled }, options),
  /** The workers, each with whether they may record output for past days. */
  async workers() {
    const [workers, allowed] = await Promise.all([
      http.get<{ list?: StaffMember[] }>('/factory/staff/workers'),
      http.get<{ user_ids?: Id[] }>('/factory/retro-permissions').catch(() => null),
    ])
    const allowedIds = new Set((allowed?.user_ids ?? []).map(Number))
    const list = (workers?.list ?? []).map((worker): StaffMember => ({
      ...worker,
      can_retro_record: allowedIds.has(Number(worker.id)) ? 1 : 0,
    }))
    return { list }
  },
  factoryEmployees: () => http.get<Rows<TierEmployee>>('/factory/staff/employees'),
  staffPayEquity: () => http.get<ListReply<PayEquityGroup>>('/factory/staff/pay-equity'),
  groups: (query: Query = {}) =>
    mirror.groups(() => http.get<Rows<OrgNode>>('/factory/groups', { params: query })),
  createGroup: (body: Body, options?: WriteOptions) => http.post<OrgNode>('/factory/groups', body, options),
  updateGroup: (id: Id, body: Body, options?: WriteOptions) =>
    http.put(path`/factory/groups/${id}`, body, options),
  deleteGroup: (id: Id, options?: WriteOptions) => http.delete(path`/factory/groups/${id}`, options),
  groupMembers: (groupId: Id) =>
    mirror.groupMembers(groupId, () => http.get<GroupMembers>(path`/factory/groups/${groupId}/members`)),
  groupMembersV1: (groupId: Id) => peopleApi.groupMembers(groupId),
  addGroupMember: (groupId: Id, body: Body, options?: WriteOptions) =>
    outbox.post('groups.add-member', path`/factory/groups/${groupId}/members`, body, options),
  removeGroupMember: (groupId: Id, userId: Id, options?: WriteOptions) =>
    outbox.delete(
      'groups.remove-member',
      path`/factory/groups/${groupId}/members/${userId}`,
      undefined,
      options,
    ),
  groupsTree: (keyword?: string) =>
    http.get<Rows<OrgNode>>('/groups/tree', { params: keyword ? { keyword } : undefined }),
  leaderCheck: () =>
    http.get<{ is_leader: boolean; group_id?: number | null; group_name?: string | null }>(
      '/factory/groups/leader-check',
    ),
  permissions: () => http.get<{ matrix: Record<string, string[]> }>('/permissions'),
  updatePermission: (id: Id, body: Body, options?: WriteOptions) =>
    http.put(path`/permissions/${id}`, body, options),
  getRolePacks: () => http.get<{ packs: RolePack[] }>('/factory/role-packs'),
  getRolePackEffective: (staffId: Id) =>
    http.get<EffectivePack>(path`/factory/role-packs/effective/${staffId}`),
  updateRolePackIndividual: (
    staffId: Id,
    body: Pick<EffectivePack, 'added' | 'removed'>,
    options?: WriteOptions,
  ) => http.put<{ message?: string }>(path`/factory/role-packs/individual/${staffId}`, body, options),

  // Secondments, exits and contracts
  secondments: (query: PageAsked & { status?: string } = {}) =>
    mirror.secondments(query, () => http.get<ListReply<SecondmentRecord>>('/secondments', { params: query })),
  createSecondment: (body: Body, options?: WriteOptions) =>
    outbox.post<SecondmentRecord>('secondments.create', '/secondments', body, options),
  endSecondment: (id: Id, options?: WriteOptions) =>
    outbox.put('secondments.end', path`/secondments/${id}/end`, {}, options),
  exits: (query: Query = {}) => http.get<ListReply<ExitRecord>>('/exits', { params: query }),
  createExit: (body: Body, options?: WriteOptions) => outbox.post('exits.create', '/exits', body, options),
  reemploy: (id: Id, options?: WriteOptions) =>
    outbox.put('exits.reemploy', path`/exits/${id}/reemploy`, {}, options),
  contracts: (query?: Query) => http.get('/factory/contracts', { params: query }),
  addContract: (body: Body, options?: WriteOptions) =>
    outbox.post('contracts.create', '/factory/contracts', body, options),
  updateContract: (id: Id, body: Body, options?: WriteOptions) =>
    outbox.put('contracts.update', path`/factory/contracts/${id}`, body, options),
  terminateContract: (id: Id, options?: WriteOptions) =>
    outbox.put('contracts.terminate', path`/factory/contracts/${id}/terminate`, {}, options),
}
