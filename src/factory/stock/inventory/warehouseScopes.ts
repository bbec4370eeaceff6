import { readList } from '@/core/http/readList'
import type { CapabilityGrant } from '@/core/model/user'
import { useUserStore } from '@/core/stores/user'

/** Request parameters for one warehouse, or none for the whole factory. */
export interface WarehouseScope {
  warehouse_id?: number
}

/** The warehouses named in the user's grants, without duplicates. A grant without a warehouse adds none. */
function warehousesIn(grants: (string | CapabilityGrant)[]): WarehouseScope[] {
  const ids = grants.flatMap((grant) =>
    typeof grant === 'object' && grant.key === 'warehouse.read' && grant.scope_type === 'warehouse'
      ? Number(grant.scope_id)
      : [],
  )
  return [...new Set(ids)].filter((id) => Number.isInteger(id) && id > 0).map((id) => ({ warehouse_id: id }))
}

/**
 * A scope for the whole factory for the boss, otherwise one for each warehouse that the user may read. Loads
 * the permissions first if they are missing.
 */
export async function resolveWarehouseScopes(): Promise<WarehouseScope[]> {
  const user = useUserStore()
  if (!user.capabilitySnapshot && user.token) await user.fetchPermissions()
  const snapshot = user.capabilitySnapshot
  const role = snapshot?.role ?? user.factoryInfo?.role ?? user.userInfo?.factory_role
  if (role === 'boss' || user.isBoss) return [{}]
  return warehousesIn(snapshot?.records ?? snapshot?.effective_capabilities ?? [])
}

/** Joins the rows of several responses without duplicates. */
export function mergeRows<Row extends object>(responses: Row[][]): Row[] {
  const rows = new Map<unknown, Row>()
  for (const row of responses.flat()) {
    const key = (row as { id?: unknown }).id ?? JSON.stringify(row)
    if (!rows.has(key)) rows.set(key, row)
  }
  return [...rows.values()]
}

/**
 * Sends one request for each scope that the user may read, and joins the rows. Throws if any request fails.
 */
export async function fetchAcrossScopes<Row extends object>(
  read: (scope: WarehouseScope) => Promise<unknown>,
): Promise<Row[]> {
  const responses = await Promise.all((await resolveWarehouseScopes()).map(read))
  return mergeRows(responses.map((response) => readList<Row>(response)))
}
