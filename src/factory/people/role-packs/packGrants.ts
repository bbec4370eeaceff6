import { RIGHTS } from '@/core/model/people/rights'
import type { ScopedGrant } from '@/core/model/people/staff'
import { keyLabel } from '@/factory/people/permissions/capabilities'

/** With the key behind it, since that is what has to be typed to add the right. */
export const labelWithKey = (key: string) => (Object.hasOwn(RIGHTS, key) ? `${keyLabel(key)}（${key}）` : key)

const SCOPED = /^([^[]+)\[([^:\]]+)(?::([0-9]+))?\]$/

/** "warehouse.read[warehouse:3], bom.read": what is typed to give somebody more than the pack does. */
export const parseAddedCapabilities = (text: string): ScopedGrant[] =>
  itemsOf(text).map((item) => {
    const [, key, scopeType, scopeId] = SCOPED.exec(item) ?? []
    return key && scopeType
      ? { key: key.trim(), scopeType: scopeType.trim(), scopeId: scopeId ? Number(scopeId) : null }
      : { key: item }
  })

export const itemsOf = (text: string) =>
  text
    .split(/[,，、]/)
    .map((item) => item.trim())
    .filter(Boolean)

export const textOfGrants = (grants: ScopedGrant[] = []) =>
  grants.map(({ key, scopeType, scopeId }) => (scopeId ? `${key}[${scopeType}:${scopeId}]` : key)).join(', ')

/** What stands there now, with what was added and taken out here since it was read. */
export const mergeChanges = (read: string[], here: string[], now: string[]) => [
  ...now.filter((item) => here.includes(item) || !read.includes(item)),
  ...here.filter((item) => !read.includes(item) && !now.includes(item)),
]
