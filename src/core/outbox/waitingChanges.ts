import { changesOfEdit } from '../edits'
import { subjectsOf } from './facts'
import { isUnfinished } from './item'
import { listOutboxItems } from './rows'

/** Fields that are sent under one name and returned under another. */
const RETURNED_AS = [
  ['role', 'factory_role'],
  ['initial_balance', 'current_balance'],
] as const

/**
 * The changes that waiting edits will make to one record, with the latest value of each field. Refused and
 * conflicting edits are left out. Includes edits with this domain, such as "staff.update", and those that
 * change the same record through another URL.
 */
export async function waitingChanges(domain: string, id: unknown): Promise<Record<string, unknown>> {
  const about = `${domain.split('.', 1)[0]}/${id}`
  const edits = (await listOutboxItems()).filter(
    (item) =>
      isUnfinished(item) &&
      item.payload.method === 'put' &&
      (subjectsOf(item).includes(about) || (item.domain === domain && item.payload.url.endsWith(`/${id}`))),
  )
  const inOrder = edits.sort((a, b) => a.createdAt - b.createdAt)
  const changes: Record<string, unknown> = Object.assign(
    {},
    ...inOrder.map(({ payload }) => changesOfEdit(payload.data)),
  )
  for (const [sent, returned] of RETURNED_AS) if (sent in changes) changes[returned] = changes[sent]
  return changes
}
