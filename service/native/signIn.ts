import { applePerson, wechatPerson } from '../settings.ts'

/** Who holds the phone, as its WeChat or its system tells; one of their error codes stands for that failure. */
function person(given: string) {
  if (/^[A-Z]+(_[A-Z]+)+$/.test(given)) throw new Error(given)
  return given
}

/** Stand in for the shell's plugins that sign in through WeChat and Apple. */
export const signInPlugins: Record<string, Record<string, () => object>> = {
  WechatLogin: {
    login: () => ({ code: person(wechatPerson()) }),
    share: () => ({}),
  },
  AppleLogin: {
    login: () => ({ identityToken: 'token', nonce: 'nonce', userIdentifier: person(applePerson()) }),
  },
}
