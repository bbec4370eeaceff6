import type { CatalogueEntry } from '@/core/model/people/rights'
import type { ScopedGrant } from '@/core/model/people/staff'
import type { CapabilityGrant } from '@/core/model/user'

/**
 * A right granted to one person, as returned by the service. A right for several warehouses or teams has a
 * record for each.
 */
export type GrantRecord = string | CapabilityGrant

/**
 * A change to one right: `false` revokes it, an object grants it. `scopeId` limits it to one warehouse or
 * team.
 */
export type Choice = false | { scopeId?: number }

/**
 * One person's rights while they are edited: the records from the service, and separately the changes made
 * here. Unchanged records are sent back as they were.
 */
export interface Grants {
  records: GrantRecord[]
  choices: Map<string, Choice>
}

const keyOf = (record: GrantRecord) => (typeof record === 'string' ? record : record.key)

/** Whether a right has to be limited to something, such as a warehouse or team. */
export const isScoped = (entry?: CatalogueEntry) =>
  Boolean(entry) && !['factory', 'self'].includes(entry!.default_scope)

/** Whether the person has the right after the changes. */
export const isGranted = ({ records, choices }: Grants, key: string) =>
  choices.has(key) ? Boolean(choices.get(key)) : records.some((record) => keyOf(record) === key)

/** Keys of all rights that the person has after the changes. */
export const grantedKeys = (grants: Grants) =>
  [...new Set([...grants.records.map(keyOf), ...grants.choices.keys()])].filter((key) =>
    isGranted(grants, key),
  )

/** Ids of the warehouses or teams to which a granted right is limited; empty without a limit. */
export function scopesOf({ records, choices }: Grants, key: string): number[] {
  const choice = choices.get(key)
  if (choice) return choice.scopeId === undefined ? [] : [choice.scopeId]
  return records.flatMap((record) =>
    typeof record === 'object' && record.key === key && record.scope_id != null
      ? [Number(record.scope_id)]
      : [],
  )
}

/** Grants a right and the rights that it needs. A right revoked before gets its former scopes back. */
export function grantRight(grants: Grants, { key, implies = [] }: CatalogueEntry) {
  for (const each of [key, ...implies.filter((implied) => !isGranted(grants, implied))])
    if (grants.records.some((record) => keyOf(record) === each)) grants.choices.delete(each)
    else grants.choices.set(each, {})
}

/** Revokes a right, but not the rights that it needs. */
export function revokeRight({ records, choices }: Grants, key: string) {
  if (records.some((record) => keyOf(record) === key)) choices.set(key, false)
  else choices.delete(key)
}

/** Replaces all rights by the given ones. None of them keeps a scope that it had before. */
export function replaceRights(grants: Grants, keys: string[]) {
  for (const key of grantedKeys(grants)) revokeRight(grants, key)
  for (const key of keys) grants.choices.set(key, {})
}

/**
 * Key of the first new right that still has to be limited to a warehouse or team; undefined if there is none.
 */
export const keyWithoutScope = ({ choices }: Grants, catalogue: Map<string, CatalogueEntry>) =>
  [...choices].find(
    ([key, choice]) => choice && choice.scopeId === undefined && isScoped(catalogue.get(key)),
  )?.[0]

/** All rights that the person has after the changes, in the format of the service. */
export function grantsToSend(
  { records, choices }: Grants,
  catalogue: Map<string, CatalogueEntry>,
): ScopedGrant[] {
  const untouched = records
    .filter((record) => !choices.has(keyOf(record)))
    .map((record) =>
      typeof record === 'string'
        ? { key: record, scopeId: null }
        : { key: record.key, scopeType: record.scope_type, scopeId: record.scope_id ?? null },
    )
  const chosen = [...choices].flatMap(([key, choice]) =>
    choice ? [{ key, scopeType: catalogue.get(key)?.default_scope, scopeId: choice.scopeId ?? null }] : [],
  )
  return [...untouched, ...chosen]
}
