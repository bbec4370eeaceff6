/*
 * Reads which capabilities and scopes exist and what one person holds, then replaces that person's
 * grants. An editor takes the snapshot from `getGrants` and can hand its records back to
 * `setGrants`, whose reply carries a snapshot again for the next save.
 */
import { httpClient as http, path, type WriteOptions } from '../http/client'
import type { CatalogueEntry, ScopeOptions } from '../model/people/rights'
import type { ScopedGrant } from '../model/people/staff'
import type { CapabilityGrant, CapabilitySnapshot } from '../model/user'
import type { Id } from './types'

interface Grants {
  permissions: ScopedGrant[]
  /** What the person had when it was read: the service writes over nothing else. */
  expected_snapshot?: { records: (string | CapabilityGrant)[] }
}

/** What can be handed down, and to whom it was. */
export const permissionApi = {
  getCatalogue: () =>
    http.get<{ capabilities: CatalogueEntry[] }>('/factory/permissions/catalog', { quiet: true }),
  // The reply can be null, so check it before reading the options.
  getScopeOptions: () => http.get<ScopeOptions | null>('/factory/permissions/scope-options', { quiet: true }),
  getGrants: (userId: Id) =>
    http.get<{ capability_snapshot: CapabilitySnapshot }>(path`/factory/permissions/${userId}`, {
      quiet: true,
    }),
  setGrants: (userId: Id, body: Grants, options?: WriteOptions) =>
    http.post<{ capability_snapshot: CapabilitySnapshot }>(
      path`/factory/permissions/${userId}`,
      body,
      options,
    ),
  // Sends the wanted state instead of a toggle, so repeating the call asks for the same result.
  coverGroup: (groupId: Id, enabled: boolean, options?: WriteOptions) =>
    http.put(path`/factory/roles/groups/${groupId}/scope-members`, { enabled }, options),
}
