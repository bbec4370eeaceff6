import { applePerson, wechatPerson } from '../settings.ts'

/** The configured user of WeChat or Apple. If an error code is configured instead, it is thrown. */
function person(given: string) {
  if (/^[A-Z]+(_[A-Z]+)+$/.test(given)) throw new Error(given)
  return given
}

/** Replaces the native shell's plugins for signing in through WeChat and Apple. */
export const signInPlugins: Record<string, Record<string, () => object>> = {
  WechatLogin: {
    login: () => ({ code: person(wechatPerson()) }),
    share: () => ({}),
  },
  AppleLogin: {
    login: () => ({ identityToken: 'token', nonce: 'nonce', userIdentifier: person(applePerson()) }),
  },
}
