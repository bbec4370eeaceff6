import { httpClient as http, path, type WriteOptions } from '../../http/client'
import type { Edit } from '../../edits'
import { factoryToday } from '../../format/dates'
import type { ApiError } from '../../http/errors'
import type { NewStaff, StaffChanges, StaffFields, StaffMember } from '../../model/people/staff'
import type { NewTierBinding } from '../../model/pay/wages'
import { isUnfinished, outbox, outboxRequest, outboxSeries } from '../../outbox/outbox'
import type { Id } from '../types'

/**
 * Updates a person. Without a connection, the change is queued and the promise rejects with an error that
 * says so. A change with a new password is never queued, because devices must not store passwords.
 */
export const putStaff = (id: Id, body: StaffFields, options?: WriteOptions) =>
  body.password
    ? http.put(path`/factory/staff/${id}`, body, options)
    : outbox.put('staff.update', path`/factory/staff/${id}`, body, options)

/** Adds a person who has no account yet. Queued without a connection, but never with a password. */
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

/** Puts a person into a wage tier, replacing the previous one; queued without a connection. */
export const createBinding = async (binding: NewTierBinding, options?: WriteOptions) =>
  (await outboxRequest({ ...tierBindingRequest(binding), ...options })).data

/**
 * Puts a person into a wage tier. The products that the person makes there are sent in a second write (see
 * `outboxSeries`).
 */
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

/** Sets the teams that a manager is responsible for; an empty list means the whole factory. Never queued. */
export const updateUserScopes = (userId: Id, groupIds: Id[], options?: WriteOptions) =>
  http.put(path`/factory/roles/users/${userId}/scopes`, { group_ids: groupIds }, options)

/**
 * Saves what was changed in a person's form, with separate writes for the person's data, managed teams and
 * wage tier (valid from today). Returns the response if the person was only invited; teams and tier aren't
 * saved then.
 */
export async function putStaffAndTier(
  id: Id,
  { tier_id, scope_group_ids, expected_snapshot, ...person }: Edit<StaffChanges>,
  { idempotencyKey: key, ...options }: WriteOptions = {},
) {
  const { tier_id: _tier, scope_group_ids: _scopes, ...formerFields }: StaffChanges = expected_snapshot
  const isChanged = (name: keyof StaffChanges) => name in expected_snapshot
  const optionsFor = (part: string) => ({ ...options, ...(key && { idempotencyKey: `${key}:${part}` }) })
  async function bindTier() {
    if (!isChanged('tier_id') || !tier_id || person.status === 'resigned') return
    await createBinding({ user_id: Number(id), tier_id, effective_date: factoryToday() }, optionsFor('tier'))
  }
  const putScopes = async () => {
    if (isChanged('scope_group_ids') && scope_group_ids)
      await updateUserScopes(id, scope_group_ids, optionsFor('scopes'))
  }
  // Teams are never queued, so they are sent first: otherwise they would be lost if the person's data are queued.
  if (!isChanged('status')) await putScopes()
  if (Object.keys(formerFields).length || !(isChanged('tier_id') || isChanged('scope_group_ids')))
    try {
      const edit = { ...person, expected_snapshot: formerFields }
      const response = (await putStaff(id, edit, optionsFor('staff'))) as { invited?: boolean } | undefined
      // The person was only invited, and isn't a member yet.
      if (response?.invited) return response
    } catch (failure) {
      // If the person's data are queued, the new tier is queued as well.
      if (isUnfinished((failure as ApiError).outboxItem)) await bindTier().catch(() => undefined)
      throw failure
    }
  if (isChanged('status')) await putScopes()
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

/**
 * Moves a person to a team. Replaces an older move of this person that is still queued, as do the functions
 * below.
 */
export const assignToGroup = (groupId: Id, userId: Id, options?: WriteOptions) =>
  outbox.post(
    'groups.assign',
    path`/factory/groups/${groupId}/assign`,
    { userId },
    { ...options, subject: teamSubject(userId) },
  )
/** Removes a person from a team, but not from the factory. */
export const unassignFromGroup = (groupId: Id, userId: Id, options?: WriteOptions) =>
  outbox.post(
    'groups.unassign',
    path`/factory/groups/${groupId}/unassign/${userId}`,
    {},
    { ...options, subject: teamSubject(userId) },
  )

/** Moves a person to another team, and returns the person's row. */
export const transferStaff = async (id: Id, body: { toGroupId: Id }, options?: WriteOptions) =>
  (await outboxRequest({ ...transferRequest(id, body), ...options })).data

/** Moves several people to a team, with one write for each (see `outboxSeries`). */
export const batchTransfer = (ids: Id[], toGroupId: Id, options?: WriteOptions) =>
  outboxSeries(
    ids.map((id) => ({ ...transferRequest(id, { toGroupId }), part: id })),
    options,
  )
