import { applePerson, wechatPerson } from '../settings.ts'

/** The configured user of WeChat or Apple. If an error code is configured instead, it is thrown. */
function person(configured: string) {
  if (/^[A-Z]+(_[A-Z]+)+$/.test(configured)) throw new Error(configured)
  return configured
}

/** Stand-ins for the native shell's plugins for signing in through WeChat and Apple. Sharing does nothing. */
export const signInPlugins: Record<string, Record<string, () => object>> = {
  WechatLogin: {
    login: () => ({ code: person(wechatPerson()) }),
    share: () => ({}),
  },
  AppleLogin: {
    login: () => ({ identityToken: 'token', nonce: 'nonce', userIdentifier: person(applePerson()) }),
  },
}
