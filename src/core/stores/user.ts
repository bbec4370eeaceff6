import { computed, ref, shallowRef } from 'vue'
import { deleteCachedResponses } from '@/platform/page/pageCache'
import { localStore } from '@/platform/device/storage'
import { httpClient } from '../http/client'
import { isDegraded } from '../http/degraded'
import { errorText, isRejection } from '../http/errors'
import { clearGetCache } from '../http/getCache'
import { isStoredSignIn } from '../mirror/scope'
import { startNativeSync } from '../mirror/startSync'
import type { Right } from '../model/people/rights'
import { isShopFloor } from '../model/work/shopFloor'
import type { CapabilitySnapshot, FactoryInfo, UserContext, UserInfo } from '../model/user'
import { defineStore } from './defineStore'

const MANAGING_ROLES = ['boss', 'admin', 'manager', 'inspector', 'warehouse', 'finance']

/** The user's id, whichever field holds it; undefined if there is none. */
export const idOf = (user?: UserInfo | null) => user?.id ?? user?.user_id

/** Storage key for the user's last known rights. They apply until the service returns others. */
const RIGHTS = 'tlx_rights'

interface Rights {
  permissions: string[]
  capabilitySnapshot: CapabilitySnapshot | null
}

/** Whether the user must enter a phone number first, as after a sign-in with WeChat or Apple. */
export const mustBindPhone = (user?: UserInfo | null) =>
  Boolean(user?.requires_phone_bind && !user.phone_bound)

interface PermissionReply {
  permissions?: string[]
  capability_snapshot?: CapabilitySnapshot
  data?: { capability_snapshot?: CapabilitySnapshot }
}

