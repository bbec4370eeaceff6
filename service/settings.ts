/** The password of the demonstration accounts. The environment can set another. */
export const demoPassword = () => process.env.DEMO_PASSWORD || 'Kelvra2027'
/** The SMS code that is valid for every phone number, because none are really sent. */
export const demoSmsCode = () => process.env.DEMO_SMS_CODE || '246810'

/** Whether users can sign in with WeChat, which requires a contract. Off unless the setting is "on". */
export const offersWechat = () => process.env.WECHAT_LOGIN === 'on'
/** Like `offersWechat`, for Apple. */
export const offersApple = () => process.env.APPLE_LOGIN === 'on'
/**
 * The WeChat user in the simulated native shell, or an error code such as "WECHAT_CANCELED" to simulate that
 * failure.
 */
export const wechatPerson = () => process.env.WECHAT_PERSON || 'wechat-of-this-phone'
/** Like `wechatPerson`, for Apple. */
export const applePerson = () => process.env.APPLE_PERSON || 'apple-of-this-phone'
/** Like `offersWechat`, for users who open the app in WeCom. The sign-in page doesn't offer it. */
export const offersWecom = () => process.env.WECOM_LOGIN === 'on'
/** WeChat's credentials for signing the URLs of pages; undefined fields if they aren't configured. */
export const wechatAccount = () => ({
  appId: process.env.WECHAT_APP_ID,
  ticket: process.env.WECHAT_JSAPI_TICKET,
})
/** The value of `smsMode` while no SMS can be sent. */
export const SMS_OFF = 'temporarily_unavailable'
/** "available", or `SMS_OFF`, with which the sign-in page doesn't offer SMS codes. */
export const smsMode = () => process.env.SMS_MODE || 'available'

/** The phone number of the platform's operator. No request can make another user the operator. */
export const operatorPhone = () => process.env.OPERATOR_PHONE || '13800000009'

/** The default password of people whom a factory adds. They have to change it at their first sign-in. */
export const initialPassword = () => process.env.INITIAL_PASSWORD || '90817263'

export const DEMO_ACCOUNTS = [
  { phone: '13800000001', name: '林小满', title: '计件工人（个人）' },
  { phone: '13800000002', name: '周建国', title: '老板', role: 'boss' },
  { phone: '13800000003', name: '陈阿秀', title: '工人', role: 'worker' },
  { phone: '13800000004', name: '吴志强', title: '厂长', role: 'manager' },
  { phone: '13800000005', name: '郑敏', title: '财务', role: 'finance' },
  { phone: '13800000006', name: '孙立', title: '质检', role: 'inspector' },
  { phone: '13800000007', name: '马国华', title: '仓管', role: 'warehouse' },
  { phone: '13800000008', name: '何静', title: '生产厂长', role: 'director' },
  { phone: '13800000009', name: '运营小柯', title: '平台运营' },
  { phone: '13800000010', name: '方小燕', title: '新工人（须先修改密码）', hasFirstPassword: true },
  { phone: '13800000011', name: '罗建平', title: '行政', role: 'admin' },
] as const

/** An account without a phone number. It signs in with its id, which is always the same in a new database. */
export const DEMO_WITHOUT_PHONE = { id: '100014', name: '微信小谢', title: '微信新用户（须先绑定手机号）' }
