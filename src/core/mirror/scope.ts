import { localStore } from '@/platform/device/storage'

/** Whose rows, and in which factory: nobody reads or sends what was stored for somebody else. */
export interface StoreScope {
  /** The encrypted database that holds them. */
  database: string
  /** What the outbox's copy in local storage is named after. */
  copy: string
}

interface Person {
  userId?: unknown
  factoryId?: unknown
  context?: unknown
}

interface StoredRecord {
  id?: unknown
  user_id?: unknown
  factory_id?: unknown
  need_change_password?: unknown
}

const given = (id: unknown) => (id == null || id === '' ? undefined : String(id))
const factoryOf = (id: unknown) => (given(id) === '0' ? undefined : given(id))

export function resolveLocalDbScope({ userId, factoryId, context }: Person): string {
  const user = given(userId)
  const factory = context === 'personal' ? undefined : factoryOf(factoryId)
  if (!user) return 'tlx_local'
  return factory ? `tlx_${user}_f${factory}` : `tlx_${user}_personal`
}

/**
 * All pages of this device share one sign-in. False when another window has signed out or let somebody else in: local
 * storage then tells of that person, and not of whoever this page still shows.
 */
export const isStoredSignIn = (token: string) => token === (localStore.get('token') ?? '')

const storedUser = () => localStore.getJson<StoredRecord | null>('userInfo') ?? {}
const idOf = (user: StoredRecord) => given(user.id) ?? given(user.user_id)

/** Until then the service refuses this person everything else. */
export const mustChangePassword = () => Boolean(storedUser().need_change_password)

/** The scope of the account that this device's local storage names now. */
export function storedScope(): StoreScope {
  const user = storedUser()
  const factory = localStore.getJson<StoredRecord | null>('factoryInfo')
  const userId = idOf(user)
  const database = resolveLocalDbScope({
    userId,
    factoryId: given(factory?.id) ?? user.factory_id,
    context: localStore.get('context'),
  })
  const ownFactory = factoryOf(user.factory_id)
  const copy = !userId ? 'anon' : ownFactory ? `${userId}_f${ownFactory}` : `${userId}_personal`
  return { database, copy }
}

/** Where writes were stored on this device, by the name of their copy. */
const KNOWN_BOOKS = 'outbox_books'
const knownScopes = () => localStore.getJson<StoreScope[]>(KNOWN_BOOKS) ?? []

export function rememberScope({ database, copy }: StoreScope) {
  const known = knownScopes()
  if (!known.some((book) => book.copy === copy))
    localStore.setJson(KNOWN_BOOKS, [...known, { database, copy }])
}

/** Where the same person has written before: outside of every factory, and in those that he has left. */
export function otherScopes({ copy: here }: StoreScope): StoreScope[] {
  const userId = idOf(storedUser())
  if (!userId) return []
  const own = { database: resolveLocalDbScope({ userId, context: 'personal' }), copy: `${userId}_personal` }
  const books = [own, ...knownScopes().filter(({ copy }) => copy.startsWith(`${userId}_f`))]
  return books.filter(({ copy }) => copy !== here)
}

/** The factory whose book this is; none for a book of one's own. */
export const factoryOfScope = ({ copy }: StoreScope) => /_f(.+)$/.exec(copy)?.[1]