/** The signed-in user, his factory and his rights. All of it survives a reload. */
export const useUserStore = defineStore(() => {
  const token = ref(localStore.get('token') ?? '')
  const userInfo = shallowRef<UserInfo | null>(localStore.getJson<UserInfo>('userInfo') ?? null)
  const currentContext = ref<UserContext>(localStore.get('context') === 'factory' ? 'factory' : 'personal')
  const factoryInfo = shallowRef<FactoryInfo | null>(localStore.getJson<FactoryInfo>('factoryInfo') ?? null)
  const lastRights = localStore.getJson<Rights>(RIGHTS)
  const permissions = shallowRef<string[]>(lastRights?.permissions ?? [])
  const capabilitySnapshot = shallowRef<CapabilitySnapshot | null>(lastRights?.capabilitySnapshot ?? null)
  /** Whether the rights were requested on this page. If not, they are those stored earlier, or unknown. */
  const hasRequestedRights = ref(false)

  const isLoggedIn = computed(() => token.value !== '')
  const isFactoryMode = computed(() => currentContext.value === 'factory')
  const isPersonalMode = computed(() => currentContext.value === 'personal')
  const hasFactory = computed(() => Boolean(factoryInfo.value?.id || userInfo.value?.factory_id))
  const currentRole = computed(() => {
    if (!userInfo.value) return null
    return (isFactoryMode.value && userInfo.value.factory_role) || 'independent'
  })
  const isBoss = computed(() => factoryInfo.value?.role === 'boss' || userInfo.value?.factory_role === 'boss')
  const isManager = computed(() => MANAGING_ROLES.includes(factoryInfo.value?.role ?? ''))
  const isSuperAdmin = computed(() => userInfo.value?.admin_role === 'super_admin')
  /** Whether the user is paid by time: lists and exports then show hours and wages, not products. */
  const isFixedWage = computed(() =>
    ['monthly', 'daily', 'hourly'].includes(userInfo.value?.salary_type ?? ''),
  )
  const isWorkerOnly = computed(() => isShopFloor(factoryInfo.value?.role || 'worker'))

  const leadsTeamsOnly = computed(() => Boolean(capabilitySnapshot.value?.leads_teams_only))
  /** Rights that apply only to some teams. */
  const teamRights = computed(() => capabilitySnapshot.value?.team_rights ?? [])

  const hasPermission = (key: Right) => isBoss.value || permissions.value.includes(key)
  /**
   * Whether the user is known to lack a right. False if the rights couldn't be loaded, so that this doesn't
   * keep anybody from working.
   */
  const lacks = (key: Right) => capabilitySnapshot.value !== null && !hasPermission(key)

  /**
   * Writes or removes a value in local storage, unless another user has signed in since. Otherwise, this
   * user's unsent writes could be sent with the other's token.
   */
  function persist(key: string, value?: string) {
    if (!isStoredSignIn(token.value)) return
    if (value === undefined) localStore.remove(key)
    else localStore.set(key, value)
  }

  function storeUser(user: UserInfo) {
    userInfo.value = user
    persist('userInfo', JSON.stringify(user))
  }

  function storeFactory(factory: FactoryInfo | null) {
    factoryInfo.value = factory
    persist('factoryInfo', JSON.stringify(factory))
  }

  function storeContext(context: UserContext) {
    currentContext.value = context
    persist('context', context)
  }

  function storeRights(rights?: Rights) {
    permissions.value = rights?.permissions ?? []
    capabilitySnapshot.value = rights?.capabilitySnapshot ?? null
    hasRequestedRights.value = Boolean(rights)
    persist(RIGHTS, rights && JSON.stringify(rights))
  }

  function leaveFactory() {
    storeRights()
    factoryInfo.value = null
    currentContext.value = 'personal'
    persist('factoryInfo')
    clearGetCache()
  }

  function setToken(value: string) {
    if (value !== token.value) storeRights()
    token.value = value
    localStore.set('token', value)
  }

  /** Merges fields into the user's record. For another user, the record and factory are reset first. */
  function setUserInfo(fields: UserInfo) {
    const previousId = idOf(userInfo.value)
    const isAnother = fields.id != null && previousId != null && String(fields.id) !== String(previousId)
    if (isAnother) {
      leaveFactory()
      persist('context')
    }
    storeUser(isAnother ? { ...fields } : { ...userInfo.value, ...fields })
  }

  function clearFactoryAccess() {
    leaveFactory()
    storeContext('personal')
    storeUser({ ...userInfo.value, factory_id: null, factory_role: null })
  }

  function switchContext(context: UserContext) {
    storeContext(context)
    if (context === 'factory') void startNativeSync()
  }

  /** Stores the user's factory and switches to factory mode. The rights in another factory are forgotten. */
  function setFactoryInfo(info: FactoryInfo | null) {
    if (String(info?.id) !== String(factoryInfo.value?.id)) storeRights()
    storeFactory(info)
    clearGetCache()
    if (!info?.id) return
    storeUser({ ...userInfo.value, factory_id: info.id, ...(info.role && { factory_role: info.role }) })
    switchContext('factory')
  }

  /**
   * Loads the user's rights. If the service refuses, the user has none; if it doesn't respond, the last known
   * ones remain. Never throws.
   */
  async function fetchPermissions(): Promise<string[]> {
    const requestToken = token.value
    hasRequestedRights.value = true
    try {
      const response = await httpClient.get<PermissionReply | string[]>('/factory/permissions/effective')
      const isNews = !isDegraded(response) || !permissions.value.length
      if (token.value === requestToken && isNews)
        applyPermissions(Array.isArray(response) ? { permissions: response } : response)
    } catch (failure) {
      console.error('获取权限列表失败', errorText(failure))
      if (token.value !== requestToken) return permissions.value
      if (isRejection(failure)) storeRights({ permissions: [], capabilitySnapshot: null })
      else hasRequestedRights.value = false
    }
    return permissions.value
  }

  function applyPermissions(response: PermissionReply | null) {
    const snapshot = response?.capability_snapshot ?? response?.data?.capability_snapshot ?? null
    const listed = Array.isArray(response?.permissions) ? response.permissions : []
    const granted = (snapshot?.effective_capabilities ?? snapshot?.capabilities ?? [])
      .map((capability) => (typeof capability === 'string' ? capability : capability.key))
      .filter(Boolean)
    storeRights({ permissions: [...new Set([...listed, ...granted])], capabilitySnapshot: snapshot })

    const { factory_id: factoryId, role } = snapshot ?? {}
    if (!role || !factoryId || String(factoryId) !== String(factoryInfo.value?.id)) return
    storeFactory({ ...factoryInfo.value, role })
    storeUser({ ...userInfo.value, factory_role: role })
  }

  /** Removes the session from this device. Neither informs the service nor opens another page. */
  function logout() {
    leaveFactory()
    for (const key of ['userInfo', 'context', 'token']) persist(key)
    token.value = ''
    userInfo.value = {}
    void deleteCachedResponses()
  }

  return {
    token,
    userInfo,
    currentContext,
    factoryInfo,
    permissions,
    capabilitySnapshot,
    hasRequestedRights,
    isLoggedIn,
    isFactoryMode,
    isPersonalMode,
    hasFactory,
    currentRole,
    isBoss,
    isManager,
    isSuperAdmin,
    isWorkerOnly,
    isFixedWage,
    leadsTeamsOnly,
    teamRights,
    hasPermission,
    lacks,
    setToken,
    setUserInfo,
    clearFactoryAccess,
    switchContext,
    setFactoryInfo,
    fetchPermissions,
    logout,
  }
})
