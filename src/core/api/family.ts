/*
 * Manages shared groups: membership, invitations, the figures of members, and profiles that are
 * managed for others. Reads and writes both go directly through `http`, without the outbox. Every
 * write passes through `withIdempotencyKey`, which makes a key such as one beginning with
 * "fam-create-" if the caller has none. That key is new for each call, so a caller who repeats an
 * action and wants it recognised as the same must pass its own key both times.
 */
import { timeKey } from '@/platform/device/keys'
import { httpClient as http, path, type WriteOptions } from '../http/client'
import type {
  FamilyDaily,
  FamilyGroup,
  FamilyManagedProfile,
  FamilyMemberRow,
  FamilyOverview,
  FamilySwitches,
  FamilyPlan,
  OwnGroup,
} from '../model/family'

interface GroupReference {
  groupId: number
}

/** Keeps the caller's idempotency key, or adds a new one that contains the action. */
const withIdempotencyKey = (action: string, options?: WriteOptions): WriteOptions => ({
  ...options,
  idempotencyKey: options?.idempotencyKey ?? timeKey(`fam-${action}-`),
})

/** The ledger that a family or travel group shares. Members decide which of their figures the others see. */
export const familyApi = {
  getMyGroups: () => http.get<{ groups: OwnGroup[] }>('/family/my-groups'),
  // The new group's id comes back as `groupId`, not as the `id` that `FamilyGroup` has elsewhere.
  createGroup: (group: { tier: FamilyPlan; name: string }, options?: WriteOptions) =>
    http.post<Omit<FamilyGroup, 'id'> & GroupReference>(
      '/family/groups',
      group,
      withIdempotencyKey('create', options),
    ),
  renameGroup: (id: number, name: string, options?: WriteOptions) =>
    http.patch(path`/family/groups/${id}`, { name }, withIdempotencyKey('rename', options)),
  // The group is named in the body here, while `renameGroup` has it in the path.
  leaveGroup: (groupId: number, options?: WriteOptions) =>
    http.post('/family/leave', { groupId }, withIdempotencyKey('leave', options)),

  // `code` is optional in the reply, so check it before showing or sharing it. `acceptInvite`
  // takes the code alone, without a group id.
  createInvite: (groupId: number, options?: WriteOptions) =>
    http.post<{ code?: string }>('/family/invites', { groupId }, withIdempotencyKey('invite', options)),
  acceptInvite: (code: string, options?: WriteOptions) =>
    http.post('/family/invites/accept', { code }, withIdempotencyKey('accept', options)),

  getOverview: (query: GroupReference & { year: number; month?: number }) =>
    http.get<FamilyOverview>('/family/overview', { params: query }),
  // The list itself may be missing from the reply, as in `listManaged`, so callers need a fallback
  // such as an empty array.
  getMembers: (groupId: number) =>
    http.get<{ members?: FamilyMemberRow[] }>('/family/members', { params: { groupId } }),
  getMemberDaily: (memberId: number, query: GroupReference & { date: string }) =>
    http.get<FamilyDaily>(path`/family/members/${memberId}/daily`, { params: query }),
  // Only the switches that are given are sent, so one can be changed without knowing the others.
  setVisibility: (change: GroupReference & Partial<FamilySwitches>, options?: WriteOptions) =>
    http.patch<{ userId: number }>('/family/members/visibility', change, withIdempotencyKey('vis', options)),

  listManaged: (groupId: number) =>
    http.get<{ profiles?: FamilyManagedProfile[] }>('/family/managed', { params: { groupId } }),
  createManaged: (person: GroupReference & { name: string }, options?: WriteOptions) =>
    http.post('/family/managed', person, withIdempotencyKey('managed-create', options)),
  // The body mixes `groupId` with `user_id`. Both names are sent as they are written, so making
  // them uniform would change the request.
  promoteManaged: (
    profileId: number,
    account: GroupReference & { user_id: number },
    options?: WriteOptions,
  ) =>
    http.post(
      path`/family/managed/${profileId}/promote`,
      account,
      withIdempotencyKey('managed-promote', options),
    ),
}
