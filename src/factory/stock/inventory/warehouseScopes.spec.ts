/*
 * Checks which warehouses are requested for a user's grants, and how rows from several responses
 * are joined. The grants are put straight into the user store, and a fake `read` records each
 * scope instead of sending a request.
 */
import { beforeEach, expect, it } from 'vitest'
import { forgetStores } from '@/core/stores/defineStore'
import { useUserStore } from '@/core/stores/user'
import { fetchAcrossScopes, mergeRows, type WarehouseScope } from './warehouseScopes'

// Otherwise the permissions set in one test would still be there in the next.
beforeEach(forgetStores)

async function requestedScopes(
  role: 'boss' | 'warehouse',
  ...records: [scope_type?: string, scope_id?: string | number][]
) {
  const user = useUserStore()
  // With a snapshot present, `resolveWarehouseScopes` doesn't fetch the permissions.
  user.capabilitySnapshot = {
    role,
    records: records.map(([scope_type, scope_id]) => ({ key: 'warehouse.read', scope_type, scope_id })),
  }
  const scopes: WarehouseScope[] = []
  await fetchAcrossScopes(async (scope) => void scopes.push(scope))
  return scopes
}

it('sends one request for the whole factory, or one for each granted warehouse', async () => {
  expect(await requestedScopes('boss')).toEqual([{}])
  // Only 3 and 5 remain: the text '5' becomes a number, the second 3 is a duplicate, 0 and 'abc'
  // aren't valid ids, and the last grant names no warehouse.
  const named: Parameters<typeof requestedScopes>[1][] = [
    ['warehouse', 3],
    ['warehouse', '5'],
    ['warehouse', 3],
    ['warehouse', 0],
    ['warehouse', 'abc'],
    [undefined, undefined],
  ]
  expect(await requestedScopes('warehouse', ...named)).toEqual([{ warehouse_id: 3 }, { warehouse_id: 5 }])
  expect(await requestedScopes('warehouse')).toEqual([])
})

it('removes duplicate rows, with or without an id', () => {
  const rows = [
    [{ id: 1, a: 1 }, { a: 2 }],
    [{ id: 1, a: 3 }, { a: 2 }, { a: 4 }],
  ]
  // For the same id the first row wins, so `a` stays 1. Rows without an id are compared by their
  // whole content.
  expect(mergeRows<object>(rows)).toEqual([{ id: 1, a: 1 }, { a: 2 }, { a: 4 }])
})
