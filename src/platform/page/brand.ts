import { build } from './build'

export const BRAND_NAME = 'Kelvra记工'
/** Also part of the title in index.html. */
export const BRAND_SLOGAN = '干多少，清清楚楚'
/** The version that users see. It is independent of the one in package.json. */
export const APP_VERSION = '1.0'
export const BRAND_VERSION_LABEL = `${BRAND_NAME} v${APP_VERSION}`

/** Empty if the build names no phone number, and likewise the mail address. */
export const SUPPORT_PHONE = build.supportPhone
export const SUPPORT_EMAIL = build.supportEmail
/** The support's WeChat account is found by its phone number. */
export const SUPPORT_WECHAT_ID = SUPPORT_PHONE
export const SUPPORT_HOURS = '周一至周五 09:00–17:00'
/** Number of the chat group for feedback. It isn't shown while it is empty. */
export const FEEDBACK_GROUP_NUMBER = ''
