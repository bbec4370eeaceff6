import type { CatalogueEntry } from '@/core/model/people/rights'
import type { ScopedGrant } from '@/core/model/people/staff'
import type { CapabilityGrant } from '@/core/model/user'

/** A right given in person, as the service tells it. */
export type GrantRecord = string | CapabilityGrant

/** What somebody has decided about one right: not to give it, or to give it, perhaps within one warehouse or team. */
export type Choice = false | { scopeId?: number }

/**
 * One person's rights while somebody changes them: what the service told, and beside it only what was decided here. So
 * whatever nobody touched goes back as it came, and a change made elsewhere meanwhile stays.
 */
export interface Grants {
  records: GrantRecord[]
  choices: Map<string, Choice>
}

const keyOf = (record: GrantRecord) => (typeof record === 'string' ? record : record.key)

export const isScoped = (entry?: CatalogueEntry) =>
  Boolean(entry) && !['factory', 'self'].includes(entry!.default_scope)

export const isGiven = ({ records, choices }: Grants, key: string) =>
  choices.has(key) ? Boolean(choices.get(key)) : records.some((record) => keyOf(record) === key)

/** Every right that will be held in person, each once. */
export const givenKeys = (grants: Grants) =>
  [...new Set([...grants.records.map(keyOf), ...grants.choices.keys()])].filter((key) => isGiven(grants, key))

/** Where a right holds: one right may hold in several warehouses. */
export function scopesOf({ records, choices }: Grants, key: string): number[] {
  const choice = choices.get(key)
  if (choice) return choice.scopeId === undefined ? [] : [choice.scopeId]
  return records.flatMap((record) =>
    typeof record === 'object' && record.key === key && record.scope_id != null
      ? [Number(record.scope_id)]
      : [],
  )
}

/** Given again, a right is what it was before; what it needs comes with it. */
export function give(grants: Grants, { key, implies = [] }: CatalogueEntry) {
  for (const each of [key, ...implies.filter((implied) => !isGiven(grants, implied))])
    if (grants.records.some((record) => keyOf(record) === each)) grants.choices.delete(each)
    else grants.choices.set(each, {})
}

export function take({ records, choices }: Grants, key: string) {
  if (records.some((record) => keyOf(record) === key)) choices.set(key, false)
  else choices.delete(key)
}

/** In place of all that is there; nothing clears everything. */
export function giveOnly(grants: Grants, keys: string[]) {
  for (const key of givenKeys(grants)) take(grants, key)
  for (const key of keys) grants.choices.set(key, {})
}

/** The first right that still has to be limited to a warehouse or team. */
export const withoutScope = ({ choices }: Grants, catalogue: Map<string, CatalogueEntry>) =>
  [...choices].find(
    ([key, choice]) => choice && choice.scopeId === undefined && isScoped(catalogue.get(key)),
  )?.[0]

/** All that the person is to hold, in the service's words. */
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
