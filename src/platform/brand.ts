const env = import.meta.env

export const BRAND_NAME = 'Kelvra记工'
export const BRAND_SLOGAN = env.VITE_BRAND_SLOGAN ?? '打工人的记工助手'
export const APP_VERSION = '1.0'
export const BRAND_VERSION_LABEL = `${BRAND_NAME} v${APP_VERSION}`

/** Where users reach the operator; empty settings are not shown. */
export const SUPPORT_PHONE = env.VITE_SUPPORT_PHONE ?? ''
export const SUPPORT_EMAIL = env.VITE_SUPPORT_EMAIL ?? ''
export const SUPPORT_WECHAT_ID = SUPPORT_PHONE
export const SUPPORT_HOURS = '周一至周五 09:00–17:00'
export const FEEDBACK_GROUP_NUMBER = ''
