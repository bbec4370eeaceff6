import { httpClient as http, path, type WriteOptions } from '../http/client'
import { outbox, outboxRequest, outboxSeries } from '../outbox/outbox'
import type { Id } from './types'

/** A new password is never kept on the device, so such a change is sent once or not at all. */
export const putStaff = (id: Id, body: object, options?: WriteOptions) =>
  'password' in body
    ? http.put(path`/factory/staff/${id}`, body, options)
    : outbox.put('staff.update', path`/factory/staff/${id}`, body, options)

/** Somebody belongs to one team: a newer transfer takes the place of what still waits to be sent. */
const transferOf = (id: Id, data: object) => ({
  domain: 'staff.transfer',
  url: path`/factory/staff/${id}/transfer`,
  subject: `transfer:${id}`,
  data,
})

export const transferStaff = async (id: Id, body: object, options?: WriteOptions) =>
  (await outboxRequest({ ...transferOf(id, body), ...options })).data

export const batchTransfer = (ids: Id[], toGroupId: Id, options?: WriteOptions) =>
  outboxSeries(
    ids.map((id) => ({ ...transferOf(id, { toGroupId }), part: id })),
    options,
  )
