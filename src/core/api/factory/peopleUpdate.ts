import { httpClient as http, path, type WriteOptions } from '../../http/client'
import type { Edit } from '../../edits'
import { factoryToday } from '../../format/dates'
import type { ApiError } from '../../http/errors'
import type { NewStaff, StaffChanges, StaffFields, StaffMember } from '../../model/people/staff'
import type { NewTierBinding } from '../../model/pay/wages'
import { isUnfinished, outbox, outboxRequest, outboxSeries } from '../../outbox/outbox'
import type { Id } from '../types'

/** Updates a person. Changes with a new password are never queued, since devices must not store passwords. */
export const putStaff = (id: Id, body: StaffFields, options?: WriteOptions) =>
  body.password
    ? http.put(path`/factory/staff/${id}`, body, options)
    : outbox.put('staff.update', path`/factory/staff/${id}`, body, options)

/** Adds a person; never queued with a password, as in `putStaff`. */
export const postStaff = (body: NewStaff, options?: WriteOptions) =>
  'password' in body
    ? http.post<StaffMember>('/factory/staff', body, options)
    : outbox.post<StaffMember>('staff.create', '/factory/staff', body, options)

/**
 * The write that puts a person into a wage tier. It replaces an older one that is still queued, since a
 * person has only one tier.
 */
const tierBindingRequest = (data: NewTierBinding) => ({
  domain: 'salary-rate.bindings.create',
  url: '/salary-rate/bindings',
  subject: `tier:${data.user_id}`,
  data,
})

export const createBinding = async (binding: NewTierBinding, options?: WriteOptions) =>
  (await outboxRequest({ ...tierBindingRequest(binding), ...options })).data

/** Puts a person into a wage tier, and sends the products that the person makes there. */
export function bindPerson(
  { product_ids = [], ...binding }: NewTierBinding & { product_ids?: Id[] },
  options?: WriteOptions,
) {
  const { user_id, ...tier } = binding
  const products = {
    ...tierBindingRequest(binding),
    domain: 'salary-rate.bindings.batch',
    url: '/salary-rate/bindings/batch',
    data: { ...tier, user_ids: [user_id], product_ids },
    part: 'products',
  }
  return outboxSeries(
    [{ ...tierBindingRequest(binding), part: 'tier' }, ...(product_ids.length ? [products] : [])],
    options,
  )
}

/** Sets the teams that a manager is responsible for; an empty list means the whole factory. */
export const updateUserScopes = (userId: Id, groupIds: Id[], options?: WriteOptions) =>
  http.put(path`/factory/roles/users/${userId}/scopes`, { group_ids: groupIds }, options)

/**
 * Saves a form with a person's data, wage tier and managed teams, which are separate writes. The new tier is
 * valid from today. It is sent after the person's data were accepted, or queued if they are queued.
 */
export async function putStaffAndTier(
  id: Id,
  { tier_id, scope_group_ids, expected_snapshot, ...person }: Edit<StaffChanges>,
  { idempotencyKey: key, ...options }: WriteOptions = {},
) {
  const { tier_id: _tier, scope_group_ids: _scopes, ...seen }: StaffChanges = expected_snapshot
  const isChanged = (name: keyof StaffChanges) => name in expected_snapshot
  const partly = (part: string) => ({ ...options, ...(key && { idempotencyKey: `${key}:${part}` }) })
  async function bindTier() {
    if (!isChanged('tier_id') || !tier_id || person.status === 'resigned') return
    await createBinding({ user_id: Number(id), tier_id, effective_date: factoryToday() }, partly('tier'))
  }
  if (Object.keys(seen).length || !(isChanged('tier_id') || isChanged('scope_group_ids')))
    try {
      const edit = { ...person, expected_snapshot: seen }
      const answer = (await putStaff(id, edit, partly('staff'))) as { invited?: boolean } | undefined
      // The person was only invited, and isn't a member yet.
      if (answer?.invited) return answer
    } catch (failure) {
      if (isUnfinished((failure as ApiError).outboxItem)) await bindTier().catch(() => undefined)
      throw failure
    }
  if (isChanged('scope_group_ids') && scope_group_ids)
    await updateUserScopes(id, scope_group_ids, partly('scopes'))
  await bindTier()
  return undefined
}

/** Outbox subject of a person's team: a newer transfer replaces one that is still queued. */
const teamSubject = (id: Id) => `transfer:${id}`
const transferRequest = (id: Id, data: object) => ({
  domain: 'staff.transfer',
  url: path`/factory/staff/${id}/transfer`,
  subject: teamSubject(id),
  data,
})

export const assignToGroup = (groupId: Id, userId: Id, options?: WriteOptions) =>
  outbox.post(
    'groups.assign',
    path`/factory/groups/${groupId}/assign`,
    { userId },
    { ...options, subject: teamSubject(userId) },
  )
export const unassignFromGroup = (groupId: Id, userId: Id, options?: WriteOptions) =>
  outbox.post(
    'groups.unassign',
    path`/factory/groups/${groupId}/unassign/${userId}`,
    {},
    { ...options, subject: teamSubject(userId) },
  )

export const transferStaff = async (id: Id, body: { toGroupId: Id }, options?: WriteOptions) =>
  (await outboxRequest({ ...transferRequest(id, body), ...options })).data

export const batchTransfer = (ids: Id[], toGroupId: Id, options?: WriteOptions) =>
  outboxSeries(
    ids.map((id) => ({ ...transferRequest(id, { toGroupId }), part: id })),
    options,
  )
