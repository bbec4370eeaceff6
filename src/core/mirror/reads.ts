import { isNativeApp } from '@/platform/hosts/native'
import { currentCopyListener, followCopies } from '../http/copies'

type Lists = typeof import('./lists')
type Read = (...args: unknown[]) => Promise<unknown>

/**
 * Wraps a list so that the native app reads it from its mirror first. A browser has no mirror: it asks the
 * service and never loads that code.
 */
function inApp<Name extends keyof Lists>(name: Name): Lists[Name] {
  const read: Read = (...args) => {
    const load = args.at(-1) as () => Promise<unknown>
    if (!isNativeApp()) return load()
    const reportCopy = currentCopyListener()
    return import('./lists').then(
      (lists) => followCopies(reportCopy, () => (lists[name] as Read)(...args)),
      load,
    )
  }
  return read as Lists[Name]
}

// See the functions of the same names in `lists`.
export const staff = inApp('staff')
export const groups = inApp('groups')
export const getGroups = inApp('getGroups')
export const groupMembers = inApp('groupMembers')
export const getRoles = inApp('getRoles')
export const secondments = inApp('secondments')
export const products = inApp('products')
export const records = inApp('records')
export const salaries = inApp('salaries')
export const factoryBudgets = inApp('factoryBudgets')
export const inventory = inApp('inventory')
export const inventoryMaterials = inApp('inventoryMaterials')
export const inventoryWarehouses = inApp('inventoryWarehouses')
export const warehouses = inApp('warehouses')
export const purchases = inApp('purchases')
export const sales = inApp('sales')
export const ownAttendance = inApp('ownAttendance')
export const allAttendance = inApp('allAttendance')
export const advances = inApp('advances')
export const ownAdvances = inApp('ownAdvances')
export const announcements = inApp('announcements')
export const announcement = inApp('announcement')
export const readStats = inApp('readStats')
export type { AttendanceMonth } from './lists'
