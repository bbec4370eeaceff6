import type { Router } from 'vue-router'
import { accountApi } from '@/core/api/account'
import { isDegraded } from '@/core/http/degraded'
import { positionName } from '@/core/model/people/positions'
import type { UserInfo } from '@/core/model/user'
import { sessionPort, startSession } from '@/core/stores/session'
import { useUserStore } from '@/core/stores/user'
import { hardNavigate } from '@/platform/page/address'
import { ask } from '@/ui/forms/ask'
import { toast } from '@/ui/overlays/toast'
import { roleOf } from './access'
import { CHANGE_PASSWORD, ACCOUNT_SECURITY, storedHomePath } from './navigation'
import { isOpeningFactory } from '../start/joining'

/**
 * Tells the user that their factory has changed, then reloads the application, so that no data of the former
 * one stays in memory.
 */
async function announceMove(
  formerFactory: string | false,
  { factory_id: now, factory_name, factory_role }: UserInfo,
) {
  const mayHaveRecordedWork = !formerFactory && factory_role !== 'boss'
  const joined = [
    `您现在是${factory_name ? `「${factory_name}」` : '工厂'}的成员，将为您打开工厂首页。`,
    mayHaveRecordedWork &&
      '没网时在这部手机上记的工，都在您的个人账本里。\n是厂里的活，请在工厂首页再报一次。',
  ]
  await ask({
    title: now ? '您已加入工厂' : '您已不在工厂',
    message: now ? joined.filter(Boolean).join('\n') : `您已离开${formerFactory}，将为您打开个人记工。`,
    confirm: '知道了',
    cancel: '',
  })
  hardNavigate(storedHomePath(), { replace: true })
}

/** Shows a member of a factory why an invitation to another one can't be accepted. */
export const refuseInvitation = (factory = '其他工厂') =>
  ask({
    title: `您已在「${factory}」`,
    message: '一个账号只能在一个工厂里，这个邀请用不了。',
    confirm: '知道了',
    cancel: '',
  })

async function review(router: Router) {
  const store = useUserStore()
  const { token } = store
  const response = await accountApi.getAuthStatus().catch(() => undefined)
  const user = response?.user
  if (!user || isDegraded(response) || store.token !== token || isOpeningFactory) return
  const { factoryInfo } = store
  const former = sessionPort.factory!()
  // The service may leave out the factory, which doesn't mean that the user has left it.
  if (user.factory_id !== undefined && former !== String(user.factory_id ?? 0)) {
    startSession({ token, user })
    await announceMove(former !== '0' && (factoryInfo?.name ? `「${factoryInfo.name}」` : '原工厂'), user)
  } else if (user.need_change_password) {
    store.setUserInfo(user)
    if (router.currentRoute.value.path !== ACCOUNT_SECURITY) await router.push(CHANGE_PASSWORD)
  } else if (user.factory_role && user.factory_role !== roleOf(store)) {
    const formerRole = roleOf(store)
    await store.fetchPermissions()
    // The rights name the position too. If the two differ, the rights count. Otherwise the position would
    // change with each check.
    const role = store.capabilitySnapshot?.role ?? user.factory_role
    if (role === formerRole) return
    // Guards redirect from a page that the new position may not open.
    store.setFactoryInfo({ id: store.userInfo?.factory_id, ...factoryInfo, role })
    toast.info(`您现在的职位是${positionName(role) ?? role}`)
  }
}

let reviewing: Promise<void> | undefined

/**
 * Asks the service whether the user's factory or position has changed, and applies that. Simultaneous calls
 * share one request.
 */
export const reviewMembership = (router: Router) =>
  (reviewing ??= review(router).finally(() => (reviewing = undefined)))
