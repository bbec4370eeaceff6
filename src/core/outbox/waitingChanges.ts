import { changesOfEdit } from '../edits'
import { subjectsOf } from './facts'
import { isUnfinished } from './item'
import { listOutboxItems } from './rows'

/**
 * What edits of one thing still have to change: those that wait on this device under that name ("staff.update") or say the
 * same at another address, the last word for each field.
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
  const changes = Object.assign({}, ...inOrder.map(({ payload }) => changesOfEdit(payload.data)))
  // A person's position is written under one name and read under the other.
  return 'role' in changes ? { ...changes, factory_role: changes.role } : changes
}
