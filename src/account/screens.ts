/*
 * Maps the names of the account screens to functions that import their components, so that the
 * code of a screen is loaded only when its function is called. `satisfies` checks the table
 * against `Screens` but keeps the exact names in its type.
 */
import type { Screens } from '@/shell/routing/screen'

export default {
  WechatBind: () => import('@/account/wechat-bind/WechatBind.vue'),
  AccountSecurity: () => import('@/account/security/AccountSecurity.vue'),
  DeviceManage: () => import('@/account/devices/DeviceManage.vue'),
  IndependentLogin: () => import('@/account/login/IndependentLogin.vue'),
  IndependentRegister: () => import('@/account/register/IndependentRegister.vue'),
  InviteLanding: () => import('@/account/invite/InviteLanding.vue'),
  ShareLanding: () => import('@/account/share/ShareLanding.vue'),
  ArticleLanding: () => import('@/account/article/ArticleLanding.vue'),
  WecomCallback: () => import('@/account/wecom/WecomCallback.vue'),
  WecomBind: () => import('@/account/wecom/WecomBind.vue'),
  DownloadPage: () => import('@/account/download/DownloadPage.vue'),
} satisfies Screens
