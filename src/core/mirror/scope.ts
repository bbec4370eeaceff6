import { localStore } from '@/platform/device/storage'

/** The user and factory to which stored rows belong. Rows of another scope are neither shown nor sent. */
export interface StoreScope {
  /** The name of the encrypted database. */
  database: string
  /** The name of the scope in local storage, where the outbox has a copy. */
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

const textOf = (id: unknown) => (id == null || id === '' ? undefined : String(id))
const factoryOf = (id: unknown) => (textOf(id) === '0' ? undefined : textOf(id))

/** The name of the database for a user's factory or personal ledger, or of a common one without a user. */
export function resolveLocalDbScope({ userId, factoryId, context }: Person): string {
  const user = textOf(userId)
  const factory = context === 'personal' ? undefined : factoryOf(factoryId)
  if (!user) return 'tlx_local'
  return factory ? `tlx_${user}_f${factory}` : `tlx_${user}_personal`
}

/**
 * Whether this token is still the one in local storage. If not, another window has signed out or signed in
 * another user, and local storage describes that user.
 */
export const isStoredSignIn = (token: string) => token === (localStore.get('token') ?? '')

const storedUser = () => localStore.getJson<StoredRecord | null>('userInfo') ?? {}
const idOf = (user: StoredRecord) => textOf(user.id) ?? textOf(user.user_id)

/** Whether the user must choose a new password. Until then, the service refuses all other requests. */
export const mustChangePassword = () => Boolean(storedUser().need_change_password)

/** The scope of the account that is in local storage now. */
export function storedScope(): StoreScope {
  const user = storedUser()
  const factory = localStore.getJson<StoredRecord | null>('factoryInfo')
  const userId = idOf(user)
  const database = resolveLocalDbScope({
    userId,
    factoryId: textOf(factory?.id) ?? user.factory_id,
    context: localStore.get('context'),
  })
  const ownFactory = factoryOf(user.factory_id)
  const copy = !userId ? 'anon' : ownFactory ? `${userId}_f${ownFactory}` : `${userId}_personal`
  return { database, copy }
}

/** Storage key for the scopes in which writes were stored on this device. */
const KNOWN_SCOPES = 'outbox_books'
const knownScopes = () => localStore.getJson<StoreScope[]>(KNOWN_SCOPES) ?? []

/** Stores that this scope has writes on this device, so that `otherScopes` finds it. */
export function rememberScope({ database, copy }: StoreScope) {
  const known = knownScopes()
  if (!known.some((scope) => scope.copy === copy))
    localStore.setJson(KNOWN_SCOPES, [...known, { database, copy }])
}

/**
 * The user's scopes besides this one: the personal one, and those of factories for which writes were stored
 * on this device. Empty when signed out.
 */
export function otherScopes({ copy: currentCopy }: StoreScope): StoreScope[] {
  const userId = idOf(storedUser())
  if (!userId) return []
  const personal = {
    database: resolveLocalDbScope({ userId, context: 'personal' }),
    copy: `${userId}_personal`,
  }
  const scopes = [personal, ...knownScopes().filter(({ copy }) => copy.startsWith(`${userId}_f`))]
  return scopes.filter(({ copy }) => copy !== currentCopy)
}

/** The id of a scope's factory; undefined for a personal scope. */
export const factoryOfScope = ({ copy }: StoreScope) => /_f(.+)$/.exec(copy)?.[1]
