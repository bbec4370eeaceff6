import { copyFollower, followCopies, type OldCopy, type TellCopy } from '../../http/copies'
import { errorText, isRejection } from '../../http/errors'
import type { StaffMember } from '../../model/people/staff'
import { useUserStore } from '../../stores/user'
import { holdsOwnWrites, lastSync, lookForChanges } from '../changeFeed'
import { isLocalReadEnabled, localRows, type Row } from '../localDatabase'
import { rowsIn, seederOf, type SeedOptions, type SnapshotTable } from '../snapshots'

/** Asks the service; what every read here ends with when this device can't answer completely. */
export type ServiceRead<T> = () => Promise<T>

/** What this device holds of a table; null when it holds no mirror. */
export async function readLocalTable<T = Row>(table: SnapshotTable): Promise<T[] | null> {
  return (await isLocalReadEnabled()) ? ((await rowsIn(table, localRows())) as T[]) : null
}

interface ReadOptions {
  verify?: boolean
  /** The first day that the question is about; none: all that there ever was. */
  from?: string
}

/**
 * The whole table, filled from the service when it never was: the change feed alone brings only the rows that changed.
 * Null where this device doesn't hold all that the question is about.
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
 * From this device, as long as it holds what was written here; else from the service, and from here only when that gives
 * no answer. A fault of the local copy is never shown.
 */
export async function localFirst<T>(
  read: string,
  readHere: () => Promise<NoInfer<T> | undefined>,
  ask: ServiceRead<T>,
): Promise<T> {
  const tellCopy = copyFollower()
  const readSafely = () =>
    readHere().catch((failure) => {
      console.warn(`${read} failed, fallback API:`, errorText(failure))
      return undefined
    })
  if (!(await isLocalReadEnabled())) return followCopies(tellCopy, ask)
  if (!(await holdsOwnWrites())) return askFirst(readSafely, ask, tellCopy)
  const answer = await readSafely()
  if (!answer) return followCopies(tellCopy, ask)
  lookForChanges(tellCopy).catch(() => undefined)
  return answer
}

/** The service's answer. Without one this device's own, which is an old copy then. */
async function askFirst<T>(
  readHere: () => Promise<T | undefined>,
  ask: ServiceRead<T>,
  tellCopy: TellCopy,
  keep?: () => void,
): Promise<T> {
  let kept: OldCopy | undefined
  const asked = await followCopies((copy) => void (kept = copy), ask).then(
    (answer) => ({ answer }),
    (failure: unknown) => ({ failure }),
  )
  if ('answer' in asked && !kept) {
    keep?.()
    return asked.answer
  }
  if ('failure' in asked && isRejection(asked.failure)) throw asked.failure
  const here = await readHere()
  tellCopy(here ? await lastSync() : kept)
  if (here) return here
  if ('failure' in asked) throw asked.failure
  return asked.answer
}

/** The sign-in whose copy was filled, by what is read. */
const filled = new Map<string, string>()

/** A table that nobody has read would be empty once the service is gone, and lack what was written since. */
async function keepCopy(read: string, readHere: () => Promise<unknown>) {
  const { token } = useUserStore()
  if (filled.get(read) !== token) await readHere()
  filled.set(read, token)
  await holdsOwnWrites()
}

/** For what a change starts from: the service answers, and the copy here stands in only when no answer comes. */
export const serviceFirst = <T>(
  read: string,
  readHere: () => Promise<NoInfer<T> | undefined>,
  ask: ServiceRead<T>,
) =>
  askFirst(
    () => readHere().catch(() => undefined),
    ask,
    copyFollower(),
    () => {
      keepCopy(read, readHere).catch((failure) => console.warn(`${read} not kept:`, errorText(failure)))
    },
  )

export const isGiven = (value: unknown) => String(value ?? '').trim() !== ''
export const firstGiven = (...texts: (string | null | undefined)[]) => texts.find(isGiven) ?? null
export const isSame = (one: unknown, other: unknown) => String(one) === String(other)
export const isChosen = (filter: unknown) => isGiven(filter) && filter !== 'all'
export const contains = (keyword: string, ...texts: unknown[]) =>
  texts.some((text) =>
    String(text ?? '')
      .toLowerCase()
      .includes(keyword.toLowerCase()),
  )

/** Some tables hold an id as a number, others as text. */
export const byId = <T>(rows: T[] | null, idOf: (row: T) => unknown) =>
  new Map(rows?.map((row) => [String(idOf(row)), row]))

export const staffId = ({ user_id, id }: StaffMember) => user_id ?? id
export const idOf = ({ id }: { id: unknown }) => id

/** Of the same moment, the later id first: the service does so too, or a row would show on two pages, another on none. */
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

/** A filter or an order that is unknown here would be passed over: those questions are the service's. */
export const hasOnlyKnownFilters = (query: object, ...known: string[]) =>
  Object.entries(query).every(
    ([name, value]) => !isGiven(value) || ['page', 'pageSize', ...known].includes(name),
  )

/** The page that was asked for; whoever names no size gets the usual one. */
export function pageOf<T>(rows: T[], { page, pageSize }: Paging, usual = 20): T[] {
  const size = Math.min(Math.max(Math.trunc(Number(pageSize)) || usual, 1), Math.max(usual, 1000))
  const start = (Math.max(Math.trunc(Number(page)) || 1, 1) - 1) * size
  return rows.slice(start, start + size)
}

export const localPage = <T>(list: T[], total = list.length) => ({ list, total, source: 'local' })

export const inChineseOrder = new Intl.Collator('zh-CN').compare

export function viewer() {
  const { userInfo, factoryInfo } = useUserStore()
  return { id: userInfo?.id, role: factoryInfo?.role ?? userInfo?.factory_role }
}
export const isMine = ({ user_id }: { user_id: unknown }) => isSame(user_id, viewer().id)
