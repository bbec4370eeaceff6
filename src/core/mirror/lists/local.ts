import { currentCopyListener, followCopies, type OldCopy, type CopyListener } from '../../http/copies'
import { errorText, isRejection } from '../../http/errors'
import type { StaffMember } from '../../model/people/staff'
import { useUserStore } from '../../stores/user'
import { holdsOwnWrites, lastSync, checkForChanges } from '../changeFeed'
import { isLocalReadEnabled, localRows, type Row } from '../localDatabase'
import { rowsIn, seederOf, type SeedOptions, type SnapshotTable } from '../snapshots'

/** Requests the list from the service. Called if this device doesn't hold all of it. */
export type ServiceRead<T> = () => Promise<T>

/** The mirrored rows of a table, even if it was never loaded completely; null if there is no mirror. */
export async function readLocalTable<T = Row>(table: SnapshotTable): Promise<T[] | null> {
  return (await isLocalReadEnabled()) ? ((await rowsIn(table, localRows())) as T[]) : null
}

interface ReadOptions {
  /** Whether the service compares the number of loaded rows with its own. */
  verify?: boolean
  /** The first day that is needed; if empty, all rows are. */
  from?: string
}

/**
 * All rows of a table, loaded first if necessary, with `seeder`; null if this device can't hold all that are
 * needed.
 */
export async function readLocalFirst<T = Row>(
  table: SnapshotTable,
  seeder: (options: SeedOptions) => Promise<{ rows?: Row[]; since?: string }> = seederOf(table),
  { verify = true, from = '' }: ReadOptions = {},
): Promise<T[] | null> {
  if (!(await isLocalReadEnabled())) return null
  const { rows = [], since = '' } = await seeder({ verify, from })
  return since > from ? null : (rows as T[])
}

/**
 * Reads a list from the mirror, or from the service if `readMirror` returns nothing or fails. If the mirror
 * lacks a write of this device, requests the list from the service first.
 */
export async function localFirst<T>(
  logName: string,
  readMirror: () => Promise<NoInfer<T> | undefined>,
  load: ServiceRead<T>,
): Promise<T> {
  const reportCopy = currentCopyListener()
  const readSafely = () =>
    readMirror().catch((failure) => {
      console.warn(`${logName} failed, fallback API:`, errorText(failure))
      return undefined
    })
  if (!(await isLocalReadEnabled())) return followCopies(reportCopy, load)
  if (!(await holdsOwnWrites())) return loadOrReadMirror(readSafely, load, reportCopy)
  const response = await readSafely()
  if (!response) return followCopies(reportCopy, load)
  checkForChanges(reportCopy).catch(() => undefined)
  return response
}

/** Returns the service's response, or else the mirror's data, whose age `reportCopy` receives. */
async function loadOrReadMirror<T>(
  readMirror: () => Promise<T | undefined>,
  load: ServiceRead<T>,
  reportCopy: CopyListener,
  afterResponse?: () => void,
): Promise<T> {
  let oldCopy: OldCopy | undefined
  const outcome = await followCopies((copy) => void (oldCopy = copy), load).then(
    (response) => ({ response }),
    (failure: unknown) => ({ failure }),
  )
  if ('response' in outcome && !oldCopy) {
    afterResponse?.()
    return outcome.response
  }
  if ('failure' in outcome && isRejection(outcome.failure)) throw outcome.failure
  const mirrored = await readMirror()
  reportCopy(mirrored ? await lastSync() : oldCopy)
  if (mirrored) return mirrored
  if ('failure' in outcome) throw outcome.failure
  return outcome.response
}

/** For each list, the session token for which its tables were loaded. */
const loadedFor = new Map<string, string>()

/** Mirrors the tables of a list that is read from the service, so that it can be shown offline. */
async function updateMirror(logName: string, readMirror: () => Promise<unknown>) {
  const { token } = useUserStore()
  if (loadedFor.get(logName) !== token) await readMirror()
  loadedFor.set(logName, token)
  await holdsOwnWrites()
}

