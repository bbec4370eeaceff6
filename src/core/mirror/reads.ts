import { isNativeApp } from '@/platform/hosts/native'
import { copyFollower, followCopies } from '../http/copies'

type Read = (...args: never[]) => Promise<unknown>

/**
 * A list that the native app reads from itself first. Nobody else has anything to read there, so a browser asks the service
 * and never loads the code.
 */
function inApp<List extends Read>(load: () => Promise<List>): List {
  const read = (...args: Parameters<List>) => {
    const ask = args.at(-1) as unknown as () => Promise<unknown>
    if (!isNativeApp()) return ask()
    const tellCopy = copyFollower()
    return load().then((list) => followCopies(tellCopy, () => list(...args)), ask)
  }
  return read as List
}

const lists = () => import('./localReads')
export const staff = inApp(async () => (await lists()).staff)
export const groups = inApp(async () => (await lists()).groups)
export const getGroups = inApp(async () => (await lists()).getGroups)
export const groupMembers = inApp(async () => (await lists()).groupMembers)
export const getRoles = inApp(async () => (await lists()).getRoles)
export const secondments = inApp(async () => (await lists()).secondments)
export const products = inApp(async () => (await lists()).products)
export const records = inApp(async () => (await lists()).records)
export const salaries = inApp(async () => (await lists()).salaries)
export const factoryBudgets = inApp(async () => (await lists()).factoryBudgets)
export const inventory = inApp(async () => (await lists()).inventory)
export const inventoryMaterials = inApp(async () => (await lists()).inventoryMaterials)
export const inventoryWarehouses = inApp(async () => (await lists()).inventoryWarehouses)
export const warehouses = inApp(async () => (await lists()).warehouses)
export const purchases = inApp(async () => (await lists()).purchases)
export const sales = inApp(async () => (await lists()).sales)

const presence = () => import('./presenceReads')
export type { AttendanceMonth } from './presenceReads'
export const ownAttendance = inApp(async () => (await presence()).ownAttendance)
export const allAttendance = inApp(async () => (await presence()).allAttendance)
export const advances = inApp(async () => (await presence()).advances)
export const ownAdvances = inApp(async () => (await presence()).ownAdvances)

const notices = () => import('./announcements')
export const announcements = inApp(async () => (await notices()).announcements)
export const announcement = inApp(async () => (await notices()).announcement)
export const readStats = inApp(async () => (await notices()).readStats)
