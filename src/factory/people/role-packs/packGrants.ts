import { RIGHTS } from '@/core/model/people/rights'
import type { ScopedGrant } from '@/core/model/people/staff'
import { keyLabel } from '@/factory/people/permissions/capabilities'

/**
 * The right's name with its key, which has to be typed to add the right. Unknown rights have only their key.
 */
export const labelWithKey = (key: string) => (Object.hasOwn(RIGHTS, key) ? `${keyLabel(key)}（${key}）` : key)

const SCOPED = /^([^[]+)\[([^:\]]+)(?::([0-9]+))?\]$/

/** Parses typed rights such as "warehouse.read[warehouse:3], bom.read". Doesn't check whether they exist. */
export const parseAddedCapabilities = (text: string): ScopedGrant[] =>
  itemsOf(text).map((item) => {
    const [, key, scopeType, scopeId] = SCOPED.exec(item) ?? []
    return key && scopeType
      ? { key: key.trim(), scopeType: scopeType.trim(), scopeId: scopeId ? Number(scopeId) : null }
      : { key: item }
  })

/** Splits a text at its commas, Chinese ones too, and leaves out empty items. */
export const itemsOf = (text: string) =>
  text
    .split(/[,，、]/)
    .map((item) => item.trim())
    .filter(Boolean)

/** Writes rights as text that `parseAddedCapabilities` can read. Without a scope id, it is only the key. */
export const textOfGrants = (grants: ScopedGrant[] = []) =>
  grants.map(({ key, scopeType, scopeId }) => (scopeId ? `${key}[${scopeType}:${scopeId}]` : key)).join(', ')

/** Returns the `current` list with the changes that the user made between `loaded` and `edited`. */
export const mergeChanges = (loaded: string[], edited: string[], current: string[]) => [
  ...current.filter((item) => edited.includes(item) || !loaded.includes(item)),
  ...edited.filter((item) => !loaded.includes(item) && !current.includes(item)),
]
