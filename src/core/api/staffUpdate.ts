import { httpClient as http, path, type WriteOptions } from '../http/client'
import { outbox } from '../outbox/outbox'

/** A new password is never kept on the device, so such a change is sent once or not at all. */
export const putStaff = (id: number | string, body: object, options?: WriteOptions) =>
  'password' in body
    ? http.put(path`/factory/staff/${id}`, body, options)
    : outbox.put('staff.update', path`/factory/staff/${id}`, body, options)