/**
 * For data that the user is about to change: reads the mirror only if the service doesn't respond. After a
 * response, also updates the mirror.
 */
export const serviceFirst = <T>(
  logName: string,
  readMirror: () => Promise<NoInfer<T> | undefined>,
  load: ServiceRead<T>,
) =>
  loadOrReadMirror(
    () => readMirror().catch(() => undefined),
    load,
    currentCopyListener(),
    () => {
      updateMirror(logName, readMirror).catch((failure) =>
        console.warn(`${logName} not kept:`, errorText(failure)),
      )
    },
  )

/** Whether a value is neither missing nor blank. */
export const isNotBlank = (value: unknown) => String(value ?? '').trim() !== ''
/** The first text that isn't blank, or null. */
export const firstNotBlank = (...texts: (string | null | undefined)[]) => texts.find(isNotBlank) ?? null
/**
 * Whether two ids are the same as text, because some tables hold ids as numbers. Two missing ids may count as
 * the same.
 */
export const isSame = (one: unknown, other: unknown) => String(one) === String(other)
/** Whether a filter is set, and not to "all". */
export const isChosen = (filter: unknown) => isNotBlank(filter) && filter !== 'all'
/** Whether one of the texts contains the keyword, in upper or lower case. */
export const contains = (keyword: string, ...texts: unknown[]) =>
  texts.some((text) =>
    String(text ?? '')
      .toLowerCase()
      .includes(keyword.toLowerCase()),
  )

/** The rows by their ids as text, because some tables hold ids as numbers. */
export const byId = <T>(rows: T[] | null, idOf: (row: T) => unknown) =>
  new Map(rows?.map((row) => [String(idOf(row)), row]))

/** A person's user id, which some rows only have as `id`. */
export const staffId = ({ user_id, id }: StaffMember) => user_id ?? id
export const idOf = ({ id }: { id: unknown }) => id

/**
 * Sorts the given array by time, newest first; with the same time, the higher id is first. The service sorts
 * in the same way. Otherwise a row could be on two pages, or on none.
 */
export function latestFirst<T extends { id?: unknown }>(rows: T[], momentOf: (row: T) => unknown): T[] {
  return rows.sort((one, other) => {
    const [a, b] = [String(momentOf(one) ?? ''), String(momentOf(other) ?? '')]
    if (a !== b) return a < b ? 1 : -1
    return Number(other.id) - Number(one.id) || 0
  })
}

export interface Paging {
  page?: unknown
  pageSize?: unknown
}

/**
 * Whether the mirror can apply all filters of a query: the known ones, `page` and `pageSize`. If not, the
 * service must be asked.
 */
export const hasOnlyKnownFilters = (query: object, ...known: string[]) =>
  Object.entries(query).every(
    ([name, value]) => !isNotBlank(value) || ['page', 'pageSize', ...known].includes(name),
  )

/** The rows of the requested page, with `usual` rows if the query has no page size. */
export function pageOf<T>(rows: T[], { page, pageSize }: Paging, usual = 20): T[] {
  const size = Math.min(Math.max(Math.trunc(Number(pageSize)) || usual, 1), Math.max(usual, 1000))
  const start = (Math.max(Math.trunc(Number(page)) || 1, 1) - 1) * size
  return rows.slice(start, start + size)
}

/** A list in the form of a service response, marked as coming from this device. */
export const localPage = <T>(list: T[], total = list.length) => ({ list, total, source: 'local' })

/** Compares two texts for sorting them in Chinese order. */
export const inChineseOrder = new Intl.Collator('zh-CN').compare

/** The signed-in user's id, and his role in the factory. */
export function viewer() {
  const { userInfo, factoryInfo } = useUserStore()
  return { id: userInfo?.id, role: factoryInfo?.role ?? userInfo?.factory_role }
}
/** Whether a row belongs to the signed-in user. */
export const isMine = ({ user_id }: { user_id: unknown }) => isSame(user_id, viewer().id)
