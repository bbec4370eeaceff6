import { readList } from '@/core/http/readList'
import type { CapabilityGrant } from '@/core/model/user'
import { useUserStore } from '@/core/stores/user'

/** Nothing for the whole factory, or one of the warehouses that somebody may read. */
export interface WarehouseScope {
  warehouse_id?: number
}

/** The warehouses that grants name, each once. A right without a warehouse opens none here. */
function warehousesIn(grants: (string | CapabilityGrant)[]): WarehouseScope[] {
  const ids = grants.flatMap((grant) =>
    typeof grant === 'object' && grant.key === 'warehouse.read' && grant.scope_type === 'warehouse'
      ? Number(grant.scope_id)
      : [],
  )
  return [...new Set(ids)].filter((id) => Number.isInteger(id) && id > 0).map((id) => ({ warehouse_id: id }))
}

export async function resolveWarehouseScopes(): Promise<WarehouseScope[]> {
  const user = useUserStore()
  if (!user.capabilitySnapshot && user.token) await user.fetchPermissions()
  const snapshot = user.capabilitySnapshot
  const role = snapshot?.role ?? user.factoryInfo?.role ?? user.userInfo?.factory_role
  if (role === 'boss' || user.isBoss) return [{}]
  return warehousesIn(snapshot?.records ?? snapshot?.effective_capabilities ?? [])
}

/** The rows of several answers, each once. */
export function mergeRows<Row extends object>(answers: Row[][]): Row[] {
  const rows = new Map<unknown, Row>()
  for (const row of answers.flat()) {
    const key = (row as { id?: unknown }).id ?? JSON.stringify(row)
    if (!rows.has(key)) rows.set(key, row)
  }
  return [...rows.values()]
}

/** One question for each warehouse that somebody may read, and none for whoever may read none. */
export async function fetchAcrossScopes<Row extends object>(
  read: (scope: WarehouseScope) => Promise<unknown>,
): Promise<Row[]> {
  const answers = await Promise.all((await resolveWarehouseScopes()).map(read))
  return mergeRows(answers.map((answer) => readList<Row>(answer)))
}
